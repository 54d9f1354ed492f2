import { startBrowser, type Browser, type BrowserOptions } from "./browser.ts";
import { evaluate, type Session } from "./cdp.ts";
import type { Frames } from "./frames.ts";
import { guardScript } from "./guard-script.ts";
import { HOST, hostDocument, hostFiles, type FrameState, type HostLook } from "./host-document.ts";
import { hostCall, hostScript, type HostCalls, type HostMessage } from "./host-script.ts";
import { answerRequests, requestPatterns } from "./requests.ts";
import type { Rect } from "./shell.ts";
import type { Site } from "./site.ts";

export interface WindowBrowserOptions {
  readonly browser: BrowserOptions;
  readonly look: HostLook;
  readonly site: Site;
  readonly frames: Frames;
  readonly window: BrowserListener;
  report(problem: string, error: unknown): void;
}

/** What a window hears of its browser. */
export interface BrowserListener {
  /** Asked for the page that is to come with the host document, not after it. */
  firstFrame(): FrameState | null;
  /** The host document can take calls. */
  ready(): void;
  resized(): void;
  said(message: Exclude<HostMessage, { readonly kind: "size" }>): void;
  /** The user has pressed the close button. The window is still there. */
  closeAsked(): void;
  /** The browser has ended without being told to: "closed" by the user, or else by a fault. */
  ended(reason: "closed" | "ended" | "launch-failed"): void;
}

/** The browser behind a window, and the way to its host document. It can be started again once it has ended. */
export class WindowBrowser {
  readonly #options: WindowBrowserOptions;
  #running: Promise<Browser> | null = null;
  #pid: number | undefined;
  #host: Session | null = null;
  #size: Pick<Rect, "width" | "height">;
  #ready = false;
  /** Whether the program itself has ended it. */
  #dismissed = false;

  constructor(options: WindowBrowserOptions) {
    this.#options = options;
    const { width, height } = options.browser;
    this.#size = { width, height };
  }

  /** Null when it has ended. */
  get running(): Promise<Browser> | null {
    return this.#running;
  }

  get pid(): number | undefined {
    return this.#pid;
  }

  /** The conversation with the host document; null while there is none. */
  get host(): Session | null {
    return this.#host;
  }

  /** What the pages have to themselves. */
  get size(): Pick<Rect, "width" | "height"> {
    return this.#size;
  }

  /** Whether the host document can take calls. */
  get ready(): boolean {
    return this.#ready && !this.#dismissed;
  }

  start(): void {
    if (this.#dismissed) return; // a closed window does not come back for a late page
    const started = startBrowser(this.#options.browser);
    this.#running = started;
    const problem = (error: unknown) => this.#options.report("window_start_failed", error);
    started.then(
      (browser) => {
        void browser.ended.then((inOrder) => {
          if (this.#running === started) this.#ended(inOrder ? "closed" : "ended");
        });
        this.#open(browser).catch((error: unknown) => {
          problem(error);
          browser.kill(); // its end is told above
        });
      },
      (error: unknown) => {
        problem(error);
        this.#ended("launch-failed");
      },
    );
  }

  /** Settles when no process is left. */
  async end(): Promise<void> {
    this.#dismissed = true;
    const ended = this.#running?.then((browser) => browser.end());
    await ended?.catch(() => {}); // it may never have started
  }

  /** Has the host document do something, if it is there. */
  call<K extends keyof HostCalls>(name: K, ...args: Parameters<HostCalls[K]>): void {
    if (!this.ready || !this.#host) return;
    evaluate(this.#host, hostCall(name, ...args)).catch((error: unknown) => {
      if (this.ready) this.#options.report(`window_${name}_failed`, error);
    });
  }

  #ended(reason: Parameters<BrowserListener["ended"]>[0]): void {
    if (this.#dismissed) return;
    this.#ready = false;
    this.#host = null;
    this.#running = null;
    this.#options.window.ended(reason);
  }

  async #open(browser: Browser): Promise<void> {
    const { client, pageId } = browser;
    this.#pid = browser.pid;
    const host = await attachTo(browser);
    this.#host = host;
    const { look, site, frames, window } = this.#options;
    answerRequests({
      client,
      hostId: pageId,
      hostDocument: () => hostDocument(look, window.firstFrame()),
      hostFiles: hostFiles(look),
      frames,
      site,
    });
    closeOtherWindows(browser);
    frames.begin(client, host);
    host.on<{ type: string }>("Page.javascriptDialogOpening", ({ type }) => {
      const question = type === "beforeunload";
      if (!question && !browser.headless) return; // a page's own dialog: the user answers
      const closing = question && !this.#dismissed;
      host.send("Page.handleJavaScriptDialog", { accept: !closing }).catch(() => {});
      if (closing) window.closeAsked(); // the browser has its "no"; now the program is asked
    });
    host.on("Inspector.targetCrashed", () => browser.kill()); // nothing is left to draw in
    host.on<{ payload: string }>("Runtime.bindingCalled", ({ payload }) =>
      this.#hear(host, JSON.parse(payload) as HostMessage),
    );
    host.on<{ context: { origin: string; auxData: { frameId: string; isDefault: boolean } } }>(
      "Runtime.executionContextCreated",
      ({ context: { origin, auxData } }) => {
        if (origin === HOST && auxData.isDefault && auxData.frameId === pageId) furnish(host);
      },
    );
    await Promise.all([
      setUp(client, host),
      browser.headless && setSize(host, this.#options.browser),
    ]);
    await host.send("Page.navigate", { url: `${HOST}/` });
  }

  #hear(host: Session, message: HostMessage): void {
    if (message.kind !== "size") return this.#options.window.said(message);
    const { width, height } = message;
    this.#size = { width, height };
    if (this.#ready) return this.#options.window.resized();
    this.#ready = true; // its size is the first thing that a host document says
    // Without a gesture in its life the document would be closed unasked.
    host.send("Runtime.evaluate", { expression: "0", userGesture: true }).catch(() => {});
    this.#options.window.ready();
  }
}

async function attachTo({ client, pageId }: Browser): Promise<Session> {
  const { sessionId } = await client.send<{ sessionId: string }>("Target.attachToTarget", {
    targetId: pageId,
    flatten: true,
  });
  return client.session(sessionId);
}

function closeOtherWindows({ client, pageId }: Browser): void {
  client.on<{ targetInfo: { type: string; targetId: string } }>(
    "Target.targetCreated",
    ({ targetInfo: { type, targetId } }) => {
      if (type === "page" && targetId !== pageId)
        client.send("Target.closeTarget", { targetId }).catch(() => {});
    },
  );
}

/** In memory the size would include the frame of a browser window. */
async function setSize(host: Session, { width, height }: BrowserOptions): Promise<void> {
  const metrics = { width, height, deviceScaleFactor: 1, mobile: false };
  await host.send("Emulation.setDeviceMetricsOverride", metrics);
}

async function setUp(client: Session, host: Session): Promise<void> {
  await Promise.all([
    client.send("Fetch.enable", { patterns: requestPatterns() }),
    client.send("Target.setDiscoverTargets", { discover: true }),
    client.send("Browser.setDownloadBehavior", { behavior: "deny" }),
    setPermission(client, "loopback-network", "granted"), // or the user is asked before a preview loads
    host.send("Page.enable"),
    host.send("Runtime.enable"),
    host.send("Inspector.enable"),
    host.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
    }),
  ]);
}

/** What the host document is allowed, every page in the window is allowed as well. */
export async function setPermission(
  client: Session,
  name: "loopback-network" | "notifications",
  setting: "granted" | "denied",
): Promise<void> {
  const permission = { name };
  await client.send("Browser.setPermission", { permission, setting, origin: HOST });
}

/**
 * Gives the host document its scripts. They come when it is there: what is left for a coming document is
 * lost when the browser has not yet got over its first, empty page.
 */
function furnish(host: Session): void {
  const expression = `(${hostScript.toString()})(say); (${guardScript.toString()})(say);`;
  for (const sent of [
    host.send("Runtime.addBinding", { name: "say" }),
    host.send("Runtime.evaluate", { expression }),
  ])
    sent.catch(() => {}); // the document has gone again
}
