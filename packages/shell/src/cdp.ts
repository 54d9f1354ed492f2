/*
 * Carries many conversations with one browser over two pipes. Requests go out as numbered JSON
 * messages, and a reply finds its caller by that number in one shared map. Messages without a
 * number are events, handed to the listeners of the session they name. Once the input pipe closes,
 * waiting calls are rejected and later ones fail at once.
 */
import type { ChildProcess } from "node:child_process";
import type { Readable, Writable } from "node:stream";

/** One conversation with the browser: with the whole of it, or with one page or frame. */
export interface Session {
  readonly id: string | undefined;
  send<T = unknown>(method: string, params?: object): Promise<T>;
  on<T = unknown>(event: string, listener: (params: T) => void): void;
}

export interface Client extends Session {
  session(id: string): Session;
  /** Settles when the browser has hung up. */
  readonly closed: Promise<void>;
}

interface Reply {
  readonly id?: number;
  readonly sessionId?: string;
  readonly method?: string;
  readonly params?: unknown;
  readonly result?: unknown;
  readonly error?: { readonly message: string; readonly data?: string };
}

interface Call {
  readonly method: string;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** Speaks the debugging protocol over the pipes that the browser was started with; no port is open. */
export function connect(browser: ChildProcess): Client {
  // Named from this side: commands are written to descriptor 3 and answers read from 4, so the
  // browser must be spawned with pipes at both.
  const output = browser.stdio[3] as Writable;
  const input = browser.stdio[4] as Readable;
  const calls = new Map<number, Call>();
  const sessions = new Map<string | undefined, SessionState>();
  let count = 0;
  let open = true;

  function send<T>(sessionId: string | undefined, method: string, params: object): Promise<T> {
    if (!open) return Promise.reject(new Error(`${method}: the browser has ended`));
    // One count serves all sessions, so a reply is matched by its id alone.
    const id = ++count;
    output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    // The call is entered after the write but in the same turn, so its reply cannot be read before
    // the entry exists.
    return new Promise<T>((resolve, reject) => {
      calls.set(id, { method, resolve: resolve as (result: unknown) => void, reject });
    });
  }

  // Makes the state on first use and gives the same one afterwards, so listeners added through
  // `on` are found when `hear` looks the session up by id.
  function session(id: string | undefined): SessionState {
    const known = sessions.get(id);
    if (known) return known;
    const listeners = new Map<string, ((params: never) => void)[]>();
    const made: SessionState = {
      id,
      listeners,
      send: (method, params = {}) => send(id, method, params),
      on(event, listener) {
        // A new array each time: a listener added while an event is being handed out first hears
        // the next one.
        listeners.set(event, [...(listeners.get(event) ?? []), listener]);
      },
    };
    sessions.set(id, made);
    return made;
  }

  function hear(reply: Reply) {
    if (reply.id === undefined) {
      const listeners = session(reply.sessionId).listeners.get(reply.method ?? "") ?? [];
      for (const listener of listeners)
        try {
          listener(reply.params as never);
        } catch (error) {
          queueMicrotask(() => {
            throw error; // for the process to report; the messages behind this one still count
          });
        }
      return;
    }
    const call = calls.get(reply.id);
    calls.delete(reply.id);
    if (!call) return;
    const { error } = reply;
    if (error)
      call.reject(new Error(`${call.method}: ${error.message} ${error.data ?? ""}`.trim()));
    else call.resolve(reply.result);
  }

  readMessages(input, (text) => hear(JSON.parse(text) as Reply));
  const closed = new Promise<void>((resolve) => {
    const end = () => {
      open = false;
      for (const call of calls.values())
        call.reject(new Error(`${call.method}: the browser has ended`));
      calls.clear();
      resolve();
    };
    input.on("close", end);
    // A browser that could not be started is reported by this event, so calls already waiting are
    // rejected too.
    browser.on("error", end);
  });
  for (const pipe of [input, output]) pipe.on("error", () => {}); // "close" tells the same
  return { ...session(undefined), session: (id) => session(id), closed };
}

interface SessionState extends Session {
  readonly listeners: Map<string, ((params: never) => void)[]>;
}

/** Every message ends in a NUL byte. */
function readMessages(input: Readable, hear: (text: string) => void) {
  // Bytes of a message whose NUL has not arrived yet. They are joined before decoding, since a
  // chunk may end inside a UTF-8 character. If `{"id"` comes first and `:1}` with its NUL next,
  // one text `{"id":1}` is heard.
  let parts: Buffer[] = [];
  input.on("data", (data: Buffer) => {
    let from = 0;
    for (let to = data.indexOf(0); to >= 0; to = data.indexOf(0, from)) {
      parts.push(data.subarray(from, to));
      const text = Buffer.concat(parts).toString("utf8");
      parts = [];
      from = to + 1;
      hear(text);
    }
    if (from < data.length) parts.push(data.subarray(from));
  });
}

/** The value that the expression has in the page, or the error that it throws there. */
export async function evaluate(session: Session, expression: string): Promise<unknown> {
  // A promise is awaited in the page, and the value comes back as plain data instead of a
  // reference to an object there.
  const { result, exceptionDetails } = await session.send<{
    result: { value?: unknown };
    exceptionDetails?: { text: string; exception?: { description?: string } };
  }>("Runtime.evaluate", { expression, awaitPromise: true, returnByValue: true });
  if (exceptionDetails)
    throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}
