import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import path from "node:path";

/**
 * The addresses under which files are shown: an invented site for each partition, so that each has
 * its storage apart. Its requests never leave the browser; they are answered from the disk.
 */
export interface Site {
  addressOf(file: string, partition: string): string;
  /** The content security policy of everything shown in this partition. */
  setPolicy(partition: string, csp: string): void;
  /** Forgets a file that was shown by itself. */
  release(address: string): void;
  owns(url: URL): boolean;
  /** Null when nothing may be shown under this address. */
  read(url: URL): Promise<SiteFile | null>;
}

export interface SiteFile {
  readonly type: string;
  readonly body: Buffer;
  readonly csp: string | undefined;
}

const SUFFIX = ".invalid"; // reserved: no real site can have it

const types: Readonly<Record<string, string>> = {
  ".css": "text/css; charset=utf-8",
  ".gif": "image/gif",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".mjs": "text/javascript; charset=utf-8",
  ".pdf": "application/pdf",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".txt": "text/plain; charset=utf-8",
  ".wasm": "application/wasm",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
};

export function typeOf(file: string): string {
  return types[path.extname(file).toLowerCase()] ?? "application/octet-stream";
}

export function createSite(pages: string): Site {
  const single = new Map<string, string>();
  const policies = new Map<string, string>();

  function fileOf(url: URL): string | null {
    const alone = single.get(url.pathname);
    if (alone) return alone;
    try {
      const file = path.resolve(pages, `.${decodeURIComponent(url.pathname)}`);
      return isInside(pages, file) ? file : null;
    } catch {
      return null; // not a path that anything could have
    }
  }

  return {
    addressOf(file, partition) {
      const origin = `https://${partition}${SUFFIX}`;
      if (isInside(pages, file)) {
        const steps = path.relative(pages, file).split(path.sep);
        return `${origin}/${steps.map(encodeURIComponent).join("/")}`;
      }
      const place = `/${randomUUID()}/${encodeURIComponent(path.basename(file))}`;
      single.set(place, file);
      return `${origin}${place}`;
    },
    setPolicy: (partition, csp) => void policies.set(`${partition}${SUFFIX}`, csp),
    release(address) {
      if (address) single.delete(new URL(address).pathname);
    },
    owns: (url) => url.protocol === "https:" && url.hostname.endsWith(SUFFIX),
    async read(url) {
      const file = fileOf(url);
      if (!file) return null;
      try {
        const body = await readFile(file);
        return { type: typeOf(file), body, csp: policies.get(url.hostname) };
      } catch {
        return null; // a page that asks for a missing file gets "not found"
      }
    },
  };
}

function isInside(folder: string, file: string): boolean {
  const way = path.relative(folder, file);
  return way !== "" && way !== ".." && !way.startsWith(`..${path.sep}`) && !path.isAbsolute(way);
}
