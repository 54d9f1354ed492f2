/*
 * Draws the cards that tell how a run fared: its error, a rate limit and what it used. The error
 * and limit cards both end in RunErrorCard, which gets the model for the ways on. A limit card
 * gives way to a quota error of the same run, so the two don't stand side by side.
 */
import { errorCardKey } from "@app/shared/runs/error-cards";
import { BlockedByNote } from "../../../accounts/blocked-by-note.tsx";
import { firstBlocker, profileLabel } from "../../../accounts/profile-facts.ts";
import { useDerived, useFields } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { Card } from "../../../kit/card.tsx";
import { formatDateTime } from "../../../kit/date-time.ts";
import { Details } from "../../../kit/details.tsx";
import { formatNumber, formatUsd } from "../../../kit/number-text.ts";
import { Text } from "../../../kit/text.tsx";
import type { CardOf, TranscriptCard } from "../card-kinds.ts";
import type { ChatModel } from "../chat-model.ts";
import { RunErrorCard } from "../run/run-error-card.tsx";

/**
 * The kind ties the card's fields to the component. Those that need no locale or no model leave it
 * out with Omit.
 */
interface RunCardProps<K extends TranscriptCard["kind"]> {
  readonly card: CardOf<K>;
  readonly model: ChatModel;
  readonly locale: string;
}

/** What went wrong in a run, and the ways on. */
export function RunError({ card, model }: Omit<RunCardProps<"error">, "locale">) {
  const t = useT();
  const { profiles, profileId } = useFields(model.store, "profiles", "profileId");
  const { key, params } = errorCardKey(card, card.mode);
  // The name stored in the card goes through profileLabel before it is shown. When the card has
  // none, the spread below adds nothing and the params stay as errorCardKey gave them.
  const profile = card.profile && profileLabel({ label: card.profile }, t);
  // Looked up only for a duplicate profile, and for the profile chosen in the chat now, which may
  // differ from the one the run used. In other cases the note gets undefined.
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

/**
 * The card stays in the store even when it draws nothing. It is checked against the cards as they
 * change, so it vanishes as soon as the run's quota error arrives. Without a reset time a text
 * without a time is used.
 */
export function RateLimited({ card, model, locale }: RunCardProps<"rateLimited">) {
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

/** What a run has used up. */
export function Usage({ card, locale }: Omit<RunCardProps<"usage">, "model">) {
  const t = useT();
  const { inTok, outTok, cost } = card;
  const number = (value: number) => formatNumber(value, locale);
  // A cost has either "usd" or "unknown", and the test is for the field, not its value, so a cost
  // of 0 is still shown. With no cost at all only the tokens are listed.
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
