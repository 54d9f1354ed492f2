import { memo, useEffect, useLayoutEffect, useRef, useState, type RefObject } from "react";
import { useDerived, useFields, useStore } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { WorkingIndicator } from "../../../foundation/working-indicator.tsx";
import { workingStep, type WorkingStep } from "../../../foundation/working-step.ts";
import { Button } from "../../../kit/button.tsx";
import { LoadingLine, Text } from "../../../kit/text.tsx";
import type { TranscriptCard } from "../card-kinds.ts";
import type { ChatModel } from "../chat-model.ts";
import type { RunRecord } from "../run/run-record.ts";
import { ChatCard, type ChatCardProps } from "./chat-card.tsx";

/** A long chat is drawn in parts of so many cards, each when somebody comes near it. */
const PART_CARDS = 12;
/** What a card takes when nobody has seen it yet. Its real height replaces the guess. */
const CARD_PX = 110;
/** So far around what is in sight the parts are drawn already. */
const NEAR = "1500px 0px";
/** This near, the end counts as in sight. */
const AWAY_PX = 120;
/** What somebody opens must stay under their eyes, so the end is not followed right after a press. */
const PRESS_MS = 1_000;

type TranscriptViewProps = Omit<ChatCardProps, "card">;

/** What was said and done, the latest at the end. */
export function TranscriptView({ model, locale, fileLinks }: TranscriptViewProps) {
  const t = useT();
  const state = useFields(
    model.store,
    "cards",
    "profiles",
    "activeRunId",
    "awayFromLatest",
    "merge",
    "loaded",
  );
  const { cards, activeRunId, awayFromLatest, merge } = state;
  const area = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLDivElement>(null);
  useEndInSight(area, body, awayFromLatest ?? false, model.setAway);

  return (
    <div className="transcript-frame">
      <div
        ref={area}
        className="transcript"
        role="region"
        aria-label={t("ui.project.tab.chat")}
        // It scrolls by the keyboard too.
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
        tabIndex={0}
        data-chat-scroll={model.scrollKey}
      >
        <div ref={body} className="transcript-body">
          {state.loaded && state.profiles.length === 0 && (
            <Text textKey="ui.chat.noProfile" muted />
          )}
          {cards.length === 0 &&
            (state.loaded ? <Text textKey="ui.chat.empty" muted /> : <LoadingLine />)}
          <Parts cards={cards} area={area} model={model} locale={locale} fileLinks={fileLinks} />
          {merge?.state === "needsUser" && (
            <div className="row">
              <Button
                kind="primary"
                disabled={activeRunId !== undefined}
                onClick={() => void model.merge()}
              >
                {t("ui.tasks.merge.button")}
              </Button>
            </div>
          )}
          <TeamBanner model={model} />
          {activeRunId !== undefined && (
            <WorkingRow key={activeRunId} model={model} runId={activeRunId} />
          )}
        </div>
      </div>
      {awayFromLatest && (
        <div className="scroll-latest">
          <Button
            size="sm"
            icon="chevronDown"
            onClick={() => model.setAway(false)}
            data-chat-scroll-latest
          >
            {t("ui.chat.scrollLatest")}
          </Button>
        </div>
      )}
    </div>
  );
}

/** Keeps the end of the chat in sight while it grows, unless somebody reads further up. */
function useEndInSight(
  area: RefObject<HTMLDivElement | null>,
  body: RefObject<HTMLDivElement | null>,
  away: boolean,
  setAway: (away: boolean) => void,
): void {
  useEffect(() => {
    const frame = area.current;
    if (!frame) return undefined;
    let last = frame.scrollTop;
    const scrolled = () => {
      const { scrollHeight, scrollTop, clientHeight } = frame;
      const isNear = scrollHeight - scrollTop - clientHeight <= AWAY_PX;
      // A chat that grows moves its end away too, but only people scroll up.
      if (isNear || scrollTop < last) setAway(!isNear);
      last = scrollTop;
    };
    frame.addEventListener("scroll", scrolled, { passive: true });
    return () => frame.removeEventListener("scroll", scrolled);
  }, [area, setAway]);
  useLayoutEffect(() => {
    const [frame, content] = [area.current, body.current];
    if (away || !frame || !content) return undefined;
    let pressedAt = -PRESS_MS;
    const press = ({ target }: Event) => {
      // What goes on after a failure goes on at the end.
      const opens = !(target as Element).closest("[data-error-actions]");
      if (opens) pressedAt = performance.now();
    };
    const follow = () => {
      if (performance.now() - pressedAt >= PRESS_MS) frame.scrollTop = frame.scrollHeight;
    };
    follow();
    const observer = new ResizeObserver(follow);
    observer.observe(frame);
    observer.observe(content);
    content.addEventListener("click", press, true);
    return () => {
      observer.disconnect();
      content.removeEventListener("click", press, true);
    };
  }, [area, body, away]);
}

interface PartsProps extends TranscriptViewProps {
  readonly cards: readonly TranscriptCard[];
  readonly area: RefObject<HTMLDivElement | null>;
}

function Parts({ cards, area, ...rest }: PartsProps) {
  const count = Math.ceil(cards.length / PART_CARDS);
  return Array.from({ length: count }, (_, at) => (
    <TranscriptPart
      // Cards are added at the end, or near it.
      // oxlint-disable-next-line react/no-array-index-key
      key={at}
      cards={cards.slice(at * PART_CARDS, (at + 1) * PART_CARDS)}
      nearEnd={at >= count - 2}
      area={area}
      {...rest}
    />
  ));
}

interface PartProps extends PartsProps {
  readonly nearEnd: boolean;
}

const TranscriptPart = memo(
  function TranscriptPart({ cards, nearEnd, area, ...rest }: PartProps) {
    const [near, setNear] = useState(nearEnd);
    const part = useRef<HTMLDivElement>(null);
    useEffect(() => {
      if (near || !part.current) return undefined;
      const observer = new IntersectionObserver(
        (entries) => entries.at(-1)?.isIntersecting && setNear(true),
        { root: area.current, rootMargin: NEAR },
      );
      observer.observe(part.current);
      return () => observer.disconnect();
    }, [near, area]);
    const guess = cards.length * CARD_PX;
    if (!near) return <div ref={part} style={{ height: guess }} />;
    return (
      <div className="transcript-part" style={{ containIntrinsicHeight: `auto ${guess}px` }}>
        {cards.map((card) => (
          <ChatCard key={card.id} card={card} {...rest} />
        ))}
      </div>
    );
  },
  (before, after) =>
    before.cards.length === after.cards.length &&
    before.cards.every((card, at) => card === after.cards[at]) &&
    before.model === after.model &&
    before.locale === after.locale &&
    before.fileLinks === after.fileLinks,
);

/** What the project's team is at, while it keeps this chat from changing files. */
function TeamBanner({ model }: { readonly model: ChatModel }) {
  const t = useT();
  const { readOnly, planner } = useFields(model.store, "readOnly", "planner");
  const { run } = useStore(model.team.store);
  if (!readOnly && !planner) return null;
  return (
    <div className="stack-tight caption soft">
      {run && <p data-team-banner={run.phase}>{t(`ui.team.status.${run.phase}`)}</p>}
      {readOnly && !planner && <p data-chat-read-only>{t("ui.chat.team.readOnly")}</p>}
    </div>
  );
}

function stepOf(run: RunRecord | undefined): WorkingStep {
  if (run?.pending) return "writing";
  const step = run?.entries.findLast((entry) => entry.type === "step");
  return step ? workingStep({ type: "tool_call", kind: step.kind, target: "" }) : "thinking";
}

interface WorkingRowProps {
  readonly model: ChatModel;
  readonly runId: string;
}

function WorkingRow({ model, runId }: WorkingRowProps) {
  const { activeRunStartedAt } = useFields(model.store, "activeRunStartedAt");
  const step = useDerived(model.store, ({ runs }) => stepOf(runs.get(runId)));
  const { items } = useStore(model.approvals.store);
  return (
    <div data-chat-working>
      <WorkingIndicator
        startedAt={activeRunStartedAt}
        step={step}
        waitingApproval={items.some((item) => item.runId === runId)}
      />
    </div>
  );
}
