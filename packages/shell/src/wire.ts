/**
 * How payloads travel between a page and the main process: JSON, with what JSON loses (keys without
 * a value, byte arrays) noted beside it, and long texts cut into pieces so that short ones can pass.
 */
export interface Wire {
  /** The payload as JSON can hold it, and the marks that bring back the rest, if there is any. */
  encode(payload: unknown): readonly [plain: unknown, marks?: readonly Mark[]];
  decode(plain: unknown, marks?: readonly Mark[]): unknown;
  /** The text itself when it is short. */
  cut(text: string): readonly string[];
  /** The whole text once its last piece has come, else null. */
  join(piece: string): string | null;
}

/** Where something is missing from the JSON: a byte array in base64, else an absent value. */
export type Mark = readonly [path: readonly (string | number)[], bytes?: string];

export interface Base64 {
  write(bytes: Uint8Array): string;
  read(text: string): Uint8Array;
}

/** Runs in the page as well, as its own source text: it may use nothing from outside itself. */
export function createWire(base64: Base64): Wire {
  const SHORT = 256 * 1024;
  const PIECE = 64 * 1024;
  const arriving = new Map<string, string[]>();
  let streams = 0;

  /** Answers the value itself where nothing has to be taken out, so that the usual case copies nothing. */
  function strip(value: unknown, path: (string | number)[], marks: Mark[]): unknown {
    if (typeof value !== "object" || value === null) return value;
    if (value instanceof Uint8Array) {
      marks.push([[...path], base64.write(value)]);
      return null;
    }
    if ("toJSON" in value) return value;
    const source = value as Record<string | number, unknown>;
    const list = Array.isArray(value);
    let copy: Record<string | number, unknown> | null = null;
    for (const key of list ? value.keys() : Object.keys(value)) {
      const item = source[key];
      if (item === undefined) marks.push([[...path, key]]);
      if (typeof item !== "object" || item === null) continue;
      path.push(key);
      const plain = strip(item, path, marks);
      path.pop();
      if (plain === item) continue;
      copy ??= (list ? [...value] : { ...value }) as typeof source;
      copy[key] = plain;
    }
    return copy ?? value;
  }

  /** Touches own keys only: a path from the other side must not lead into a prototype. */
  function restore(root: unknown, path: readonly (string | number)[], value: unknown): void {
    let holder = root;
    for (const key of path.slice(0, -1)) {
      if (typeof holder !== "object" || holder === null || !Object.hasOwn(holder, key)) return;
      holder = (holder as Record<string | number, unknown>)[key];
    }
    const key = path.at(-1);
    if (typeof holder !== "object" || holder === null || key === undefined) return;
    Object.defineProperty(holder, key, {
      value,
      writable: true,
      enumerable: true,
      configurable: true,
    });
  }

  return {
    encode(payload) {
      if (payload === undefined) return [null, [[[]]]];
      const marks: Mark[] = [];
      const plain = strip(payload, [], marks);
      return marks.length > 0 ? [plain, marks] : [plain];
    },

    decode(plain, marks = []) {
      let root = plain;
      for (const [path, bytes] of marks) {
        const value = bytes === undefined ? undefined : base64.read(bytes);
        if (path.length === 0) root = value;
        else restore(root, path, value);
      }
      return root;
    },

    cut(text) {
      if (text.length <= SHORT) return [text];
      const stream = ++streams;
      const pieces: string[] = [];
      for (let from = 0; from < text.length;) {
        let to = Math.min(from + PIECE, text.length);
        const last = text.charCodeAt(to - 1);
        if (last >= 0xd800 && last < 0xdc00 && to < text.length) to++; // keeps a character whole
        pieces.push(`${to < text.length ? "+" : "."}${stream}:${text.slice(from, to)}`);
        from = to;
      }
      return pieces;
    },

    join(piece) {
      if (!/^[+.]/.test(piece)) return piece;
      const colon = piece.indexOf(":");
      const stream = piece.slice(1, colon);
      const parts = arriving.get(stream) ?? [];
      parts.push(piece.slice(colon + 1));
      arriving.set(stream, parts);
      if (piece.startsWith("+")) return null;
      arriving.delete(stream);
      return parts.join("");
    },
  };
}

export const nodeBase64: Base64 = {
  write: (bytes) =>
    Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString("base64"),
  read: (text) => new Uint8Array(Buffer.from(text, "base64")),
};
