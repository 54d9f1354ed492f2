/*
 * Draws the cards for what happens around the messages: rules, refused teams, changed files after
 * a run that was only to read, and merges. Each component picks its text key and tone from the
 * card's fields. Only the leak card acts on anything: it asks the model for a restore and then
 * follows the shared save point store through confirming and restoring.
 */
import { BlockedByNote } from "../../../accounts/blocked-by-note.tsx";
import { useFields, useStore } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { Button } from "../../../kit/button.tsx";
import { Card } from "../../../kit/card.tsx";
import { ConfirmBox } from "../../../kit/confirm-box.tsx";
import { Details } from "../../../kit/details.tsx";
import { Icon } from "../../../kit/icon.tsx";
import { CardTitle, Text } from "../../../kit/text.tsx";
import type { CardOf } from "../card-kinds.ts";
import type { ChatModel } from "../chat-model.ts";

/**
 * Refusal codes and the last part of their text keys. RuleNotice falls back to "badText" for a
 * code that isn't listed here.
 */
const RULE_ERROR_KEYS: Readonly<Partial<Record<string, string>>> = {
  RULE_BAD_TEXT: "badText",
  RULE_LIMIT: "limit",
  RULE_NOT_FOUND: "notFound",
  RULE_EXISTS: "exists",
};

/** A rule of the project was added or removed, or could not be. */
export function RuleNotice({ card }: { readonly card: CardOf<"ruleNotice"> }) {
  const t = useT();
  // The defaults serve both shapes of the card: a refusal has no text, and a change that went
  // through has no code.
  const { op, text: rule = "", code = "" } = card;
  // With an "op" the rule was changed, otherwise it was refused. An "add" gives
  // ui.chat.rule.saved, while the code RULE_LIMIT without an "op" gives ui.chat.rule.error.limit.
  const key = op
    ? `ui.chat.rule.${op === "add" ? "saved" : "removed"}`
    : `ui.chat.rule.error.${RULE_ERROR_KEYS[code] ?? "badText"}`;
  return (
    <Card compact>
      <p className="text" data-rule-notice={op ?? "refused"}>
        {t(key, { rule })}
      </p>
    </Card>
  );
}

/** Why a team did not start, by the key of the refusal. */
const TEAM_NOT_STARTED_KEYS: Readonly<Partial<Record<string, string>>> = {
  "ui.team.runActive": "runActive",
  "team.error.runWaiting": "runWaiting",
  "teamRun.refusal.TESTER_IS_BUILDER": "sameAi",
  "profiles.error.notFound": "noProfile",
  "team.error.noChecker": "noChecker",
};

/**
 * For example, "team.error.noChecker" becomes ui.chat.team.notStarted.noChecker, and a key that
 * isn't in the table ends in "other", so a new refusal still gets a text.
 */
const teamNotStartedKey = (key: string): string =>
  `ui.chat.team.notStarted.${TEAM_NOT_STARTED_KEYS[key] ?? "other"}`;

/** A run that was only to read has changed files; the way back is offered. */
function LeakNotice({ model, head }: { readonly model: ChatModel; readonly head?: string }) {
  const t = useT();
  // This state belongs to the whole chat, not to one card, so the card compares it with its own
  // head. With two leak cards for heads A and B and "confirming" at B, only B swaps its button for
  // the confirm box. A card without a head shows neither, as there is nothing to go back to.
  const { confirming, restoring, restoredBranch } = useStore(model.savePoints.store);
  return (
    <Card tone="notice" compact className="stack-close">
      <Text textKey="ui.chat.team.leak" />
      {head !== undefined && confirming !== head && (
        <div className="row">
          <Button
            size="sm"
            busy={restoring === head}
            onClick={() => void model.askLeakRestore(head)}
          >
            {t("ui.chat.team.leakRestore")}
          </Button>
        </div>
      )}
      {head !== undefined && confirming === head && (
        <ConfirmBox
          bodyKey="ui.savePoints.confirmBody"
          confirmKey="ui.savePoints.confirm"
          onConfirm={() => void model.savePoints.confirmRestore()}
          onCancel={model.savePoints.cancelRestore}
        />
      )}
      {restoredBranch !== undefined && <Text textKey="ui.savePoints.restored" caption />}
    </Card>
  );
}

/** How a task's way back into its project goes. */
export function MergeLine({
  card,
}: {
  readonly card: CardOf<"merge" | "mergeNeedsUser" | "mergeFailed">;
}) {
  const t = useT();
  switch (card.kind) {
    // The "adopted" line comes from the history replay rather than from a notice, and its text
    // lives under another key. The others build theirs from the notice: "waiting" gives
    // ui.tasks.merge.waiting.
    case "merge":
      return (
        <p className="chat-line" data-merge-line={card.notice}>
          {card.notice === "merged" && <Icon name="check" />}
          {t(card.notice === "adopted" ? "ui.loose.adopted" : `ui.tasks.merge.${card.notice}`)}
        </p>
      );
    case "mergeFailed":
      return (
        <Card tone="error" compact>
          <p role="alert">{t("ui.tasks.merge.failed")}</p>
        </Card>
      );
    // The list of files is left out when it is empty, so no one opens an empty fold.
    case "mergeNeedsUser":
      return (
        <Card tone="notice" compact className="stack-close">
          <CardTitle textKey="ui.tasks.merge.needsUser.title" />
          <Text textKey="ui.tasks.merge.needsUser.body" />
          {card.files.length > 0 && (
            <Details labelKey="ui.tasks.merge.files">{card.files.join(", ")}</Details>
          )}
        </Card>
      );
  }
}

interface NoticeProps {
  readonly card: CardOf<"notice">;
  readonly model: ChatModel;
}

/** Something happened beside the conversation. */
export function Notice({ card, model }: NoticeProps) {
  const t = useT();
  // Read before the switch although only a refused team needs it: hooks must run in the same order
  // on each render.
  const { profiles } = useFields(model.store, "profiles");
  switch (card.notice) {
    case "leak":
      return <LeakNotice model={model} head={card.head} />;
    // The key and the blocker come straight from the refusal, which noticeCard spreads into the
    // card.
    case "teamRefused":
      return (
        <Card tone="error" compact className="stack-close">
          <p role="alert" data-team-not-started>
            {t(teamNotStartedKey(card.key))}
          </p>
          <BlockedByNote profiles={profiles} by={card.blockedBy} />
        </Card>
      );
    case "busy":
    case "savePointFailed":
      return (
        <Card tone="error" compact>
          <p role="alert">
            {t(card.notice === "busy" ? "ui.chat.team.busy" : "ui.chat.savePointFailed")}
          </p>
        </Card>
      );
  }
}
