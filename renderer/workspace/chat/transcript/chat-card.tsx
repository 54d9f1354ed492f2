import { errorCardKey } from "@app/shared/runs/error-cards";
import { memo } from "react";
import { BlockedByNote } from "../../../accounts/blocked-by-note.tsx";
import { firstBlocker, profileLabel } from "../../../accounts/profile-facts.ts";
import { useDerived, useFields, useStore } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { Card } from "../../../kit/card.tsx";
import { formatDateTime } from "../../../kit/date-time.ts";
import { Details } from "../../../kit/details.tsx";
import { formatNumber, formatUsd } from "../../../kit/number-text.ts";
import { Text } from "../../../kit/text.tsx";
import { PythonInstallCard } from "../../../setup/python-install-card.tsx";
import type { ChatModel } from "../chat-model.ts";
import type { CardOf, TranscriptCard } from "../chat-state.ts";
import { RunErrorCard } from "../run/run-error-card.tsx";
import { RunProgress } from "../run/run-progress.tsx";
import { AssistantText } from "./assistant-text.tsx";
import { ChangesList } from "./changes-list.tsx";
import type { FileLinks } from "./file-link.ts";
import { LeakNotice, MergeLine, RuleNotice, teamNotStartedKey } from "./notice-cards.tsx";

export interface ChatCardProps<C extends TranscriptCard = TranscriptCard> {
  readonly card: C;
  readonly model: ChatModel;
  readonly locale: string;
  readonly fileLinks?: FileLinks;
}

/** One entry of the transcript. It is drawn once, and again only when what it reads has changed. */
export const ChatCard = memo(function ChatCard(props: ChatCardProps) {
  const { card, model, locale, fileLinks } = props;
  const t = useT();
  switch (card.kind) {
    case "user":
      return (
        <div className="bubble">
          <div>
            <p>{card.text}</p>
            {card.attachments > 0 && (
              <Text textKey="ui.chat.withImages" vars={{ count: card.attachments }} caption muted />
            )}
          </div>
        </div>
      );
    case "text":
      return <AssistantText card={card} model={model} fileLinks={fileLinks} />;
    case "progress":
      return <Progress runId={card.runId} model={model} />;
    case "error":
      return <RunError card={card} model={model} />;
    case "rateLimited":
      return <RateLimited card={card} model={model} locale={locale} />;
    case "usage":
      return <Usage card={card} locale={locale} />;
    case "finished":
      return <p className="chat-line">{t(`ui.chat.finished.${card.status}`)}</p>;
    case "compacted":
      return (
        <p className="chat-line" data-compacted>
          {t("ui.chat.compacted")}
        </p>
      );
    case "pythonInstall":
      return <PythonInstallCard installer={model.installer} />;
    case "notice":
      return <Notice card={card} model={model} />;
    case "ruleNotice":
      return <RuleNotice card={card} />;
    case "changes":
      return <ChangesList card={card} model={model} show={fileLinks?.show} />;
    case "merge":
    case "mergeNeedsUser":
    case "mergeFailed":
      return <MergeLine card={card} />;
    case "team":
      return <TeamState teamRunId={card.teamRunId} model={model} />;
    case "teamQuestion":
      return (
        <div className="bubble bubble-start" data-team-question={card.teamRunId}>
          <div>
            <Text textKey="ui.team.question.title" caption muted />
            <p>{card.text}</p>
          </div>
        </div>
      );
    case "approvalNote": {
      const { headline, allowed } = card;
      const words = "text" in headline ? headline.text : t(headline.key, headline.vars);
      const answer = allowed ? "allowed" : "denied";
      return (
        <p className="chat-line" data-approval-note={answer}>
          {t(`ui.chat.approval.${answer}`, { headline: words })}
        </p>
      );
    }
  }
});

function Progress({ runId, model }: { readonly runId: string; readonly model: ChatModel }) {
  const run = useDerived(model.store, ({ runs }) => runs.get(runId));
  return run ? <RunProgress run={run} /> : null;
}

function RunError({ card, model }: Pick<ChatCardProps<CardOf<"error">>, "card" | "model">) {
  const t = useT();
  const { profiles, profileId } = useFields(model.store, "profiles", "profileId");
  const { key, params } = errorCardKey(card, card.mode);
  const profile = card.profile && profileLabel({ label: card.profile }, t);
  const blocker =
    card.detail === "profile_duplicate" && profileId !== undefined
      ? firstBlocker(profiles, [profileId])
      : undefined;
  return (
    <Card tone="error" compact className="stack-close">
      <p role="alert">{t(key, { ...params, ...(profile && { profile }) })}</p>
      <BlockedByNote profiles={profiles} by={blocker} />
      <RunErrorCard card={card} model={model} />
    </Card>
  );
}

function RateLimited({ card, model, locale }: ChatCardProps<CardOf<"rateLimited">>) {
  // The error that ends such a run says the same, with more ways on.
  const isToldAgain = useDerived(model.store, ({ cards }) =>
    cards.some(
      (other) => other.kind === "error" && other.category === "quota" && other.runId === card.runId,
    ),
  );
  if (isToldAgain) return null;
  return (
    <Card tone="notice" compact className="stack-close">
      {card.resetAt ? (
        <Text
          textKey="ui.chat.rateLimitedUntil"
          vars={{ time: formatDateTime(card.resetAt, locale) }}
        />
      ) : (
        <Text textKey="ui.chat.rateLimited" />
      )}
      <Text textKey="ui.chat.rateLimitedHint" caption />
      <RunErrorCard card={card} model={model} />
    </Card>
  );
}

function Usage({ card, locale }: Pick<ChatCardProps<CardOf<"usage">>, "card" | "locale">) {
  const t = useT();
  const { inTok, outTok, cost } = card;
  const number = (value: number) => formatNumber(value, locale);
  return (
    <Details className="chat-usage">
      <p>{t("ui.chat.usage", { input: number(inTok), output: number(outTok) })}</p>
      {cost && "usd" in cost && <p>{t("ui.chat.cost", { cost: formatUsd(cost.usd, locale) })}</p>}
      {cost && "unknown" in cost && (
        <p>
          {cost.model
            ? t("ui.chat.costUnknown", { model: cost.model })
            : t("ui.chat.costUnknownNoModel")}
        </p>
      )}
    </Details>
  );
}

function Notice({ card, model }: Pick<ChatCardProps<CardOf<"notice">>, "card" | "model">) {
  const t = useT();
  const { profiles } = useFields(model.store, "profiles");
  switch (card.notice) {
    case "leak":
      return <LeakNotice model={model} head={card.head} />;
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

/** How a team's run stands. A run from long ago that nobody knows any more has nothing to say. */
function TeamState({
  teamRunId,
  model,
}: {
  readonly teamRunId: string;
  readonly model: ChatModel;
}) {
  const run = useStore(model.team.store).runs.get(teamRunId);
  if (!run) return null;
  return (
    <div data-team-run={teamRunId}>
      <Card compact>
        <Text textKey={`ui.team.state.${run.phase}`} />
      </Card>
    </div>
  );
}
