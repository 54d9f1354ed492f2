/*
 * Serves a page on the local machine and steers it from the test. A script in the page asks /next
 * for a piece of code, evaluates it and posts the outcome to /said, where it also reports its
 * start and the events it hears. Commands queue up here until a request of the page is waiting,
 * and an id leads each outcome back to the call that wants it. What the page tells also wakes the
 * listeners, which look again at the shared list of events and the count of starts.
 */
import { existsSync, readFileSync } from "node:fs";
import { createServer } from "node:http";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import path from "node:path";
import type { EventEnvelope } from "@app/shared/ipc/events";

/** Runs in the page: does what the test says, and tells what it hears. */
const SCRIPT = `
const tell = (said) => fetch("/said", { method: "POST", body: JSON.stringify(said) });
let telling = tell({ opened: true });
orra.onEvent((heard) => { telling = telling.then(() => tell({ heard })); });
for (;;) {
  const { id, code } = await (await fetch("/next")).json();
  try {
    const value = await (0, eval)(code);
    await telling;
    await tell({ id, value });
  } catch (error) {
    await tell({ id, failure: String(error) });
  }
}`;

const TYPES: Readonly<Record<string, string>> = { ".js": "text/javascript", ".css": "text/css" };

interface Said {
  readonly opened?: true;
  readonly heard?: EventEnvelope;
  readonly id?: number;
  readonly value?: unknown;
  readonly failure?: string;
}

/**
 * Serves a page that a test can steer: the program's own from this folder, or a bare one, which leaves
 * every answer to the test.
 */
export async function serveRemotePage(pages?: string) {
  const heard: EventEnvelope[] = [];
  const answers = new Map<number, (said: Said) => void>();
  const commands: { readonly id: number; readonly code: string }[] = [];
  const listeners = new Set<() => void>();
  let waiting: ServerResponse | undefined;
  let opened = 0;
  let lastId = 0;

  function page(): string {
    const script = '<script type="module" src="/remote.js"></script>';
    if (pages === undefined) return `<!doctype html><title>Bare</title><p>Bare</p>${script}`;
    const html = readFileSync(path.join(pages, "index.html"), "utf8");
    // Takes out the first http-equiv tag and adds the script as a module, which a browser runs
    // after it has parsed the document.
    return html.replace(/<meta\s+http-equiv[^>]+>/, "").replace("</head>", `${script}</head>`);
  }

  // Needs both sides: a request that waits and a command in the queue. The request is checked
  // first, since a command shifted without one would be lost. It is forgotten after use, because a
  // response can be ended only once.
  function hand(): void {
    const command = waiting && commands.shift();
    if (!command) return;
    waiting!.end(JSON.stringify(command));
    waiting = undefined;
  }

  function hear(said: Said): void {
    if (said.opened) opened++;
    if (said.heard) heard.push(said.heard);
    if (said.id !== undefined) answers.get(said.id)?.(said);
    // Comes after the list and the count have changed, so that a look sees the new state.
    for (const listener of listeners) listener();
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = request.url ?? "/";
    if (url === "/next") {
      waiting = response;
      // The close of an old request must not clear a newer one, which a reloaded page may already
      // have sent; hence the comparison.
      response.on("close", () => waiting === response && (waiting = undefined));
      return hand();
    }
    if (url === "/said") {
      const text = (await request.toArray()).join("");
      hear(JSON.parse(text) as Said);
      return void response.end();
    }
    const file = path.join(pages ?? "", url);
    if (url === "/" || url === "/remote.js") {
      response.setHeader("Content-Type", url === "/" ? "text/html" : "text/javascript");
      return void response.end(url === "/" ? page() : SCRIPT);
    }
    if (pages === undefined || !existsSync(file)) return void response.writeHead(404).end();
    response.setHeader("Content-Type", TYPES[path.extname(file)] ?? "application/octet-stream");
    response.end(readFileSync(file));
  }

  const server = createServer((request, response) => void answer(request, response));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));

  /** Waits until the look finds something in what the page has told. */
  function until<T>(look: () => T | undefined): Promise<T> {
    // Looks once right away, so that what was told before the call counts too. The listener is
    // added before that look, because a successful look removes it. Only undefined means "not
    // yet": 0, false or null would end the wait.
    return new Promise((resolve) => {
      const again = () => {
        const found = look();
        if (found === undefined) return;
        listeners.delete(again);
        resolve(found);
      };
      listeners.add(again);
      again();
    });
  }

  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    heard,
    until,
    /** Waits for the page's nth start. */
    opened: (times = 1) => until(() => (opened >= times ? opened : undefined)),
    /** The value of a piece of code in the page. */
    async run(code: string): Promise<unknown> {
      const id = ++lastId;
      // The waiter is registered before the command can leave, so no answer comes too early. A
      // failure in the page arrives as text and is thrown here as an error.
      const said = new Promise<Said>((resolve) => answers.set(id, resolve));
      commands.push({ id, code });
      hand();
      const { value, failure } = await said;
      if (failure !== undefined) throw new Error(failure);
      return value;
    },
    // The page usually has a /next request open, which close alone would leave standing; closing
    // the connections ends that as well.
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}
