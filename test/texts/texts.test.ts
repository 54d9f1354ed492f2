/** What people read: every key the program asks for has a text in both languages, fit to be read. */
import { readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import type { WorkingStep } from "@app/renderer/foundation/working-step";
import { ROUTES } from "@app/renderer/navigation/routes";
import { SIDEBAR_FILTERS } from "@app/renderer/shell/sidebar/sidebar-layout";
import { LOGIN_STATES } from "@app/shared/ipc/accounts";
import { IPC_ERROR_CODES } from "@app/shared/ipc/errors";
import { TEMPLATE_GROUPS } from "@app/shared/ipc/projects";
import { SAFETY_PRESETS } from "@app/shared/ipc/settings";
import { SETUP_ITEMS, SETUP_STATES } from "@app/shared/ipc/setup";
import { TASK_CANNOT_ADD_REASONS, TASK_KEPT_REASONS } from "@app/shared/ipc/tasks";
import {
  TEAM_STOP_ACTIONS,
  TEAM_STOP_REASONS,
  TEAM_WEIGHTS_VIEW,
  TESTER_KINDS,
} from "@app/shared/ipc/team";
import { APPROVAL_REMEMBER_KINDS, CLASS_ORDER } from "@app/shared/runs/approval-classes";
import { errorCardKey, PROFILE_MODES } from "@app/shared/runs/error-cards";
import {
  EFFORTS,
  ERROR_CATEGORIES,
  PROVIDERS,
  TODO_STATES,
  TOOL_KINDS,
} from "@app/shared/runs/run-events";
import { RUN_MODES } from "@app/shared/runs/run-modes";
import { TEAM_PHASES, TEAM_STATE_NAMES } from "@app/shared/team/team-phase";
import { expect, test } from "vitest";
import { en, ends, faults, reports, root, vi, type Composed } from "./messages.ts";

/**
 * `WorkingStep` is a type and leaves no list at run time. As a record over it, this object must
 * name each step or the type check fails, and `Object.keys` then gives the list.
 */
const WORKING_STEPS: Readonly<Record<WorkingStep, true>> = {
  thinking: true,
  writing: true,
  reading: true,
  saving: true,
  command: true,
  web: true,
  approval: true,
};
/**
 * Template ids come from the shipped JSON. Keys use underscores where ids have dashes, so an id
 * like `coffee-shop` is asked for as `projects.template.coffee_shop.title` and `.description`.
 */
const templates: { templates: readonly { id: string }[] } = JSON.parse(
  readFileSync(path.join(root, "brand/templates.json"), "utf8"),
);
/**
 * These three lists are written by hand and tied to no table, so a name added in the program is
 * not asked for until it is added here too.
 */
const blockers = ["team_run", "chat_run", "merge_waiting", "copy_task", "preview", "held_post"];
const stepStates = ["running", "done", "failed", "stopped"];
const roles = ["pm", "builder", "tester"];

/**
 * The third member holds the values for the text. A `{name}` still standing after translation
 * counts as a fault, so an entry without values accepts only texts that need none, and a new
 * placeholder in a text needs its value here.
 */
const composed: readonly Composed[] = [
  ["nav.", ROUTES],
  ["errors.category.", [...ERROR_CATEGORIES, "auth_api_key"], { profile: "P" }],
  ["ui.error.", IPC_ERROR_CODES.filter((code) => code !== "cancelled")],
  ["ui.quitConfirm.", ["teams", "chats", "approvals", "queued"], { count: 2 }],
  ["ui.working.step.", Object.keys(WORKING_STEPS)],
  ["ui.sidebar.filter.", SIDEBAR_FILTERS],
  ["ui.sidebar.age.", ["now", "minutes", "hours", "days"], { count: 2 }],
  ["projects.group.", TEMPLATE_GROUPS],
  ["projects.blocked.", blockers, { count: "2" }],
  [
    "projects.template.",
    ends(
      templates.templates.map(({ id }) => id.replaceAll("-", "_")),
      "title",
      "description",
    ),
  ],
  ["ui.tasks.cannotAdd.", TASK_CANNOT_ADD_REASONS],
  ["ui.tasks.keptReason.", TASK_KEPT_REASONS],
  ["ui.tasks.merge.", ["merged", "waiting", "resolving"]],
  ["ui.savePoints.off.", ["outer_repo", "failed"]],
  ["ui.approval.headline.", [...CLASS_ORDER, "edit"], { tool: "T" }],
  ["ui.approval.note.", ["write_out", "secret", "send", "history"]],
  ["ui.approval.remember.", APPROVAL_REMEMBER_KINDS, { prefix: "p", folder: "f" }],
  ["ui.approvalRules.", APPROVAL_REMEMBER_KINDS, { prefix: "p", folder: "f" }],
  ["", PROVIDERS.flatMap((id) => RUN_MODES[id].flatMap((mode) => [mode.labelKey, mode.hintKey]))],
  ["ui.provider.", PROVIDERS],
  ["ui.chat.effort.", EFFORTS],
  ["ui.chat.tool.", TOOL_KINDS, { target: "t" }],
  ["ui.chat.step.state.", stepStates],
  ["ui.chat.progress.todoState.", TODO_STATES],
  ["ui.chat.finished.", ["error", "interrupted"]],
  ["ui.accounts.mode.", PROFILE_MODES],
  ["ui.accounts.login.", LOGIN_STATES],
  ["ui.accounts.terms.", PROVIDERS],
  ["ui.noplan.plan.", ends(PROVIDERS, "name", "tool", "how")],
  ["ui.health.item.", SETUP_ITEMS],
  ["ui.health.fix.", SETUP_ITEMS],
  ["ui.health.state.", [...SETUP_STATES, "optional", "running"]],
  ["ui.settings.preset.", ends(SAFETY_PRESETS, "name", "meaning", ...PROVIDERS)],
  ["ui.team.state.", TEAM_PHASES],
  ["ui.team.status.", TEAM_PHASES],
  ["ui.team.role.", roles],
  ["ui.team.job.", roles],
  ["teamRun.role.", roles],
  ["ui.team.stop.reason.", TEAM_STOP_REASONS],
  ["ui.team.stop.action.", ends(TEAM_STOP_ACTIONS, "label", "explain"), { model: "M" }],
  ["ui.team.weight.line.", TEAM_WEIGHTS_VIEW],
  ["ui.team.weight.switch.", TEAM_WEIGHTS_VIEW],
];

/**
 * Asked of the reports' own table, whose keys lack the `ui.team.` beginning. The stop actions get
 * no `model` here, unlike those in `composed`, so a report text with `{model}` in it would be a
 * fault.
 */
const inReports: readonly Composed[] = [
  ["provider.", [...PROVIDERS, ...TESTER_KINDS]],
  ["state.", TEAM_STATE_NAMES, { round: 1 }],
  ["stop.reason.", TEAM_STOP_REASONS],
  ["stop.action.", ends(TEAM_STOP_ACTIONS, "label", "explain")],
  ["report.item.override.", ["missing", "check_failed", "no_evidence"]],
];

test("every key that is composed at run time has a text that its values fill", () => {
  expect(faults(vi, composed)).toEqual([]);
  expect(faults(en, composed)).toEqual([]);
  expect(faults(reports, inReports)).toEqual([]);
});

test("the card of a failed run is there for every category and detail", () => {
  // The first entry stands for a failure without a detail. Fourteen details, each with and without
  // a model, make 28 keys for every category.
  const details = [
    undefined,
    "cli_default",
    "not_git",
    "cli_missing",
    "cli_too_old",
    "resume_refused",
    "stalled",
    "codex_sandbox",
    "agy_changed",
    "profile_duplicate",
    "agy_permission_denied",
    "agy_step_failed",
    "plan_unavailable",
    "run_mode_unavailable",
  ];
  // The conditional spreads leave `detail` and `cliModel` out altogether when there is none,
  // instead of passing them as undefined. Different combinations may lead to the same key.
  const keys = ERROR_CATEGORIES.flatMap((category) =>
    details.flatMap((detail) =>
      [undefined, "some-model"].map(
        (cliModel) =>
          errorCardKey({ category, ...(detail && { detail }), ...(cliModel && { cliModel }) }).key,
      ),
    ),
  );
  // Looking in the Vietnamese table is enough, since another test holds the English keys equal to
  // these.
  expect(keys.filter((key) => !Object.hasOwn(vi, key))).toEqual([]);
});

/** A key written out in the sources, as other names with dots (channels, events) never are. */
const WRITTEN_KEY =
  /["'`]((?:(?:ui|errors|common|setup\.(?:fix|install|loginWait)|teamRun)\.|\w+\.error\.)[\w.-]*\w)["'`]/g;

// Reads the sources as plain text and finds only keys quoted whole. A beginning such as
// `"ui.error."` does not match, because the last character must be a letter, digit or underscore;
// keys put together at run time are covered by `composed` instead. Test files and paths with
// `testing` or `node_modules` in them are left out.
test("every key written in the sources has a text", () => {
  const without = ["packages", "src", "renderer"].flatMap((folder) =>
    readdirSync(path.join(root, folder), { recursive: true, encoding: "utf8" })
      .filter((file) => /(?<!\.test)\.tsx?$/.test(file) && !/node_modules|testing/.test(file))
      .flatMap((file) => [
        ...readFileSync(path.join(root, folder, file), "utf8").matchAll(WRITTEN_KEY),
      ])
      .map(([, key]) => key!)
      .filter((key) => !Object.hasOwn(vi, key)),
  );
  // The set names a missing key once, however many files use it.
  expect([...new Set(without)]).toEqual([]);
});

/**
 * Reduces a text to its placeholders, once each and sorted, so languages may order or repeat them
 * differently: `{total}: {count} of {total}` gives `{count} {total}`. A text without any, or a
 * missing one, gives an empty string.
 */
const holes = (text = "") => [...new Set(text.match(/\{\w+\}/g))].sort().join(" ");

test("both languages have the same keys with the same values in them", () => {
  // The arrays are compared in order, so a new key must go in the same place in both files.
  expect(Object.keys(en)).toEqual(Object.keys(vi));
  expect(Object.keys(vi).filter((key) => holes(vi[key]) !== holes(en[key]))).toEqual([]);
});

/**
 * A match means that the rule is broken. The edges are tested with `\p{L}` because `\b` does not
 * count accented Vietnamese letters as part of a word. In the first rule the edge also limits the
 * check to syllables that end in the vowel pair: `hóa` is caught, `hoá` is not.
 */
const RULES: readonly (readonly [string, RegExp])[] = [
  ["the mark stands on the last vowel: xoá, huỷ, tuỳ", /[óòỏõọ][ae](?!\p{L})|[úùủũụ]y(?!\p{L})/iu],
  ["nobody is shouted at", /!/],
  ["no stiff words", /vui lòng|thành công|tiến hành|thất bại|không thể/iu],
  ["no words of the trade", /(?<!\p{L})(?:terminal|commit|worktree|agent|server)s?(?!\p{L})/iu],
  ["a token only where another site's button says so", /(?<!API )(?<!\p{L})tokens?(?!\p{L})/iu],
];

test("Vietnamese texts keep the rules that a machine can check", () => {
  // A text that breaks two rules yields two entries, each with the key and the rule in words.
  const broken = Object.entries({ ...vi, ...reports }).flatMap(([key, text]) =>
    RULES.filter(([, sign]) => sign.test(text)).map(([rule]) => `${key}: ${rule}`),
  );
  expect(broken).toEqual([]);
});

test("no text is empty, padded, or typed with loose accents that a search would miss", () => {
  const odd = [vi, en].flatMap((messages) =>
    Object.keys(messages).filter((key) => {
      // NFC writes an accented letter as one code point where one exists. A text typed as letter
      // plus separate accent looks the same but differs here, and a plain string comparison would
      // not find it.
      const text = messages[key]!;
      return text.trim() === "" || text !== text.trim() || text !== text.normalize("NFC");
    }),
  );
  expect(odd).toEqual([]);
});
