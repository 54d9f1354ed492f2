/*
 * Turns the image files of a brand folder into data URLs, which carry the whole picture in a
 * string. A file that can't be read is no error here: the PNG readers answer null, and the SVG
 * tables simply lack that entry.
 */
import { readFileSync } from "node:fs";
import path from "node:path";
import type { Logger } from "@app/shared/log";
import { PROVIDERS } from "@app/shared/runs/run-events";
import { swallow } from "../log/describe-error.ts";

export const PROVIDER_LOGO_FILES = {
  claude: "claude.svg",
  codex: "codex.svg",
  antigravity: "antigravity.svg",
} as const;

export const NETWORK_LOGO_SERVICES = [
  "facebook",
  "instagram",
  "threads",
  "linkedin",
  "tiktok",
  "youtube",
  "twitter",
  "bluesky",
  "mastodon",
  "substack",
  "pinterest",
  "googlebusiness",
] as const;

/**
 * The opening tag has to lie within this many bytes. That leaves room for an XML declaration or a
 * comment before it, without turning a large file into text.
 */
const SVG_HEAD_BYTES = 4_096;

function readPng(file: string): string | null {
  try {
    return `data:image/png;base64,${readFileSync(file).toString("base64")}`;
  } catch {
    return null;
  }
}

export function readLogoDataUrl(brandDir: string): string | null {
  return readPng(path.join(brandDir, "assets", "app", "logo-on-light.png"));
}

export function readMarkDataUrl(brandDir: string): string | null {
  return readPng(path.join(brandDir, "assets", "app", "icon-256.png"));
}

/**
 * Null has two causes: a file that can't be read, which is logged at debug level under the given
 * event, and one without an SVG tag, which is dropped silently.
 */
function readSvg(file: string, log: Logger | undefined, event: string): string | null {
  try {
    const bytes = readFileSync(file);
    if (!bytes.subarray(0, SVG_HEAD_BYTES).toString("utf8").includes("<svg")) return null;
    return `data:image/svg+xml;base64,${bytes.toString("base64")}`;
  } catch (error) {
    if (log) swallow(log, event, error, "debug");
    return null;
  }
}

export function readProviderLogos(brandDir: string, log?: Logger): Record<string, string> {
  const logos: Record<string, string> = {};
  for (const provider of PROVIDERS) {
    const file = path.join(brandDir, "assets", "providers", PROVIDER_LOGO_FILES[provider]);
    const logo = readSvg(file, log, "brand_provider_logo_unreadable");
    if (logo) logos[provider] = logo;
  }
  return logos;
}

export function readNetworkLogos(
  brandDir: string,
  log?: Logger,
): Record<string, string> | undefined {
  const logos: Record<string, string> = {};
  for (const service of NETWORK_LOGO_SERVICES) {
    const file = path.join(brandDir, "assets", "networks", `${service}.svg`);
    const logo = readSvg(file, log, "brand_network_logo_unreadable");
    if (logo) logos[service] = logo;
  }
  // Undefined in place of an empty table lets loadBrand leave the whole field out.
  return Object.keys(logos).length > 0 ? logos : undefined;
}
