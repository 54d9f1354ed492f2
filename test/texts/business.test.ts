/** The texts of the compass, of posts and of websites, asked for from the tables they are made of. */
import { COUNTDOWN_KINDS, COUNTDOWN_UNITS } from "@app/shared/company/countdown";
import { POSITION_BRANCHES, POSITION_Q1, POSITION_REASONS } from "@app/shared/company/position";
import { STAGE_FRAMES } from "@app/shared/company/stage-frames";
import { STAGE_PACKS, type StagePack } from "@app/shared/company/stage-packs";
import { stageKeys } from "@app/shared/company/stages";
import {
  COMPASS_KINDS,
  EVIDENCE_LEVELS,
  HISTORY_WHO,
  LOOP_REASONS,
  LOOP_START_TRIGGERS,
  STAGE_STATUSES,
} from "@app/shared/ipc/company";
import { CONNECTION_STATUSES, LEDGER_STATES } from "@app/shared/ipc/publish";
import { SITE_DOMAIN_STATES } from "@app/shared/ipc/site";
import { PUBLISH_ERROR_CODES } from "@app/shared/publish/error-codes";
import { HELD_VIEW_PROBLEMS } from "@app/shared/publish/held-post";
import { IMAGE_PROVIDERS } from "@app/shared/publish/post-content";
import { POST_METRIC_NAMES } from "@app/shared/publish/post-metrics";
import { NETWORK_LOGO_SERVICES } from "@app/main/brand/logos";
import { expect, test } from "vitest";
import { en, ends, faults, vi, type Composed } from "./messages.ts";

/** A text may differ by kind of business: then each kind has its own. */
const forKind = (key: string) =>
  Object.hasOwn(vi, key) ? [key] : COMPASS_KINDS.map((kind) => `${key}.${kind}`);

/**
 * The packs hold how many options there are, not their names, and keys are made from the position:
 * `options(3)` gives 0, 1 and 2.
 */
const options = (count: number) => Array.from({ length: count }, (_, index) => index);

/**
 * Gathers the complete keys of one stage: its own three, then those of its tasks and questions. As
 * they are complete, their entry in `composed` has an empty prefix.
 */
function stageTexts({ n, questions, tasks }: StagePack): readonly string[] {
  return [
    stageKeys.title(n),
    stageKeys.takes(n),
    stageKeys.exit(n),
    ...tasks.flatMap(({ id }) => forKind(stageKeys.task(n, id))),
    ...questions.flatMap((question) => {
      // `forKind` builds a new array on each call, so the pushes below change nothing that others
      // hold. A choice with four options adds four keys to those of its label.
      const label = forKind(stageKeys.label(n, question.id));
      if (question.kind === "choice")
        label.push(...options(question.options).map((at) => stageKeys.option(n, question.id, at)));
      if (question.kind !== "list") return label;
      // A column that is not a choice counts as having 0 options, which leaves just its heading
      // key.
      const columns = question.columns.flatMap((column) => [
        stageKeys.column(n, question.id, column.id),
        ...options(column.kind === "choice" ? column.options : 0).map((at) =>
          stageKeys.columnOption(n, question.id, column.id, at),
        ),
      ]);
      return [...label, ...columns];
    }),
  ];
}

/**
 * The wider type lets `q3` be read from branches that may lack it; further down `q3 ?? []` inside
 * `flatMap` drops those, and the sets ask once for a name that several branches share.
 */
const branches: readonly { readonly q2: string; readonly q3?: string }[] =
  Object.values(POSITION_BRANCHES);

/**
 * `faults` joins each prefix to each of its ids. The ids come mostly from the program's own
 * tables, so a new member there is asked for here without a change to this list.
 */
const composed: readonly Composed[] = [
  ["", STAGE_PACKS.flatMap(stageTexts)],
  [
    "ui.frame.deliverable.",
    STAGE_FRAMES.flatMap(({ n, deliverables }) =>
      ends(
        deliverables.map(({ id }) => `${n}.${id}`),
        "title",
        "what",
      ),
    ),
  ],
  ["ui.frame.evidence.level.", EVIDENCE_LEVELS.flatMap((level) => [`${level}`, `${level}.hint`])],
  ["ui.kind.", COMPASS_KINDS.flatMap((kind) => [kind, `${kind}.hint`])],
  ["ui.compass.q1.option.", POSITION_Q1],
  ["ui.compass.q2.", ends([...new Set(branches.map(({ q2 }) => q2))], "label")],
  ["ui.compass.q3.", ends([...new Set(branches.flatMap(({ q3 }) => q3 ?? []))], "label")],
  ["ui.compass.reason.", POSITION_REASONS],
  ["ui.compass.kind.", ends(COUNTDOWN_KINDS, "title")],
  ["ui.compass.field.unit.", COUNTDOWN_UNITS],
  ["ui.laban.status.", STAGE_STATUSES.filter((status) => status !== "documented")],
  ["ui.profile.who.", HISTORY_WHO],
  ["ui.versions.reason.", LOOP_REASONS],
  ["ui.loop.", ends(LOOP_START_TRIGGERS, "title", "body")],
  ["ui.home.stats.metric.", POST_METRIC_NAMES],
  ["ui.publish.service.", NETWORK_LOGO_SERVICES],
  ["ui.publish.card.state.", LEDGER_STATES],
  ["ui.publish.held.", HELD_VIEW_PROBLEMS],
  ["ui.posting.list.state.lateWhy.", [...HELD_VIEW_PROBLEMS, "unreadable"]],
  ["ui.publish.buffer.status.", CONNECTION_STATUSES],
  ["ui.posting.image.provider.", IMAGE_PROVIDERS],
  ["ui.posting.preview.more.", NETWORK_LOGO_SERVICES],
  ["ui.site.domain.state.", SITE_DOMAIN_STATES],
  ["publish.error.", PUBLISH_ERROR_CODES],
];

// Comparing with an empty list, rather than counting, makes a failure name the keys at fault.
test("every text of the compass, of posts and of websites is there in both languages", () => {
  expect(faults(vi, composed)).toEqual([]);
  expect(faults(en, composed)).toEqual([]);
});

test("a stage's text that differs by kind of business is there for each kind", () => {
  const variants = Object.keys(vi).filter((key) =>
    /^app\.stage\..*\.(?:service|digital|goods)$/.test(key),
  );
  // Cuts off the kind, so `app.stage.1.x.goods` and `app.stage.1.x.digital` both become
  // `app.stage.1.x`.
  const plain = new Set(variants.map((key) => key.slice(0, key.lastIndexOf("."))));
  // Without this the count below would also hold as 0 = 0, should the pattern stop matching any
  // key.
  expect(plain.size).toBeGreaterThan(0);
  // Each shared beginning must have as many variants as there are kinds. With three kinds, two
  // beginnings call for six keys; if only five were found, the lengths differ.
  expect([...plain].flatMap((key) => ends([key], ...COMPASS_KINDS))).toHaveLength(variants.length);
});
