/*
 * Runs the request and answer guards of the publishing channels against tables of good and bad
 * values. Each row names a channel and hands its guard one value, which must be taken or refused
 * as a whole. The values are made by spreading a change over a valid fixture, so a failing row
 * points at the change it makes. The last test reads the failure path that the guard kit keeps
 * between calls, and therefore resets it first.
 */
import { describe, expect, test } from "vitest";
import { failurePath, resetFailurePath } from "./guard-kit.ts";
import { publishRequestValidators, publishResponses } from "./publish.ts";

/**
 * The channel is typed by the request table but also picks the guard in publishResponses, so
 * strict typing needs the answer table to have every request key.
 */
type Row = readonly [what: string, channel: keyof typeof publishRequestValidators, value: unknown];

/**
 * Each 🎉 takes two UTF-16 units, so this is 25,000 code points but a string length of 50,000. That
 * it passes, and fails with one emoji more, shows that the limit counts code points.
 */
const longest = "🎉".repeat(25_000);
const path = "social/2026-03-02-khai-truong/post.json";

const approval = {
  projectId: "p1",
  path,
  channels: ["c1"],
  texts: { c1: "Khai trương!" },
  when: { now: true },
  confirmResend: [],
};
/**
 * The merge is shallow: a changed when replaces the whole field, so the row with both times has to
 * name now again.
 */
const approve = (change: object): Row[2] => ({ ...approval, ...change });

describe("requests", () => {
  // The row with no channels shows that a request may take a channel out of a hold without
  // approving any.
  test.each<Row>([
    ["an approval", "publish.post.approve", approval],
    ["the longest text, in emoji", "publish.post.approve", approve({ texts: { c1: longest } })],
    ["a hold taken back", "publish.post.approve", approve({ channels: [], removeHeld: ["c1"] })],
    [
      "a time, boards and media",
      "publish.post.approve",
      approve({
        when: { dueAt: "2026-03-03T09:00+07:00" },
        boards: { c1: "b1" },
        media: { c1: ["img_1"] },
      }),
    ],
    ["figures kept from before", "publish.metrics.get", {}],
  ])("take %s", (_what, channel, value) => {
    expect(publishRequestValidators[channel](value)).toBe(true);
  });

  // The flags now and refresh must be true when present, so false is refused. A when with both now
  // and dueAt fits neither allowed shape, because an object guard refuses keys it does not list.
  // The 21 channels are one over the cap of 20.
  test.each<Row>([
    [
      "a text one emoji too long",
      "publish.post.approve",
      approve({ texts: { c1: `${longest}🎉` } }),
    ],
    ["an empty text", "publish.post.approve", approve({ texts: { c1: "" } })],
    [
      "now and later",
      "publish.post.approve",
      approve({ when: { now: true, dueAt: "2026-03-03" } }),
    ],
    ["not now", "publish.post.approve", approve({ when: { now: false } })],
    ["21 channels", "publish.post.approve", approve({ channels: Array(21).fill("c1") })],
    [
      "a held channel taken out twice",
      "publish.post.approve",
      approve({ removeHeld: ["c1", "c1"] }),
    ],
    ["a file in place of a medium", "publish.post.approve", approve({ media: { c1: ["A.png"] } })],
    ["figures not to be fetched", "publish.metrics.get", { refresh: false }],
  ])("refuse %s", (_what, channel, value) => {
    expect(publishRequestValidators[channel](value)).toBe(false);
  });
});

const channel = {
  channelId: "c1",
  service: "facebook",
  name: "Tiệm bánh",
  connectionId: "buf-1",
  text: "Khai trương!",
  media: [],
  state: "none",
};
const unknownChannel = { ...channel, service: null, name: null, connectionId: null };
/**
 * Removes the key itself, so the row tests an absent service; a null one passes, as unknownChannel
 * shows.
 */
const { service: _service, ...serviceless } = channel;
const post = { path, title: "", dueAt: null, media: [], channels: [channel], sendable: ["c1"] };
/**
 * A post that does not load still answers with a full card: its lists are empty and problem names
 * the field at fault.
 */
const unloadable = {
  ...post,
  channels: [],
  sendable: [],
  problem: { code: "invalid_manifest", field: "channels[0].text" },
};
/**
 * Both channels have an entry in texts, which the guard insists on: the row that leaves c2 out
 * fails. So do the rows that name c3 in refused or gone, since c3 is not in the hold.
 */
const hold = { dueAt: "2026-03-03T02:00:00Z", channels: ["c1", "c2"], texts: { c1: "a", c2: "" } };
const reach = { name: "reach", value: 5 };
/**
 * The two times differ in form, milliseconds with Z against nine fraction digits with an offset,
 * and both must pass.
 */
const figures = {
  state: "ok",
  windowDays: 30,
  metrics: [reach],
  fetchedAt: "2026-03-02T08:00:00.000Z",
  updatedAt: "2026-03-02T14:59:59.123456789+07:00",
};

const card = (change: object) => ({ post: { ...post, ...change } });
/**
 * Merges into the hold itself, whereas card with a held key replaces it, which is what the null
 * row needs.
 */
const held = (change: object) => card({ held: { ...hold, ...change } });

describe("answers", () => {
  test.each<Row>([
    [
      "a post that no connection can send",
      "publish.post.load",
      card({ channels: [unknownChannel] }),
    ],
    [
      "a sent post of the longest text",
      "publish.post.approve",
      card({ channels: [{ ...channel, text: longest, state: "sent" }] }),
    ],
    ["a post that does not load", "publish.post.load", { post: unloadable }],
    [
      "a held post",
      "publish.post.load",
      held({ problem: "post_missing", refused: { c2: "busy" }, gone: ["c1"] }),
    ],
    ["a hold that cannot be read", "publish.post.load", card({ heldUnreadable: true })],
    ["a channel without a picture", "publish.channel.avatar", { dataUrl: null }],
    ["figures", "publish.metrics.get", figures],
    ["no connection", "publish.metrics.get", { state: "none", windowDays: 30, metrics: [] }],
  ])("take %s", (_what, name, value) => {
    expect(publishResponses[name](value)).toBe(true);
  });

  // Absence is told by leaving a key out: a held of null and a heldUnreadable of false both fail.
  // A metric with the value 0 is refused too.
  test.each<Row>([
    ["a channel without its service", "publish.post.load", card({ channels: [serviceless] })],
    [
      "a text longer than any approval",
      "publish.post.load",
      card({ channels: [{ ...channel, text: `${longest}🎉` }] }),
    ],
    [
      "a hold both read and unreadable",
      "publish.post.load",
      card({ held: hold, heldUnreadable: true }),
    ],
    ["a hold that is not unreadable", "publish.post.load", card({ heldUnreadable: false })],
    ["a hold of null", "publish.post.load", card({ held: null })],
    ["a held channel without its text", "publish.post.load", held({ texts: { c1: "a" } })],
    ["a text for another channel", "publish.post.load", held({ texts: { c1: "a", c3: "b" } })],
    ["a refusal of another channel", "publish.post.load", held({ refused: { c3: "busy" } })],
    ["another channel gone", "publish.post.load", held({ gone: ["c3"] })],
    ["an empty picture", "publish.channel.avatar", { dataUrl: "" }],
    ["one figure twice", "publish.metrics.get", { ...figures, metrics: [reach, reach] }],
    [
      "a figure of nothing",
      "publish.metrics.get",
      { ...figures, metrics: [{ ...reach, value: 0 }] },
    ],
    ["figures of no known time", "publish.metrics.get", { ...figures, fetchedAt: undefined }],
    ["figures that could not be had", "publish.metrics.get", { ...figures, state: "unavailable" }],
  ])("refuse %s", (_what, name, value) => {
    expect(publishResponses[name](value)).toBe(false);
  });

  // The expected path has no held segment: postShape lets held through as an unknown value, and
  // the hold is judged afterwards by its own guard, which stops at dueAt. The bad value itself
  // stays out of the path.
  test("say where a hold went wrong, without its text", () => {
    resetFailurePath();
    publishResponses["publish.post.load"](held({ dueAt: "soon" }));
    expect(failurePath()).toBe("post.dueAt");
  });
});
