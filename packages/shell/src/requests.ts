/*
 * Answers the requests that the browser holds back through its Fetch domain. The host page gets
 * its document and listed files; a document in another frame is first put to the guard of the page
 * it belongs to; addresses of the invented sites are read from disk; the rest goes on to the
 * network. A top frame's document from a real server pauses a second time with the response, so
 * that headers against framing can be taken out. The patterns must be given to Fetch.enable, and
 * each paused request waits until it is continued, fulfilled or failed.
 */
import { readFile } from "node:fs/promises";
import type { Session } from "./cdp.ts";
import type { Frames } from "./frames.ts";
import { HOST, HOST_POLICY } from "./host-document.ts";
import { typeOf, type Site } from "./site.ts";

export interface RequestOptions {
  readonly client: Session;
  /** The page that holds the host document. */
  readonly hostId: string;
  /**
   * Called anew for each request of "/", so a reload gets what the window holds at that moment.
   */
  readonly hostDocument: () => string;
  /** What the host document may load, by its path. */
  readonly hostFiles: ReadonlyMap<string, string>;
  readonly frames: Frames;
  readonly site: Site;
}

interface Header {
  readonly name: string;
  readonly value: string;
}

/**
 * One event serves both stages: without a response field the request has not been sent yet.
 */
interface Paused {
  readonly requestId: string;
  readonly frameId: string;
  readonly resourceType: string;
  readonly request: { readonly url: string };
  /** Present when the answer of a server is at hand. */
  readonly responseStatusCode?: number;
  readonly responseHeaders?: readonly Header[];
  /** Present when no server answered. */
  readonly responseErrorReason?: string;
}

/** What the browser holds back for us: every document, and every file of the invented sites. */
export function requestPatterns() {
  // Limited to documents, so scripts and images of real sites never pause here.
  const documents = ["http://*", "https://*"];
  return [
    { urlPattern: `${HOST}/*` },
    { urlPattern: "https://*.invalid/*" },
    ...documents.map((urlPattern) => ({ urlPattern, resourceType: "Document" })),
  ];
}

/** Asks the guards about documents, and answers for the host document and the program's own files. */
export function answerRequests(options: RequestOptions): void {
  const { client, hostId, hostDocument, hostFiles, frames, site } = options;

  client.on<Paused>("Fetch.requestPaused", (paused) => {
    answer(paused).catch(() => {}); // whoever asked has gone
  });

  async function answer(paused: Paused): Promise<unknown> {
    const { requestId, frameId } = paused;
    // Both response cases come before the guards: the address was already approved when the
    // request first paused.
    if (paused.responseErrorReason) return client.send("Fetch.continueRequest", { requestId });
    if (paused.responseStatusCode !== undefined) return allowFraming(paused);
    const url = new URL(paused.request.url);
    if (frameId === hostId) return answerHost(requestId, url);

    if (paused.resourceType === "Document") {
      // The request stays paused while the frame is looked up; a frame that is not found is
      // refused like a forbidden address.
      const frame = await frames.find(frameId);
      // "Aborted" leaves the old page standing, without a word.
      if (!frame?.page.mayGo(url.href, frame.top)) return refuse(requestId);
      // Only a top frame asks to see the response; frames nested in a page keep the framing rules
      // of their servers.
      if (!site.owns(url))
        return client.send("Fetch.continueRequest", { requestId, interceptResponse: frame.top });
    }
    if (!site.owns(url)) return client.send("Fetch.continueRequest", { requestId });
    const file = await site.read(url);
    if (!file) return fulfill(requestId, 404, headersOf("text/plain"), "Not found");
    return fulfill(requestId, 200, headersOf(file.type, file.csp), file.body);
  }

  async function answerHost(requestId: string, url: URL): Promise<unknown> {
    // Keeps the host page on its own origin: a paused request of its frame for anywhere else
    // fails.
    if (url.origin !== HOST) return refuse(requestId);
    if (url.pathname === "/")
      return fulfill(
        requestId,
        200,
        [...headersOf("text/html", HOST_POLICY), { name: "Origin-Agent-Cluster", value: "?1" }],
        hostDocument(),
      );
    // The path is only a key of the map, so a request cannot name a file that is not listed.
    const file = hostFiles.get(url.pathname);
    if (file === undefined) return fulfill(requestId, 404, headersOf("text/plain"), "");
    return fulfill(requestId, 200, headersOf(typeOf(file)), await readFile(file));
  }

  /** Local servers often forbid to be shown in a frame; here the frame is the whole view. */
  async function allowFraming(paused: Paused): Promise<unknown> {
    const { requestId, responseStatusCode = 200, responseHeaders = [] } = paused;
    const kept = responseHeaders.flatMap(withoutFrameRule);
    // An untouched header comes back as the same object, so identity is enough. The length is
    // compared too, because a header dropped from the end leaves the others in place: of two
    // headers one is kept, and it still matches.
    const same = kept.every((header, index) => header === responseHeaders[index]);
    // A redirect has no body to fetch and shows no page, so it passes unchanged.
    const redirect = responseStatusCode >= 300 && responseStatusCode < 400;
    if (redirect || (same && kept.length === responseHeaders.length))
      return client.send("Fetch.continueResponse", { requestId });
    const { body, base64Encoded } = await client.send<{ body: string; base64Encoded: boolean }>(
      "Fetch.getResponseBody",
      { requestId },
    );
    const bytes = Buffer.from(body, base64Encoded ? "base64" : "utf8"); // unpacked by now
    // With "gzip" kept, the browser would try to unpack plain bytes, and the old length counted
    // the packed ones.
    const headers = kept.filter(({ name }) => !/^content-(encoding|length)$/i.test(name));
    return fulfill(requestId, responseStatusCode, headers, bytes);
  }

  function refuse(requestId: string): Promise<unknown> {
    return client.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
  }

  function fulfill(
    requestId: string,
    responseCode: number,
    responseHeaders: readonly Header[],
    body: string | Buffer,
  ): Promise<unknown> {
    // The protocol carries bodies as base64; a string is turned into UTF-8 bytes first.
    return client.send("Fetch.fulfillRequest", {
      requestId,
      responseCode,
      responseHeaders,
      body: Buffer.from(body).toString("base64"),
    });
  }
}

function headersOf(type: string, csp?: string): Header[] {
  return [
    { name: "Content-Type", value: type },
    { name: "Cache-Control", value: "no-store" },
    { name: "X-Content-Type-Options", value: "nosniff" },
    ...(csp === undefined ? [] : [{ name: "Content-Security-Policy", value: csp }]),
  ];
}

/**
 * Returns a list so that flatMap can drop a header by getting an empty one.
 */
function withoutFrameRule(header: Header): Header[] {
  const name = header.name.toLowerCase();
  if (name === "x-frame-options") return [];
  if (name !== "content-security-policy" || !/frame-ancestors/i.test(header.value)) return [header];
  // Stops at a comma as well, since one header can join several policies. "default-src 'self';
  // frame-ancestors 'none'; img-src *" becomes "default-src 'self'; img-src *"; a header with
  // nothing else in it is dropped.
  const value = header.value.replace(/\s*frame-ancestors[^;,]*;?/gi, "");
  return value.trim() ? [{ name: header.name, value }] : [];
}
