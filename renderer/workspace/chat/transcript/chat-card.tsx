/*
 * Picks the view for one transcript card by its kind. Short lines and bubbles are drawn here, and
 * the rest goes to a component of its own. The card's data comes in as props, while live data,
 * such as the record of a run, is read from the model's store further down. That split lets memo
 * skip cards whose props stay the same, even while a run adds steps.
 */
import { memo } from "react";
import { useDerived } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { Text } from "../../../kit/text.tsx";
import { PythonInstallCard } from "../../../setup/python-install-card.tsx";
import { TeamRunCard } from "../../team/team-run-card.tsx";
import type { TranscriptCard } from "../card-kinds.ts";
import type { ChatModel } from "../chat-model.ts";
import { RunProgress } from "../run/run-progress.tsx";
import { AssistantText } from "./assistant-text.tsx";
import { ChangesList } from "./changes-list.tsx";
import type { FileLinks } from "./file-link.ts";
import { MergeLine, Notice, RuleNotice } from "./notice-cards.tsx";
import { RateLimited, RunError, Usage } from "./run-cards.tsx";

export interface ChatCardProps {
  readonly card: TranscriptCard;
  readonly model: ChatModel;
  readonly locale: string;
  readonly fileLinks?: FileLinks;
}

/** One entry of the transcript. It is drawn once, and again only when what it reads has changed. */
export const ChatCard = memo(function ChatCard(props: ChatCardProps) {
  // memo compares the props one by one by identity, so the parent must pass the same card, model
  // and fileLinks objects from render to render. A fileLinks object built anew each time would
  // redraw the whole transcript.
  const { card, model, locale, fileLinks } = props;
  const t = useT();
  // Each case returns and there is no default, so a new card kind needs a case here, or it would
  // yield undefined.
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
      return <TeamRunCard team={model.team} teamRunId={card.teamRunId} />;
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
      // The headline is either finished text or a key with its variables, which must go through t
      // first; the result is then set into the allowed or denied sentence.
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
  // Selects just the one record, so a step added to another run leaves this card alone. Nothing is
  // drawn as long as the store has no record for the id.
  const run = useDerived(model.store, ({ runs }) => runs.get(runId));
  return run ? <RunProgress run={run} /> : null;
}
