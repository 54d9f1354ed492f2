import type { Logger } from "@app/shared/log";
import { swallow } from "../log/describe-error.ts";
import type { BrandPack } from "./pack.ts";

/** Opens an address in the user's browser. */
export type OpenUrl = (url: string) => Promise<void>;

/** Services that screens link to whatever the pack says: invites, scheduling, hosting. */
export const ALWAYS_ALLOWED_HOSTS = ["t.me", "publish.buffer.com", "dash.cloudflare.com"] as const;

const ANCHOR_PATTERN = /^[a-z0-9-]{1,40}$/;

function parseUrl(address: string): URL | null {
  try {
    return new URL(address);
  } catch {
    return null;
  }
}

/** The hosts whose pages the program may open: those the brand pack links to. */
export function externalAllowlist(
  brand: Pick<BrandPack, "urls" | "support">,
  log?: Logger,
): ReadonlySet<string> {
  const hosts = new Set<string>(ALWAYS_ALLOWED_HOSTS);
  for (const value of [...Object.values(brand.urls), ...Object.values(brand.support)]) {
    try {
      const url = new URL(value);
      if (url.protocol === "https:") hosts.add(url.hostname.toLowerCase());
    } catch (error) {
      if (log) swallow(log, "brand_support_value_not_url", error, "debug");
    }
  }
  return hosts;
}

export function isExternalAllowed(address: string, hosts: ReadonlySet<string>): boolean {
  const url = parseUrl(address);
  return (
    url !== null &&
    url.protocol === "https:" &&
    url.username === "" &&
    url.password === "" &&
    hosts.has(url.hostname.toLowerCase())
  );
}

export async function openExternalSafe(
  open: OpenUrl,
  address: string,
  hosts: ReadonlySet<string>,
): Promise<boolean> {
  if (!isExternalAllowed(address, hosts)) return false;
  await open(new URL(address).href);
  return true;
}

/** The query never reaches the log; the anchor only when it is a plain section name. */
export function logOpen(log: Logger, address: string): void {
  const url = parseUrl(address);
  if (!url) return;
  const anchor = url.hash.slice(1);
  log.info("open_external", {
    host: url.hostname.toLowerCase(),
    path: url.pathname,
    ...(ANCHOR_PATTERN.test(anchor) && { anchor }),
  });
}

/** Opens an allowed link and tells whether it did; never throws. */
export async function openExternalLogged(
  open: OpenUrl,
  address: string,
  hosts: ReadonlySet<string>,
  log: Logger,
): Promise<boolean> {
  try {
    if (!(await openExternalSafe(open, address, hosts))) {
      log.warn("open_external_refused", {});
      return false;
    }
  } catch (error) {
    log.warn("open_external_failed", {
      host: parseUrl(address)?.hostname.toLowerCase() ?? "unknown",
      code: codeOf(error),
    });
    return false;
  }
  logOpen(log, address);
  return true;
}

function codeOf(error: unknown): string {
  if (!(error instanceof Error)) return "unknown";
  const { code } = error as { code?: unknown };
  return typeof code === "string" ? code : error.name;
}
