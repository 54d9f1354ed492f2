import type { ShellPort } from "./shell.ts";
import { createWire, type Mark, type Wire } from "./wire.ts";

/** What crosses between page and main process, each list as one JSON text. */
export type PageFrame = readonly [
  id: number,
  channel: string,
  plain: unknown,
  marks?: readonly Mark[],
];
/** An answer, or an event when the id is 0. */
export type MainFrame = readonly [
  id: number,
  channelOrOk: string | boolean,
  plain: unknown,
  marks?: readonly Mark[],
];

/** Newer browsers turn bytes into text and back by themselves, and faster. */
type Bytes = Uint8Array & { toBase64?(): string };

interface PageGlobals {
  readonly Uint8Array: { fromBase64?(text: string): Uint8Array };
  readonly MessageChannel: new () => {
    readonly port1: { onmessage: () => void };
    readonly port2: { postMessage(nothing: null): void };
  };
  reportError(error: unknown): void;
}

/**
 * The page's end of the line. It runs in the page, as its own source text: it may use nothing from
 * outside itself.
 */
function openPort(
  say: (text: string) => void,
  makeWire: typeof createWire,
): { port: ShellPort; hear(text: string): void } {
  const page = globalThis as unknown as PageGlobals;
  const wire: Wire = makeWire({
    write(bytes: Bytes) {
      if (bytes.toBase64) return bytes.toBase64();
      let text = "";
      for (let at = 0; at < bytes.length; at += 8192)
        text += String.fromCharCode(...bytes.subarray(at, at + 8192));
      return btoa(text);
    },
    read(text) {
      if (page.Uint8Array.fromBase64) return page.Uint8Array.fromBase64(text);
      const letters = atob(text);
      const bytes = new Uint8Array(letters.length);
      for (let at = 0; at < letters.length; at++) bytes[at] = letters.charCodeAt(at);
      return bytes;
    },
  });
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const listeners: ((channel: string, payload: unknown) => void)[] = [];
  const { parse, stringify } = JSON;
  let requests = 0;
  let batch: string[] = [];

  /** One turn of the event loop; unlike a timer it is never slowed down in a covered window. */
  const turn = () =>
    new Promise<void>((resolve) => {
      const { port1, port2 } = new page.MessageChannel();
      port1.onmessage = () => resolve();
      port2.postMessage(null);
    });

  async function stream(pieces: readonly string[]) {
    for (const [index, piece] of pieces.entries()) {
      if (index % 8 === 7) await turn(); // lets shorter messages pass
      say(piece);
    }
  }

  /** Requests of one moment travel together: a call into the main process costs more than its text. */
  function post(text: string) {
    const pieces = wire.cut(`[${text}]`);
    if (pieces.length > 1) return void stream(pieces);
    batch.push(text);
    if (batch.length === 1) queueMicrotask(flush);
    else if (batch.length === 200) flush();
  }

  function flush() {
    if (batch.length === 0) return;
    const texts = batch;
    batch = [];
    say(`[${texts.join(",")}]`);
  }

  return {
    port: {
      request: (channel, payload) =>
        new Promise((resolve, reject) => {
          const id = ++requests;
          const text = stringify([id, channel, ...wire.encode(payload)]); // throws on a cycle
          waiting.set(id, { resolve, reject });
          post(text);
        }),
      onMessage: (listener) => void listeners.push(listener),
    },
    hear(piece) {
      const text = wire.join(piece);
      if (text === null) return;
      for (const [id, channel, plain, marks] of parse(text) as MainFrame[]) {
        const payload = wire.decode(plain, marks);
        if (id > 0) {
          const request = waiting.get(id);
          waiting.delete(id);
          if (channel) request?.resolve(payload);
          else request?.reject(new Error(String(payload)));
          continue;
        }
        for (const listener of listeners)
          try {
            listener(channel as string, payload);
          } catch (error) {
            page.reportError(error); // the other listeners and messages still count
          }
      }
    },
  };
}

export interface PortNames {
  /** The function by which the page speaks; gone before any other script runs. */
  readonly say: string;
  /** The function by which it hears; it wants the token, which no script of the page knows. */
  readonly hear: string;
  readonly token: string;
}

/** The script that gives the bridge its port, in the content's own document and nowhere else. */
export function portScript(names: PortNames, origin: string, bridge: string): string {
  const say = `globalThis[${JSON.stringify(names.say)}]`;
  return `(() => {
const say = ${say}; delete ${say};
if (location.origin !== ${JSON.stringify(origin)} || parent === self || parent !== top || !say) return;
const { port: shellPort, hear } = (${openPort.toString()})(say, ${createWire.toString()});
const token = ${JSON.stringify(names.token)}; // not within the function, whose text the page can read
Object.defineProperty(globalThis, ${JSON.stringify(names.hear)}, {
  value: (given, text) => { if (given === token) hear(text); },
});
(() => {
${bridge}
})();
})();`;
}
