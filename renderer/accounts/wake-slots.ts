/*
 * Works out what to say about the early opening of an account's five-hour window. wakeSlotOf picks
 * the state from the profile, its siblings and the wake settings, and wakeSlotText translates that
 * state. The order of the checks in wakeSlotOf matters, since each one relies on the earlier ones
 * having passed.
 */
import type { ProfileView, WakeSlot, WakeView } from "@app/shared/ipc/accounts";
import type { ProviderId } from "@app/shared/runs/run-events";
import { formatDateTime } from "../kit/date-time.ts";
import { isProfileReady } from "./profile-facts.ts";
import type { LocalText } from "./usage-lines.ts";

/** When an account's five-hour window is opened early. */
export type WakeSlotState =
  | { readonly kind: "off" | "noSlot" }
  | { readonly kind: "pendingAt"; readonly at: string }
  | ({ readonly kind: "at" } & Pick<WakeSlot, "time" | "state" | "errorKey">);

/** So many accounts of one provider can be opened early. */
const WAKE_SLOTS = 3;

type WakeProvider = WakeSlot["provider"];

/**
 * The type guard is what lets wake.enabled be indexed by provider, as it has no entry for
 * antigravity.
 */
const isWakeProvider = (provider: ProviderId): provider is WakeProvider =>
  provider !== "antigravity";

export const isWakeEnabled = (wake: WakeView, provider: ProviderId): boolean =>
  isWakeProvider(provider) && wake.enabled[provider];

const isWakeEligible = (profile: ProfileView): boolean =>
  isWakeProvider(profile.provider) && profile.mode === "login" && isProfileReady(profile);

export function wakeSlotOf(
  profile: ProfileView,
  siblings: readonly ProfileView[],
  wake: WakeView | undefined,
): WakeSlotState | undefined {
  // Undefined means that there is nothing to tell about this account.
  if (!wake || !isWakeEligible(profile)) return undefined;
  if (!isWakeEnabled(wake, profile.provider)) return { kind: "off" };
  // A slot that is already assigned wins over the count below.
  const slot = wake.slots.find(({ profileId }) => profileId === profile.id);
  if (slot) return { kind: "at", time: slot.time, state: slot.state, errorKey: slot.errorKey };
  // Places are counted among eligible accounts of the same provider, in the order of siblings. The
  // first three have places 0 to 2, so the fourth, at 3, gets noSlot. A profile that is not among
  // the siblings has place -1 and passes on to the pending time.
  const place = siblings
    .filter((other) => other.provider === profile.provider && isWakeEligible(other))
    .findIndex(({ id }) => id === profile.id);
  if (place >= WAKE_SLOTS) return { kind: "noSlot" };
  return wake.pendingAt === undefined ? undefined : { kind: "pendingAt", at: wake.pendingAt };
}

/**
 * Accounts that share a time give one entry. The sort compares strings, so it follows the clock
 * only while hours have two digits: "9:00" would land after "10:00".
 */
export const wakeTimesOf = (wake: WakeView, provider: ProviderId): readonly string[] =>
  [
    ...new Set(wake.slots.filter((slot) => slot.provider === provider).map(({ time }) => time)),
  ].sort();

export function wakeSlotText(slot: WakeSlotState, { t, locale }: LocalText): string {
  switch (slot.kind) {
    case "off":
    case "noSlot":
      return t(`ui.accounts.wake.${slot.kind}`);
    case "pendingAt":
      return t("ui.accounts.wake.pendingAt", { time: formatDateTime(slot.at, locale) });
    case "at":
      return t("ui.accounts.wake.at", { time: slot.time });
  }
}
