import type { Client, Session } from "./cdp.ts";
import type { Page } from "./page.ts";

export interface Frame {
  readonly page: Page;
  /** False for a frame within the page. */
  readonly top: boolean;
}

/** Which page a frame belongs to, frames within frames included. */
export class Frames {
  readonly #known = new Map<string, Frame>();
  /** Frames are made in this order, so the next new one belongs to the first of these. */
  #expected: Page[] = [];
  readonly #waiting = new Set<() => void>();

  expect(page: Page): void {
    this.#expected.push(page);
  }

  /** For a new host document: gives every fresh frame to its page before anything runs in it. */
  begin(client: Client, host: Session): void {
    this.#known.clear();
    this.#expected = [];
    this.#follow(host);
    host.on<{ sessionId: string; targetInfo: { targetId: string } }>(
      "Target.attachedToTarget",
      ({ sessionId, targetInfo: { targetId } }) => {
        const session = client.session(sessionId);
        const page = this.#known.get(targetId)?.page;
        if (page) {
          this.#follow(session);
          page.attach(session, targetId);
        }
        session.send("Runtime.runIfWaitingForDebugger").catch(() => {});
      },
    );
  }

  #follow(session: Session): void {
    session.on<{ frameId: string; parentFrameId: string }>("Page.frameAttached", (event) => {
      const parent = this.#known.get(event.parentFrameId);
      const page = parent?.page ?? this.#expected.shift();
      if (page) this.#known.set(event.frameId, { page, top: !parent });
      for (const wake of this.#waiting) wake();
    });
    session.on<{ frameId: string; reason: string }>("Page.frameDetached", (event) => {
      if (event.reason === "remove") this.#known.delete(event.frameId);
    });
  }

  /** A frame's first request can come before the word that the frame exists. */
  async find(frameId: string): Promise<Frame | undefined> {
    const end = Date.now() + 2_000;
    while (!this.#known.has(frameId) && Date.now() < end)
      await new Promise<void>((resolve) => {
        const done = () => {
          clearTimeout(timer);
          this.#waiting.delete(done);
          resolve();
        };
        const timer = setTimeout(done, 100);
        this.#waiting.add(done);
      });
    return this.#known.get(frameId);
  }
}
