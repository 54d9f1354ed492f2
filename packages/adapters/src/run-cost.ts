import type { ProfileMode } from "@app/shared/runs/error-cards";
import { estimateCostUsd } from "@app/shared/runs/cost";
import type { ProviderId, RunCost, RunEvent, UsageEvent } from "@app/shared/runs/run-events";

function priceOf(event: UsageEvent, provider: ProviderId, model?: string): number | null {
  if (provider === "claude") return event.costEst ?? null;
  return model === undefined ? null : estimateCostUsd(model, event);
}

/** Only a run on an API key costs money of its own; a subscription's usage gets no price. */
export function withCost(
  event: RunEvent,
  provider: ProviderId,
  mode: ProfileMode,
  model?: string,
): RunEvent {
  if (event.type !== "usage" || mode !== "apiKey" || provider === "antigravity") return event;
  const usd = priceOf(event, provider, model);
  const unpriced: RunCost = { unknown: true, ...(model !== undefined && { model }) };
  return { ...event, cost: usd === null ? unpriced : { usd } };
}
