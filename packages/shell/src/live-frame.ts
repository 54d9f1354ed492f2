import { readFileSync } from "node:fs";
import { openBridge, type Bridge, type BridgeOptions } from "./bridge.ts";
import type { Session } from "./cdp.ts";
import { guardScript } from "./guard-script.ts";

export interface LiveFrameOptions {
  readonly session: Session;
  readonly frameId: string;
  readonly origin: string;
  /** The file of the bridge script, for a page that has one. */
  readonly bridge: string | undefined;
  readonly answer: BridgeOptions["answer"];
  readonly page: FrameListener;
}

/** What a page hears of its frame, until the frame is closed. */
export interface FrameListener {
  /** `top` is false for a frame within the page; a load has failed when an error page came instead. */
  navigated(url: string, top: boolean, failed: boolean): void;
  loaded(): void;
  painted(): void;
  crashed(): void;
  unresponsive(): void;
  focusMoved(): void;
}

/** A page that leaves two of these questions unanswered counts as not responding. */
const PING_MS = 15_000;

/** A page that is covered or hangs draws nothing more. */
const DRAWN_MS = 2_000;

const GUARD_WORLD = "shell";
const GUARD_SAY = "say";

/** The frame that a page has now: its bridge, what it tells, and whether it still answers. */
export class LiveFrame {
  readonly session: Session;
  readonly #page: FrameListener;
  readonly #bridge: Bridge | null;
  readonly #pings: NodeJS.Timeout;
  #closed = false;
  #unanswered = 0;

  /** Everything here is sent before the first script of the page runs. */
  constructor({ session, frameId, origin, bridge, answer, page }: LiveFrameOptions) {
    this.session = session;
    this.#page = page;
    this.#listen(frameId);
    const setUp = [
      session.send("Page.enable"),
      session.send("Inspector.enable"),
      session.send("Page.setLifecycleEventsEnabled", { enabled: true }),
      session.send("Runtime.addBinding", { name: GUARD_SAY, executionContextName: GUARD_WORLD }),
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        source: `(${guardScript.toString()})(globalThis.${GUARD_SAY})`,
        worldName: GUARD_WORLD,
      }),
    ];
    this.#bridge =
      bridge === undefined
        ? null
        : openBridge({
            session,
            frameId,
            origin,
            script: readFileSync(bridge, "utf8"),
            answer: async (channel, payload) => {
              if (this.#closed) throw new Error("Nobody answers this page");
              return answer(channel, payload);
            },
          });
    if (this.#bridge) setUp.push(...this.#bridge.setUp);
    void Promise.all(setUp).catch(() => {}); // the frame has gone again: there is nothing to set up
    this.#pings = setInterval(() => this.#ping(), PING_MS).unref();
  }

  /** Whether a question to the page is still open. */
  get silent(): boolean {
    return this.#unanswered > 0;
  }

  send(channel: string, payload: unknown): void {
    this.#bridge?.send(channel, payload);
  }

  /** What the frame still says is no longer heard. */
  close(): void {
    this.#closed = true;
    clearInterval(this.#pings);
  }

  /** Settles when what the page shows now is on the screen, or after a while if it never gets there. */
  async drawn(): Promise<void> {
    const expression =
      "new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())))";
    const painted = this.session.send("Runtime.evaluate", { expression, awaitPromise: true });
    let timer: NodeJS.Timeout | undefined;
    const limit = new Promise((resolve) => (timer = setTimeout(resolve, DRAWN_MS)));
    await Promise.race([painted.catch(() => {}), limit]);
    clearTimeout(timer);
  }

  #listen(frameId: string): void {
    const { session } = this;
    const on = <T>(event: string, listener: (params: T) => void) =>
      session.on<T>(event, (params) => {
        if (!this.#closed) listener(params);
      });
    on<{ frame: { id: string; url: string; unreachableUrl?: string } }>(
      "Page.frameNavigated",
      ({ frame }) =>
        this.#page.navigated(frame.url, frame.id === frameId, frame.unreachableUrl !== undefined),
    );
    on("Page.loadEventFired", () => this.#page.loaded());
    on<{ name: string; frameId: string }>("Page.lifecycleEvent", (event) => {
      if (event.name === "firstPaint" && event.frameId === frameId) this.#page.painted();
    });
    on("Inspector.targetCrashed", () => this.#page.crashed());
    on<{ name: string }>("Runtime.bindingCalled", ({ name }) => {
      if (name === GUARD_SAY) this.#page.focusMoved();
    });
  }

  /** Counts questions, not time: after a night's sleep of the computer nothing is overdue. */
  #ping(): void {
    if (++this.#unanswered === 3) this.#page.unresponsive();
    if (this.#unanswered > 1) return; // one question is still open
    this.session.send("Runtime.evaluate", { expression: "0" }).then(
      () => (this.#unanswered = 0),
      () => {}, // the frame has gone; that is told elsewhere
    );
  }
}
