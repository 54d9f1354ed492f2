/*
 * Shows two small readings: a ring for the share of the context window in use, and a countdown to
 * the end of the prompt cache. ContextCells chooses from the meter: the ring comes with any meter,
 * the countdown only for Claude and with a known starting time. The ring is worked out from its
 * props alone, while the countdown takes its time from the store of a cache ticker. Both are
 * wrapped in TooltipBubble, which gives them their name and explanation.
 */
import { useId, type KeyboardEvent, type ReactNode } from "react";
import { useModel } from "../../../foundation/model.ts";
import { useStore } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { formatElapsed } from "../../../foundation/working-indicator.tsx";
import { IconButton } from "../../../kit/button.tsx";
import type { DataProps } from "../../../kit/data-props.ts";
import { Icon } from "../../../kit/icon.tsx";
import { formatNumber } from "../../../kit/number-text.ts";
import type { ContextMeterValue } from "../run/context-reading.ts";
import { createCacheTicker } from "./cache-ticker.ts";

/** More than this much of its memory used, an AI soon forgets. */
const WARN_PERCENT = 80;
/**
 * Used when the meter brings no cacheTtlSec of its own.
 */
const CACHE_TTL_SEC = 300;

const RADIUS = 8;
/**
 * The circumference, about 50.27, which turns a share into the length of a dash.
 */
const ROUND = 2 * Math.PI * RADIUS;

export interface ContextCellsProps {
  readonly meter?: ContextMeterValue;
  /** An AI is at work. */
  readonly active: boolean;
  readonly locale: string;
}

/** How much of the AI's memory the conversation takes, and how long Claude still has it in mind. */
export function ContextCells({ meter, active, locale }: ContextCellsProps) {
  if (!meter) return null;
  // The starting time is in milliseconds and the lifetime in seconds, hence the factor below: the
  // default of 300 puts the end at 300,000 after the start.
  const { provider, at, cacheTtlSec = CACHE_TTL_SEC } = meter;
  return (
    <>
      <ContextMeter meter={meter} locale={locale} />
      {provider === "claude" && at !== undefined && (
        <PromptCacheCell end={at + cacheTtlSec * 1_000} active={active} />
      )}
    </>
  );
}

interface ContextMeterProps {
  readonly meter: ContextMeterValue;
  readonly locale: string;
}

export function ContextMeter({ meter, locale }: ContextMeterProps) {
  const t = useT();
  const { usedTok, windowTok } = meter;
  // A missing or zero window gives no share, so nothing is divided by zero, and a use beyond the
  // window stops at a full ring. 50,000 of 200,000 gives 0.25: 25 percent, and a dash of about
  // 12.57.
  const share = windowTok ? Math.min(1, usedTok / windowTok) : undefined;
  const percent = share === undefined ? undefined : Math.round(share * 100);
  // Compares before rounding: 804 of 1,000 warns although it reads as 80 percent, and exactly 800
  // doesn't.
  const warns = windowTok !== undefined && usedTok * 100 > windowTok * WARN_PERCENT;
  const number = (value: number) => formatNumber(value, locale);
  const used = number(usedTok);
  return (
    <TooltipBubble
      name={t("ui.chat.context.label")}
      bubble={
        <span data-context-detail>
          {percent === undefined
            ? t("ui.chat.context.detailNoWindow", { used })
            : t("ui.chat.context.detail", { used, window: number(windowTok!), percent })}
          {warns && (
            <span className="bubble-line" data-context-full>
              {t("ui.chat.context.full")}
            </span>
          )}
        </span>
      }
      data-context-meter
      data-context-percent={percent}
      data-context-warn={warns || undefined}
    >
      <svg width="20" height="20" viewBox="0 0 20 20" className="context-ring" aria-hidden>
        <circle cx="10" cy="10" r={RADIUS} />
        {share !== undefined && (
          <circle
            cx="10"
            cy="10"
            r={RADIUS}
            className={warns ? "is-warn" : "is-used"}
            strokeDasharray={`${share * ROUND} ${ROUND}`}
            transform="rotate(-90 10 10)"
          />
        )}
      </svg>
    </TooltipBubble>
  );
}

interface PromptCacheCellProps {
  readonly end: number;
  readonly active: boolean;
}

export function PromptCacheCell({ end, active }: PromptCacheCellProps) {
  const t = useT();
  const until = active ? undefined : end;
  // While an AI works the ticker gets no end, so it runs no interval. A new end, or a run that
  // starts or stops, changes until and makes a new ticker.
  const ticker = useModel(() => createCacheTicker(until), [until]);
  const left = end - useStore(ticker.store).now;
  // A working AI goes before the clock: the cell stays live even when the end has passed.
  const state = active ? "live" : left > 0 ? "counting" : "cold";
  // Rounded up to whole seconds, so 4,200 ms left shows as 5 seconds and a running countdown never
  // reads zero.
  const time = formatElapsed(Math.ceil(left / 1_000) * 1_000);
  return (
    <TooltipBubble
      name={t("ui.chat.cache.label")}
      bubble={
        <span data-cache-text>
          {state === "counting" ? t("ui.chat.cache.left", { time }) : t(`ui.chat.cache.${state}`)}
        </span>
      }
      className={state === "cold" ? "cache-cold" : "cache-cell"}
      data-cache-cell={state}
    >
      {state === "counting" ? (
        <span data-cache-time>{time}</span>
      ) : (
        <Icon name={state === "live" ? "schedule" : "warn"} />
      )}
    </TooltipBubble>
  );
}

/**
 * The data attributes land on the inner button, not on the wrapper around it.
 */
interface TooltipBubbleProps extends DataProps {
  readonly name: string;
  /** What it explains, while the pointer or the focus is on it. */
  readonly bubble: ReactNode;
  readonly className?: string;
  readonly children: ReactNode;
}

/** A small reading that explains itself. */
function TooltipBubble({ name, bubble, className, children, ...data }: TooltipBubbleProps) {
  // Ties the button to its own bubble for screen readers; two readings can stand side by side, so
  // a fixed id would clash.
  const id = useId();
  const onKeyDown = (event: KeyboardEvent) => {
    // Escape takes the focus off the button, and with it the bubble that the focus holds open.
    if (event.key !== "Escape" || !(event.target instanceof HTMLElement)) return;
    event.preventDefault();
    event.target.blur();
  };
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions
    <span className="bubble-tip" onKeyDown={onKeyDown}>
      <IconButton
        {...data}
        size="sm"
        className={className}
        title=""
        aria-label={name}
        aria-describedby={id}
      >
        {children}
      </IconButton>
      <span role="tooltip" id={id} className="tooltip">
        {bubble}
      </span>
    </span>
  );
}
