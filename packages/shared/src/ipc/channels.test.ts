/*
 * Tests the merged channel tables: which names are channels, which types follow from them, and
 * which requests and answers their guards take or refuse. Small builders start from a valid value
 * and change one part of it, so that a row shows just what matters. Requests are judged by a plain
 * true or false, while answers go through checkResponse, which also names the place of the
 * refusal. The type assertions have their effect in the type check, not when the tests run.
 */
import { describe, expect, expectTypeOf, test } from "vitest";
import {
  IPC_CHANNELS,
  checkResponse,
  isIpcChannel,
  requestValidators,
  responseValidators,
} from "./channels.ts";
import type { Handlers, IpcChannel, IpcData, IpcRequest } from "./channels.ts";

// The tables are merged by spreading, where a channel name used by two areas would silently leave
// one entry. The fixed count catches that, and must be changed with each channel added or removed.
test("168 channels, each with a request and an answer", () => {
  expect(IPC_CHANNELS).toHaveLength(168);
  // The two tables are spread in different orders of areas, so the names are sorted before they
  // are compared. toSorted copies, which leaves the order of IPC_CHANNELS intact for the next
  // checks.
  expect(Object.keys(responseValidators).toSorted()).toEqual([...IPC_CHANNELS].toSorted());
  // Object keys keep their order of insertion, so the first and last channel follow from the order
  // of the spreads in requestValidators.
  expect(IPC_CHANNELS[0]).toBe("posting.open");
  expect(IPC_CHANNELS.at(-1)).toBe("feedback.openGroup");
});

// "constructor" is inherited by every plain object: a lookup with "in" would take it for a
// channel, Object.hasOwn does not. The other names differ in case or by a trailing dot, or are
// empty or no string.
test.each(["constructor", "Chat.send", "chat.send.", "", 7, null])("%j is no channel", (name) => {
  expect(isIpcChannel(name)).toBe(false);
});

// expectTypeOf checks nothing at run time, so this test passes under Vitest alone even when a type
// is wrong.
test("types follow from the channel (the type check judges this one)", () => {
  expectTypeOf<IpcRequest<"chat.stop">>().toEqualTypeOf<{ readonly runId: string }>();
  expectTypeOf<{ readonly projectId: string }>().not.toExtend<IpcRequest<"projects.list">>();
  expectTypeOf<IpcData<"chat.send">>().toEqualTypeOf<{
    readonly runId: string;
    readonly styleKnown?: boolean;
  }>();
  // An area stands for all its channels, a full name for itself only: "home" gives "home.get", and
  // "chat.stop" brings in no other chat channel.
  expectTypeOf<keyof Handlers<"home" | "chat.stop">>().toEqualTypeOf<"home.get" | "chat.stop">();
  // The answer's opened is a boolean, so a handler that answers with a string must not fit.
  expectTypeOf<() => { opened: string }>().not.toExtend<Handlers["app.openExternal"]>();
});

/**
 * The channel is typed, so a misspelt one fails the type check; the value is unknown, so that
 * wrong values can be written without a cast.
 */
type Row = readonly [what: string, channel: IpcChannel, value: unknown];

const projectId = "p1";
const taskId = "t_1";
const inTask = { projectId, taskId };
const profileId = "claude:default";
const at = "2026-03-02T08:00:00.000Z";

/**
 * The required fields of chat.send and nothing more; rows add optional fields to it.
 */
const send = { projectId, profileId, text: "Xin chào", attachments: [] };
/**
 * Not a valid request by itself: a row has to add either runMode or leavePlan.
 */
const setMode = { projectId, taskId, profileId };
const answer = { requestId: "r", allow: true };
const loginCode = { item: "login_codex", attempt: "a-1", action: "code" };
const template = { templateId: "shop", title: "Tiệm bánh" };
/**
 * "x" is one UTF-16 unit, so filled("title", 81) gives { title } with a length of exactly 81.
 */
const filled = (key: string, units: number) => ({ [key]: "x".repeat(units) });
/**
 * answers(4) gives the keys q0 to q3, the most that chat.answerApproval takes; answers(5) adds q4
 * and is refused.
 */
const answers = (count: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, n) => [`q${n}`, "yes"]));

// The run mode rows follow one rule of chat.send: a generation is present exactly when both a mode
// and a task are. A mode without a task needs none (false equals false), while a mode with a task
// but no generation is refused (false against true). Generation 0 counts as present, because the
// rule compares with undefined. For chat.setRunMode exactly one of runMode and leavePlan must be
// there, so both together fail as neither does.
describe("requests", () => {
  test.each<Row>([
    ["a quit question answered", "app.quitAnswer", { answer: "stay" }],
    ["one fresh check", "setup.checkItem", { item: "git", fresh: true }],
    ["the longest login code", "setup.loginStep", { ...loginCode, ...filled("code", 4_096) }],
    ["an account without a key", "accounts.add", { provider: "codex", mode: "login", label: "A" }],
    ["a model cleared", "accounts.setModel", { profileId, model: null }],
    ["a model of no name", "accounts.setModel", { profileId, model: "" }],
    ["diagnostics of no project", "feedback.copyDiagnostics", {}],
    ["an empty title for the service to judge", "projects.rename", { projectId, title: "" }],
    ["a template's answers", "projects.createFromTemplate", { ...template, price: 1, offer: "x" }],
    ["a plain message", "chat.send", send],
    ["a post in a style", "chat.send", { ...send, postMode: true, postStyle: "vui" }],
    ["a run mode without a task", "chat.send", { ...send, runMode: "plan" }],
    ["a held run mode", "chat.send", { ...send, taskId, runMode: "plan", runModeGen: 0 }],
    ["a model with a blank before it", "chat.send", { ...send, model: " opus[1m]" }],
    ["a new run mode", "chat.setRunMode", { ...setMode, runMode: "auto", expectGen: 0 }],
    ["an end of planning", "chat.setRunMode", { ...setMode, leavePlan: true }],
    ["an approval with four answers", "chat.answerApproval", { ...answer, answers: answers(4) }],
    ["the project folder itself", "files.list", { projectId, path: "" }],
    ["a path that the file browser refuses", "files.read", { projectId, path: "../x" }],
    ["the narrowest rail", "preview.pane.show", { projectId, width: 0, sidebarPx: 56 }],
  ])("take %s", (_what, channel, value) => {
    expect(requestValidators[channel](value)).toBe(true);
  });

  test.each<Row>([
    ["a key where none is asked for", "projects.list", { projectId }],
    ["no record", "home.get", null],
    ["an installation without consent", "setup.install", { item: "git" }],
    ["an installation refused", "setup.install", { item: "git", consent: false }],
    ["an installation of Windows", "setup.install", { item: "windows", consent: true }],
    ["a login code with a line feed", "setup.loginStep", { ...loginCode, code: "a\n" }],
    ["a login code with a delete sign", "setup.loginStep", { ...loginCode, code: "a\u007f" }],
    ["an empty API key", "accounts.setApiKey", { profileId, key: "" }],
    ["a flag that says no", "accounts.setInUse", { profileId, lead: false }],
    ["unreadable file 0", "app.openUnreadableFolder", { id: 0 }],
    ["an answer no template asks for", "projects.createFromTemplate", { ...template, colour: "x" }],
    ["a price in words", "projects.createFromTemplate", { ...template, price: "1" }],
    ["a style without a post", "chat.send", { ...send, postStyle: "vui" }],
    ["a style where the post is off", "chat.send", { ...send, postMode: false, postStyle: "vui" }],
    ["a held run mode of no generation", "chat.send", { ...send, taskId, runMode: "plan" }],
    ["a generation without a run mode", "chat.send", { ...send, taskId, runModeGen: 1 }],
    ["a generation without a task", "chat.send", { ...send, runMode: "plan", runModeGen: 1 }],
    ["21 attachments", "chat.send", { ...send, attachments: Array(21).fill("a.png") }],
    ["a model that reads as an option", "chat.send", { ...send, model: "--help" }],
    ["a run mode that nobody has", "chat.send", { ...send, runMode: "root" }],
    [
      "two changes of a run mode",
      "chat.setRunMode",
      { ...setMode, runMode: "plan", leavePlan: true },
    ],
    ["no change of a run mode", "chat.setRunMode", setMode],
    ["five answers", "chat.answerApproval", { ...answer, answers: answers(5) }],
    ["a title too long", "tasks.rename", { ...inTask, ...filled("title", 81) }],
    ["a task id that is a path", "tasks.history", { projectId, taskId: "../t" }],
    ["a task id too long", "tasks.archiveRead", { projectId, ...filled("archiveId", 65) }],
    ["a restore nobody confirmed", "team.restore", { projectId, savePointId: "abc" }],
    [
      "a team without a tester",
      "team.start",
      { projectId, brief: "x", roles: { pm: "a", builder: "b" } },
    ],
    ["a drive", "files.list", { projectId, path: "c:/x" }],
    ["another computer", "files.read", { projectId, path: "\\\\server\\x" }],
    ["a rail too wide", "preview.pane.show", { projectId, width: 10, sidebarPx: 281 }],
    ["half a pixel", "preview.pane.show", { projectId, width: 10.5 }],
  ])("refuse %s", (_what, channel, value) => {
    // Just the refusal is seen, not its cause. A new row should therefore differ from a good
    // request in one thing only, or it may pass for another reason.
    expect(requestValidators[channel](value)).toBe(false);
  });
});

/**
 * Only the required fields. The names may be empty, but the id may not, as a row below shows.
 */
const brand = {
  id: "b",
  productName: "",
  companyName: "",
  colors: { accent: "#123456" },
  urls: {},
  support: {},
  defaultLocale: "vi",
  locales: ["vi"],
  logoDataUrl: null,
};
const profile = {
  id: profileId,
  provider: "claude",
  label: "Claude",
  mode: "login",
  createdAt: at,
  loginState: "logged_in",
  hasApiKey: false,
  inUse: true,
};
/**
 * The change is spread last, so it can replace a field or add one: profiles({ key: "sk" }) adds a
 * field that the view does not know, and is refused at "profiles.key".
 */
const profiles = (change: object) => ({ profiles: [{ ...profile, ...change }] });
const wake = (provider: string) => ({
  enabled: { claude: true, codex: false },
  slots: [{ profileId, provider, time: "08:00", state: "ok" }],
});
const task = {
  id: taskId,
  title: "",
  titleSet: false,
  createdAt: at,
  updatedAt: at,
  running: false,
  merge: "idle",
};
const oneTask = (change: object) => ({ task: { ...task, ...change } });
/**
 * The version and time that each record of a history carries, whatever its type.
 */
const line = { v: 1, at };
const history = (record: object) => ({ records: [{ ...line, ...record }] });
/**
 * Wraps an event twice, as a run record and then as a history, so a refused event is reported at
 * "records.event".
 */
const run = (event: object) => history({ type: "run", runId: "r", event });
const notice = (fields: object) => history({ type: "notice", notice: fields });
const user = { type: "user", text: "", attachments: [], profileId };
/**
 * Both commits have 7 characters, the fewest allowed. The list holds at most 50 files, so
 * changed(50) passes and changed(51) is refused; the number of files beyond that goes into more.
 */
const changed = (count: number) => ({
  type: "changes",
  from: "0123456",
  to: "abcdef0",
  files: Array(count).fill({ path: "a.md", status: "M" }),
});
const teamRun = {
  runId: "r",
  projectId,
  state: "stopped",
  round: 1,
  roles: { pm: "a", builder: "b", tester: "c" },
  screenshots: [],
  phase: "waiting_decision",
};
const team = (change: object) => ({ run: { ...teamRun, ...change } });
/**
 * A card that passes as it stands: its advice is among the offers, and its cause is given once.
 * Rows break one of these rules at a time.
 */
const card = {
  reason: "no_progress",
  model: { provider: "claude" },
  recommend: "retry_later",
  offered: ["retry_later", "accept_as_is"],
  notVerified: [],
  causeKey: "stop.cause.noProgress",
};
/**
 * Takes the key out altogether, so the card is tested with causeKey absent.
 */
const { causeKey: _cause, ...silentCard } = card;
/**
 * The change goes into the card, not the run: stop({ cause: "x" }) has both cause and causeKey,
 * and is refused.
 */
const stop = (change: object) => team({ stop: { ...card, ...change } });

describe("answers", () => {
  test.each<Row>([
    ["no news of an update", "app.updateState", {}],
    ["a brand without a logo", "app.brand", brand],
    ["an account out of quota until nobody knows when", "accounts.list", profiles({ quota: {} })],
    ["an account without a known address", "accounts.list", profiles({ email: "" })],
    [
      "a usage window that says nothing",
      "accounts.recheck",
      profiles({ usage: { at, weekly: {} } }),
    ],
    ["a planned wake", "accounts.wake.get", wake("codex")],
    ["the first start", "home.get", {}],
    ["a start without milliseconds", "home.get", { previousStartAt: "2026-03-02T08:00:00Z" }],
    ["nothing left of a closed task", "tasks.close", {}],
    ["an adoption time in emoji", "tasks.create", oneTask({ adoptedAt: "🍜".repeat(64) })],
    ["a user's message", "tasks.history", history({ ...user, model: "opus", effort: "high" })],
    ["a step of a run", "tasks.history", run({ type: "tool_result", ok: true })],
    ["a plain notice", "tasks.history", notice({ type: "merged" })],
    ["changes with more to come", "tasks.history", notice({ ...changed(50), more: 3 })],
    ["a file for the viewer", "files.read", { kind: "viewer", ext: "pdf", size: 1 }],
    ["no team run", "team.current", {}],
    ["a plan of any form", "team.status", team({ checklist: [null], verdict: 5 })],
    ["a stop card", "team.status", stop({})],
    ["a stop card without a word on the cause", "team.status", team({ stop: silentCard })],
    ["a stop card that offers nothing", "team.status", stop({ recommend: null, offered: [] })],
  ])("take %s", (_what, channel, value) => {
    expect(checkResponse(channel, value)).toEqual({ ok: true });
  });

  // The path joins field names with dots and leaves out list positions: a bad name in files[0] is
  // "files.name". A value that is no record at all gives "(root)". A rule about several fields
  // together is reported at the object that holds them, hence "run.stop" for advice that is not
  // offered. A record of unknown type is reported at its list, "records".
  test.each<readonly [...Row, path: string]>([
    ["more than nothing", "app.openLogFolder", { opened: true }, "opened"],
    ["no record", "app.info", null, "(root)"],
    ["a brand of no name", "app.brand", { ...brand, id: "" }, "id"],
    [
      "a path to the page",
      "app.unreadable",
      { files: [{ id: 1, name: "a/b", folder: "c", reason: "shape" }] },
      "files.name",
    ],
    [
      "an optional item that is not",
      "setup.checkItem",
      { check: { item: "python", state: "ok", blocking: false, optional: false } },
      "check.optional",
    ],
    [
      "a wake of an account that has none",
      "accounts.wake.get",
      wake("antigravity"),
      "slots.provider",
    ],
    ["101 accounts", "accounts.list", { profiles: Array(101).fill(profile) }, "profiles"],
    ["a secret beside an account", "accounts.list", profiles({ key: "sk" }), "profiles.key"],
    [
      "a start in local time",
      "home.get",
      { previousStartAt: "2026-03-02T08:00:00+07:00" },
      "previousStartAt",
    ],
    [
      "a start in month 13",
      "home.get",
      { previousStartAt: "2026-13-02T08:00:00Z" },
      "previousStartAt",
    ],
    ["copy 0", "tasks.create", oneTask({ n: 0 }), "task.n"],
    ["a step that is not kept", "tasks.history", run({ type: "compacted" }), "records.event"],
    ["a type that records inherit", "tasks.history", history({ type: "constructor" }), "records"],
    [
      "21 attachments",
      "tasks.history",
      history({ ...user, attachments: Array(21).fill("a") }),
      "records.attachments",
    ],
    [
      "a plain notice with more to say",
      "tasks.history",
      notice({ type: "merged", files: [] }),
      "records.notice.files",
    ],
    ["51 changed files", "tasks.history", notice(changed(51)), "records.notice.files"],
    ["half a text file", "files.read", { kind: "markdown", text: "" }, "truncated"],
    ["a team run nobody has", "team.current", { run: null }, "run"],
    ["a cause twice", "team.status", stop({ cause: "x" }), "run.stop"],
    ["advice that is not offered", "team.status", stop({ recommend: "split_smaller" }), "run.stop"],
    ["an offer without advice", "team.status", stop({ recommend: null }), "run.stop"],
  ])("refuse %s", (_what, channel, value, path) => {
    // The whole result is compared, so a row also fails when the value is refused at another place
    // than expected.
    expect(checkResponse(channel, value)).toEqual({ ok: false, path });
  });
});
