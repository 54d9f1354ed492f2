import { recordOf, textOf } from "@app/shared/foreign-json";
import { isRecord } from "@app/shared/ipc/guard-kit";

export type RequestId = string | number | null;
type Message = Record<string, unknown>;

const PARSE_ERROR = -32_700;
export const INVALID_REQUEST = -32_600;
const METHOD_NOT_FOUND = -32_601;

/** The connection ended before the tool had answered. */
export class ConnectionClosed extends Error {}

interface ConnectionPorts {
  /** Writes one line to the tool. */
  readonly write: (line: string) => void;
  readonly onNotification: (method: string, params: Message) => void;
  readonly onRequest: (id: RequestId, method: string, params: Message) => void;
  /** The tool uses an id again whose first request it has no answer to yet. */
  readonly onReusedId: (id: RequestId) => void;
}

interface Call {
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
}

const isRequestId = (id: unknown): id is RequestId =>
  typeof id === "string" || typeof id === "number" || id === null;

/** JSON-RPC 2.0 over two streams of lines: ids, calls in flight and answers. */
export class Connection {
  readonly #ports: ConnectionPorts;
  readonly #calls = new Map<RequestId, Call>();
  /** How many requests of the tool with this id have no answer yet. */
  readonly #open = new Map<RequestId, number>();
  #ids = 0;
  #closed: Error | null = null;

  constructor(ports: ConnectionPorts) {
    this.#ports = ports;
  }

  #write(message: object): void {
    this.#ports.write(`${JSON.stringify({ jsonrpc: "2.0", ...message })}\n`);
  }

  /** Rejected by an error answer, or when the connection closes first. */
  request(method: string, params: object): Promise<unknown> {
    if (this.#closed) return Promise.reject(this.#closed);
    const id = this.#ids++;
    const answered = new Promise<unknown>((resolve, reject) => {
      this.#calls.set(id, { resolve, reject });
    });
    this.#write({ id, method, params });
    return answered;
  }

  notify(method: string, params: object): void {
    if (!this.#closed) this.#write({ method, params });
  }

  #answered(id: RequestId): void {
    const left = (this.#open.get(id) ?? 0) - 1;
    if (left > 0) this.#open.set(id, left);
    else this.#open.delete(id);
  }

  answer(id: RequestId, result: object): void {
    this.#answered(id);
    this.#write({ id, result });
  }

  refuse(id: RequestId, code: number, message: string): void {
    this.#answered(id);
    this.#write({ id, error: { code, message } });
  }

  /** Takes one line of the tool's output. */
  receive(line: string): void {
    let message: unknown;
    try {
      message = JSON.parse(line);
    } catch {
      this.#write({ id: null, error: { code: PARSE_ERROR, message: "Parse error" } });
      return;
    }
    if (!isRecord(message) || message.jsonrpc !== "2.0") return;
    const { id, method } = message;
    const params = recordOf(message.params);
    if (typeof method !== "string") return this.#settle(message);
    if (!isRequestId(id)) return this.#ports.onNotification(method, params);
    const before = this.#open.get(id) ?? 0;
    this.#open.set(id, before + 1);
    if (before > 0) this.#ports.onReusedId(id);
    this.#ports.onRequest(id, method, params);
  }

  refuseUnknown(id: RequestId): void {
    this.refuse(id, METHOD_NOT_FOUND, "Method not found");
  }

  #settle({ id, result, error }: Message): void {
    if (!isRequestId(id)) return;
    const call = this.#calls.get(id);
    this.#calls.delete(id);
    if (error === undefined) return call?.resolve(result);
    call?.reject(new Error(textOf(recordOf(error).message)));
  }

  /** Every call still waiting fails; nothing more is asked. Answers can still be written. */
  close(): void {
    this.#closed ??= new ConnectionClosed("connection closed");
    for (const { reject } of this.#calls.values()) reject(this.#closed);
    this.#calls.clear();
  }
}
