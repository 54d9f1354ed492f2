import { expect, test } from "vitest";
import type { LogFields } from "@app/shared/log";
import { externalAllowlist, openExternalLogged } from "./links.ts";

const hosts = externalAllowlist({
  urls: { guide: "https://Help.bench.vn/start", old: "http://plain.vn" },
  support: { website: "https://bench.vn", testerGroup: "soon" },
});

async function open(url: string, browser = async (_url: string) => {}) {
  const lines: unknown[] = [];
  const opened: string[] = [];
  const line = (event: string, fields?: LogFields) => void lines.push([event, fields]);
  const log = { info: line, warn: line, error: line };
  const went = await openExternalLogged(
    async (address) => {
      await browser(address);
      opened.push(address);
    },
    url,
    hosts,
    log,
  );
  expect(opened).toHaveLength(went ? 1 : 0);
  return lines[0];
}

test.each([
  ["https://HELP.bench.vn/chat?who=me#first-steps", { anchor: "first-steps" }],
  ["https://help.bench.vn/chat#Secret%20words", {}],
  [`https://help.bench.vn/chat#${"a".repeat(41)}`, {}],
])("%s opens, and the log holds nothing of the person", async (url, more) => {
  expect(await open(url)).toEqual([
    "open_external",
    { host: "help.bench.vn", path: "/chat", ...more },
  ]);
});

test.each([
  "http://help.bench.vn/",
  "https://me:secret@help.bench.vn/",
  "https://help.bench.vn.evil.com/",
  "https://plain.vn/",
  "file:///etc/passwd",
  "help.bench.vn",
])("%s stays closed", async (url) => {
  expect(await open(url)).toEqual(["open_external_refused", {}]);
});

test("a browser that can't be started is told to the log, and to nobody else", async () => {
  const failing = () => Promise.reject(Object.assign(new Error("no"), { code: "ENOENT" }));
  expect(await open("https://bench.vn/?key=1", failing)).toEqual([
    "open_external_failed",
    { host: "bench.vn", code: "ENOENT" },
  ]);
});
