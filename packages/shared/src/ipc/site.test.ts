/*
 * Tries the request and answer guards of the website channels on tables of values that must pass
 * or fail. The fixtures build on one another: host, domain, live version and health check are put
 * into a site or a dashboard, and bad rows spread a wrong field over a good value. One id serves
 * for both site and connection, since the two share a form.
 */
import { describe, expect, test } from "vitest";
import { siteRequestValidators, siteResponses } from "./site.ts";

type Row = readonly [what: string, channel: keyof typeof siteRequestValidators, value: unknown];

const siteId = "abc123def456";
const at = "2026-03-02T08:00:00.000Z";
/**
 * Twenty times two characters gives the 40 lowercase hex digits of a site hash; slice(1) leaves
 * 39, and capitals fall outside the pattern.
 */
const hash = "0a".repeat(20);
/**
 * Pads to exactly 22 characters, the fixed length of an attempt id, and covers the underscore and
 * the hyphen.
 */
const attempt = "A_-".padEnd(22, "x");

const publish = { siteId, hash, connectionId: siteId, confirm: true };
const restore = { siteId, n: 1, connectionId: siteId, confirm: true };

describe("requests", () => {
  // A token of one character passes, because the guard checks only its length.
  test.each<Row>([
    ["a site in a new project", "site.create", { name: "Tiệm bánh" }],
    ["a confirmed publish", "site.publish", publish],
    ["the first version again", "site.restore", restore],
    [
      "a token whose form the service checks",
      "site.connections.addToken",
      { provider: "cloudflare", token: "x" },
    ],
  ])("take %s", (_what, channel, value) => {
    expect(siteRequestValidators[channel](value)).toBe(true);
  });

  // The row with the line break holds the id pattern to the very end of the string. The endless
  // token is one character over the cap of 4,096, and a confirm of undefined counts as no consent.
  test.each<Row>([
    ["a publish nobody confirmed", "site.publish", { ...publish, confirm: undefined }],
    ["a hash in capitals", "site.publish", { ...publish, hash: hash.toUpperCase() }],
    ["a hash cut short", "site.publish", { ...publish, hash: hash.slice(1) }],
    ["a connection in capitals", "site.publish", { ...publish, connectionId: "ABCDEFGHIJKL" }],
    ["a site id with a line break", "site.check", { siteId: `${siteId}\n` }],
    ["version 0", "site.restore", { ...restore, n: 0 }],
    ["half a version", "site.restore", { ...restore, n: 1.5 }],
    [
      "an endless token",
      "site.connections.addToken",
      { provider: "cloudflare", token: "x".repeat(4_097) },
    ],
    ["another thing to open", "site.open", { siteId, target: "logs" }],
  ])("refuse %s", (_what, channel, value) => {
    expect(siteRequestValidators[channel](value)).toBe(false);
  });
});

/**
 * Here the time is a number of milliseconds, the same instant as the text in at. The two forms are
 * not interchangeable: the refused rows put each in the other's place.
 */
const health = {
  at: 1_772_438_400_000,
  answers: "down",
  status: null,
  cert: { valid: false, daysLeft: null },
  form: "off",
};
const newSite = {
  id: siteId,
  projectId: "p1",
  name: "Tiệm bánh",
  host: null,
  domain: null,
  live: null,
  pending: false,
  busy: false,
  lastHealth: null,
  profileChanged: false,
};
const host = { provider: "cloudflare", connectionId: siteId, status: "reconnect" };
/**
 * A site without a host must say so with null; leaving the key out is refused.
 */
const { host: _host, ...hostless } = newSite;
const domain = { name: "banh.vn", state: "pending", cname: { name: "", value: "x.pages.dev" }, at };
const live = { n: 3, url: "https://banh.vn", at };
const dashboard = {
  siteId,
  lastHealth: health,
  domain,
  live,
  visits: null,
  contacts: null,
  visitsState: "off",
};
const connection = {
  id: siteId,
  provider: "cloudflare",
  accountName: "",
  method: "token",
  status: "ok",
  hasToken: true,
};
/**
 * The account id is 32 hex digits, 16 times two, unlike the 12 characters of a site or connection
 * id.
 */
const choice = { attempt, accounts: [{ id: "0f".repeat(16), name: "Tiệm bánh" }] };

const site = (change: object) => ({ site: { ...newSite, ...change } });

describe("answers", () => {
  test.each<Row>([
    ["a site nobody hosts yet", "site.create", site({})],
    [
      "a live site with its domain",
      "site.host.set",
      site({ host, domain, live, lastHealth: health }),
    ],
    ["a dashboard of a site without a form", "site.dashboard", dashboard],
    [
      "old visits with the reason",
      "site.dashboard",
      {
        ...dashboard,
        visits: { value: { d7: 0, d30: 9 }, at, cause: { key: "site.error.provider" } },
      },
    ],
    ["a token of one account", "site.connections.addToken", { connection }],
    ["a token of several accounts", "site.connections.addToken", choice],
  ])("take %s", (_what, channel, value) => {
    expect(siteResponses[channel](value)).toBe(true);
  });

  // A token is answered either with a connection or with an attempt and its accounts. Each passes
  // alone, but the row that mixes them fails, as neither shape allows the other's keys. Byte and
  // visitor counts must be whole and not negative.
  test.each<Row>([
    ["a site that leaves its host out", "site.create", { site: hostless }],
    ["a host with a foreign id", "site.create", site({ host: { ...host, connectionId: "abc" } })],
    ["a health check timed in words", "site.create", site({ lastHealth: { ...health, at } })],
    [
      "a figure timed in numbers",
      "site.dashboard",
      { ...dashboard, contacts: { value: 1, at: 5 } },
    ],
    ["a visitor and a half", "site.dashboard", { ...dashboard, contacts: { value: 1.5, at } }],
    [
      "an account both chosen and to choose",
      "site.connections.addToken",
      { connection, ...choice },
    ],
    ["half a byte", "site.handover", { files: 1, bytes: 1.5 }],
    ["fewer than no bytes", "site.handover", { files: 1, bytes: -1 }],
  ])("refuse %s", (_what, channel, value) => {
    expect(siteResponses[channel](value)).toBe(false);
  });
});
