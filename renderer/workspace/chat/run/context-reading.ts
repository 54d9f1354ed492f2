import type { ContextEvent, ProviderId } from "@app/shared/runs/run-events";

/** How much of an AI's memory a conversation takes. */
export interface ContextMeterValue {
  readonly usedTok: number;
  readonly windowTok?: number;
  /** The model whose window that is. */
  readonly windowModel?: string;
  /** When it was read, in milliseconds. */
  readonly at?: number;
  readonly cacheTtlSec?: ContextEvent["cacheTtlSec"];
  readonly provider?: ProviderId;
}

/** What a reading leaves out still holds, except the window of another model. */
export function mergeContextMeter(
  previous: ContextMeterValue | undefined,
  event: ContextEvent,
  model?: string,
  provider?: ProviderId,
): ContextMeterValue {
  const holds =
    previous?.windowTok !== undefined && (model === undefined || model === previous.windowModel);
  const fresh = event.windowTok !== undefined;
  const windowTok = event.windowTok ?? (holds ? previous.windowTok : undefined);
  const windowModel = fresh ? model : holds ? previous.windowModel : undefined;
  const at = Date.parse(event.at ?? "") || previous?.at;
  const cacheTtlSec = event.cacheTtlSec ?? previous?.cacheTtlSec;
  const from = provider ?? previous?.provider;
  return {
    usedTok: event.usedTok,
    ...(windowTok !== undefined && { windowTok }),
    ...(windowModel !== undefined && { windowModel }),
    ...(at !== undefined && { at }),
    ...(cacheTtlSec !== undefined && { cacheTtlSec }),
    ...(from !== undefined && { provider: from }),
  };
}
