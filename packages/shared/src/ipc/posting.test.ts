/*
 * Puts sample messages through the guards of the posting channels, requests and answers apart,
 * with values to take and values to refuse. A row's channel picks the guard from the table.
 * Several rows spread a shared sample and change or add one field, so that this field decides the
 * result.
 */
import { expect, test } from "vitest";
import { postingRequestValidators, postingResponses } from "./posting.ts";

/**
 * The channel type comes from the request table but also indexes the answers, so the two tables
 * need the same channel names for this to compile.
 */
type Row = readonly [what: string, channel: keyof typeof postingRequestValidators, value: unknown];

const post = { text: "Khai trương!", channelIds: ["c1"], images: ["a.png"] };
/**
 * The empty title is valid, since a title's lower limit is 0.
 */
const row = {
  path: "social/2026-03-02-khai-truong/post.json",
  title: "",
  state: "held",
  services: [],
};
/**
 * Lacks `bytes` on purpose: one row adds it and is taken, another uses the sample as it is and is
 * refused.
 */
const video = { status: "added", file: "v.mp4", name: "Video.mp4" };

test.each<Row>([
  ["a ready post with images", "posting.post.create", post],
  ["a ready post with a video", "posting.post.create", { ...post, images: [], video: "v.mp4" }],
  ["the first video", "posting.video.add", {}],
])("requests take %s", (_what, channel, value) => {
  expect(postingRequestValidators[channel](value)).toBe(true);
});

// The no-break space counts as blank because `trim` removes it too. The eleven names are refused
// by their number before any name is judged, as `arrayOf` checks the length first.
test.each<Row>([
  ["a post without words", "posting.post.create", { ...post, text: " \n\u00a0" }],
  ["a post to nobody", "posting.post.create", { ...post, channelIds: [] }],
  ["a channel named twice", "posting.post.create", { ...post, channelIds: ["c1", "c1"] }],
  ["eleven images", "posting.post.create", { ...post, images: "abcdefghijk".split("") }],
  ["a hidden file", "posting.post.create", { ...post, images: [".hidden.png"] }],
  ["a file of another folder", "posting.post.create", { ...post, video: "../v.mp4" }],
  [
    "an image beyond 8 MiB",
    "posting.image.add",
    { fileName: "a.png", dataBase64: "A".repeat(11_200_001) },
  ],
])("requests refuse %s", (_what, channel, value) => {
  expect(postingRequestValidators[channel](value)).toBe(false);
});

test.each<Row>([
  [
    "a held post of another project",
    "posting.list",
    { posts: [{ ...row, holdProblem: "unreadable", projectId: "p1" }] },
  ],
  ["no tool for images", "posting.providers", { providers: ["codex"], installed: [] }],
  ["an added video", "posting.video.add", { ...video, bytes: 1 }],
  ["a closed file picker", "posting.video.add", { status: "cancelled" }],
])("answers take %s", (_what, channel, value) => {
  expect(postingResponses[channel](value)).toBe(true);
});

// The four tools fail by number alone, since "codex" is taken in the row above that lists it once.
// A closed picker with a `key` fails because its form lists only `status`.
test.each<Row>([
  ["another project as the posting one", "posting.open", { projectId: "p1" }],
  ["four tools", "posting.providers", { providers: Array(4).fill("codex"), installed: [] }],
  ["a video without its size", "posting.video.add", video],
  ["a reason for a closed picker", "posting.video.add", { status: "cancelled", key: "k" }],
  ["an unknown state", "posting.list", { posts: [{ ...row, state: "lost" }] }],
])("answers refuse %s", (_what, channel, value) => {
  expect(postingResponses[channel](value)).toBe(false);
});
