import { randomUUID } from "node:crypto";
import type { Session } from "./cdp.ts";
import { portScript, type MainFrame, type PageFrame, type PortNames } from "./port-script.ts";
import { createWire, nodeBase64 } from "./wire.ts";

interface Context {
  readonly id: number;
  readonly origin: string;
  readonly auxData: { readonly frameId: string; readonly isDefault: boolean };
}

export interface BridgeOptions {
  readonly session: Session;
  readonly frameId: string;
  readonly origin: string;
  /** The text of the bridge script. */
  readonly script: string;
  readonly answer: (channel: string, payload: unknown) => Promise<unknown>;
}

export interface Bridge {
  /** To be sent before the page's first script runs. */
  readonly setUp: readonly Promise<unknown>[];
  send(channel: string, payload: unknown): void;
}

/** Calls into the page on their way at once; the next ones wait and then travel together. */
const CALLS = 2;
/** Pieces of one long message on their way at once. */
const PIECES = 4;
const BATCH = 256 * 1024;

/** The main process's end of a page's port. Only the page itself is heard, never a frame within it. */
export function openBridge(options: BridgeOptions): Bridge {
  const { session, frameId, origin } = options;
  const names: PortNames = {
    say: `_${randomUUID()}`,
    hear: `_${randomUUID()}`,
    token: randomUUID(),
  };
  const contexts = new Map<number, Context>();
  let line: Line | null = null;

  session.on<{ context: Context }>("Runtime.executionContextCreated", ({ context }) => {
    contexts.set(context.id, context);
    if (isPage(context)) line = openLine(session, names, context.id);
  });
  session.on<{ executionContextId: number }>("Runtime.executionContextDestroyed", (event) => {
    contexts.delete(event.executionContextId);
    if (line?.context === event.executionContextId) line = null;
  });
  session.on("Runtime.executionContextsCleared", () => {
    contexts.clear();
    line = null;
  });
  session.on<{ name: string; payload: string; executionContextId: number }>(
    "Runtime.bindingCalled",
    (call) => {
      const context = contexts.get(call.executionContextId);
      if (call.name !== names.say || !context || !isPage(context)) return;
      if (line?.context === context.id) line.hear(call.payload, options.answer);
    },
  );

  function isPage(context: Context): boolean {
    const { auxData } = context;
    return auxData.isDefault && auxData.frameId === frameId && context.origin === origin;
  }

  return {
    setUp: [
      session.send("Runtime.enable"),
      // Or the browser reads a whole script again whenever an error is made in it, to tell us where.
      session.send("Runtime.setMaxCallStackSizeToCapture", { size: 0 }),
      session.send("Runtime.addBinding", { name: names.say }),
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        source: portScript(names, origin, options.script),
      }),
    ],
    send: (channel, payload) => line?.send(channel, payload),
  };
}

/** The traffic with one document; it ends with the document. */
interface Line {
  readonly context: number;
  hear(text: string, answer: BridgeOptions["answer"]): void;
  send(channel: string, payload: unknown): void;
}

function openLine(session: Session, names: PortNames, context: number): Line {
  const wire = createWire(nodeBase64);
  const hear = `globalThis[${JSON.stringify(names.hear)}]`;
  const waiting: string[] = [];
  /** Channels with a long event on its way; later events of the channel queue behind it. */
  const busy = new Map<string, string[]>();
  let calls = 0;

  async function deliver(text: string): Promise<void> {
    // The browser is much quicker with the text in the code than with an argument beside it.
    const expression = `${hear}(${JSON.stringify(names.token)}, ${JSON.stringify(text)})`;
    const sent = session.send("Runtime.evaluate", { expression, contextId: context });
    await sent.catch(() => {}); // the document has gone, and with it whoever waited
  }

  function flush(): void {
    while (calls < CALLS && waiting.length > 0) {
      calls++;
      void deliver(nextCall()).then(() => {
        calls--;
        flush();
      });
    }
  }

  function nextCall(): string {
    const texts = waiting.splice(0, 1);
    if (texts[0]?.startsWith(".")) return texts[0];
    let size = texts[0]?.length ?? 0;
    for (const text of waiting) {
      size += text.length;
      if (size > BATCH || text.startsWith(".")) break;
      texts.push(text);
    }
    waiting.splice(0, texts.length - 1);
    return `[${texts.join(",")}]`;
  }

  /** Short texts queue up; of a long one only the last piece does, the others pass between them. */
  async function post(text: string): Promise<void> {
    const pieces = wire.cut(text.length > BATCH ? `[${text}]` : text);
    for (let at = 0; at < pieces.length - 1; at += PIECES)
      await Promise.all(pieces.slice(at, Math.min(at + PIECES, pieces.length - 1)).map(deliver));
    waiting.push(pieces.at(-1) ?? "");
    flush();
  }

  async function postEvent(channel: string, text: string): Promise<void> {
    const behind = busy.get(channel);
    if (behind) return void behind.push(text);
    if (text.length <= BATCH) return post(text);
    const queue: string[] = [text];
    busy.set(channel, queue);
    for (let next = queue.shift(); next !== undefined; next = queue.shift()) await post(next);
    busy.delete(channel);
  }

  async function answerOne(frame: PageFrame, answer: BridgeOptions["answer"]): Promise<void> {
    const [id, channel, plain, marks] = frame;
    const write = (...reply: MainFrame) => JSON.stringify(reply);
    let reply: string;
    try {
      reply = write(id, true, ...wire.encode(await answer(channel, wire.decode(plain, marks))));
    } catch (error) {
      reply = write(id, false, error instanceof Error ? error.message : String(error));
    }
    await post(reply);
  }

  return {
    context,
    hear(piece, answer) {
      const text = wire.join(piece);
      if (text === null) return;
      for (const frame of JSON.parse(text) as PageFrame[]) void answerOne(frame, answer);
    },
    send: (channel, payload) =>
      void postEvent(
        channel,
        JSON.stringify([0, channel, ...wire.encode(payload)] satisfies MainFrame),
      ),
  };
}
