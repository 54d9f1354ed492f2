import { runModelName } from "../runs/model-labels.ts";
import { EFFORTS, isRunEvent } from "../runs/run-events.ts";
import type { CompactedEvent, RunEvent } from "../runs/run-events.ts";
import { filePath, id, time } from "./fields.ts";
import { arrayOf, literal, num, object, oneOf, str, tagged, where } from "./guard-kit.ts";
import type { Guard, Guarded } from "./guard-kit.ts";

const commit = str(7, 64);

/** Notices that say all they have to say by their type. */
export const PLAIN_NOTICES = [
  "readOnly",
  "busy",
  "savePointFailed",
  "changesNoBasis",
  "mergeWaiting",
  "merged",
  "mergeResolving",
  "mergeFailed",
] as const;
export type PlainNotice = (typeof PLAIN_NOTICES)[number];
export const isPlainNotice = object({ type: oneOf(PLAIN_NOTICES) });

const plainNotices = Object.fromEntries(
  PLAIN_NOTICES.map((type) => [type, isPlainNotice]),
) as Readonly<Record<PlainNotice, typeof isPlainNotice>>;

/** A file that a run changed: added, modified, deleted or of another type than before. */
const changeEntry = object({ path: filePath, status: oneOf(["A", "M", "D", "T"]) });
export type ChangeEntry = Guarded<typeof changeEntry>;

/** The longest rule line that a notice shows, in UTF-16 units; a rule itself may be longer. */
export const RULE_NOTICE_MAX = 300;

/** What the chat pane tells the user between the messages. */
export const isChatNotice = tagged("type", {
  ...plainNotices,
  teamStarted: object({ type: literal("teamStarted"), teamRunId: id }),
  rule: object({
    type: literal("rule"),
    op: oneOf(["add", "remove"]),
    text: str(1, RULE_NOTICE_MAX),
  }),
  ruleRefused: object({ type: literal("ruleRefused"), code: str(1, 64) }),
  teamRefused: object({ type: literal("teamRefused"), key: str(1, 300) }, { blockedBy: id }),
  mergeNeedsUser: object({ type: literal("mergeNeedsUser"), files: arrayOf(filePath, 20) }),
  changes: object(
    { type: literal("changes"), from: commit, to: commit, files: arrayOf(changeEntry, 50) },
    { more: num, shared: literal(true) },
  ),
  leak: object({ type: literal("leak") }, { head: str(1, 64) }),
});
export type ChatNotice = Guarded<typeof isChatNotice>;

/** What a run leaves behind: the hand-off to a team, the posts it kept, and its raw blocks. */
export const runExtras = {
  handoffBlock: str(1, 20_000),
  posts: arrayOf(str(), 5),
  postBlocks: arrayOf(str(1, 4_000), 5),
};

/** That a tool compacted its context is shown while it happens, and not kept. */
const isStoredRunEvent = where(isRunEvent, (event) => event.type !== "compacted") as Guard<
  Exclude<RunEvent, CompactedEvent>
>;

const written = { v: literal(1), at: time };

export const chatRecordGuards = {
  user: object(
    {
      ...written,
      type: literal("user"),
      text: str(0, 100_000),
      attachments: arrayOf(filePath, 20),
      profileId: id,
    },
    { model: runModelName, effort: oneOf(EFFORTS) },
  ),
  text: object({ ...written, type: literal("text"), runId: id, text: str(0, 2_000_000) }),
  run: object({ ...written, type: literal("run"), runId: id, event: isStoredRunEvent }, runExtras),
  notice: object({ ...written, type: literal("notice"), notice: isChatNotice }, { runId: id }),
};

/** One line of a chat's history. */
export const isChatRecord = tagged("type", chatRecordGuards);
export type ChatRecord = Guarded<typeof isChatRecord>;
