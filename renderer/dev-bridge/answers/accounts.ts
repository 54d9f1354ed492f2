/*
 * Answers the account calls from the profiles map of the world, which other answers share, and
 * from two values of its own: the leading provider and the wake switches. Edits go through change,
 * which replaces a stored profile by a merged copy, and wakeView derives the slots anew on each
 * request, so they follow logins, removals and switches without being stored.
 */
import type { ProfileView, WakeSlot, WakeView } from "@app/shared/ipc/accounts";
import type { Handlers } from "@app/shared/ipc/channels";
import type { ProviderId } from "@app/shared/runs/run-events";
import { FakeBridgeError } from "../fake-bridge-error.ts";
import type { World } from "../world.ts";

const WAKE_PROVIDERS = ["claude", "codex"] as const;
/** By how many accounts of one provider share the morning. */
const WAKE_TIMES = [[], ["05:00"], ["04:00", "06:00"], ["04:00", "05:00", "06:00"]] as const;

const isLoggedIn = (profile: ProfileView) => profile.loginState === "logged_in";

export function accountsAnswers({ seed, profiles, now, freshId }: World): Handlers<"accounts"> {
  let lead: ProviderId | undefined = seed.lead;
  let wake: WakeView["enabled"] = { claude: true, codex: true };

  // The lead field is left out entirely while no provider leads.
  const list = () => ({ profiles: [...profiles.values()], ...(lead && { lead }) });

  function change(profileId: string, part: Partial<ProfileView>): ProfileView {
    // Setting a key that exists keeps its place in the map, so an edited account does not move in
    // the list. An unknown id throws before anything is stored.
    const known = profiles.get(profileId);
    if (!known) throw new Error("profile_unknown");
    const profile = { ...known, ...part };
    profiles.set(profileId, profile);
    return profile;
  }

  function wakeView(): WakeView {
    const slots = WAKE_PROVIDERS.flatMap((provider) => {
      if (!wake[provider]) return [];
      // Only the first three logged-in accounts of a provider get a slot, in map order. WAKE_TIMES
      // has entries for 0 to 3 accounts, so the slice also keeps the lookup below within the
      // table.
      const woken = [...profiles.values()]
        .filter((p) => p.provider === provider && p.mode === "login" && isLoggedIn(p))
        .slice(0, 3);
      // The number of accounts picks the row and the account's position picks the time: with two
      // accounts the first gets 04:00 and the second 06:00.
      return woken.map(({ id }, n): WakeSlot => ({
        profileId: id,
        provider,
        time: WAKE_TIMES[woken.length]![n]!,
        state: "ok",
      }));
    });
    return { enabled: { ...wake }, slots };
  }

  return {
    "accounts.list": list,
    "accounts.recheck": list,
    "accounts.add"({ provider, mode, label, key }) {
      // Giving a key is what makes a new account logged in; without one it starts logged out,
      // whatever its mode.
      const profile: ProfileView = {
        id: `${provider}:${freshId("p")}`,
        provider,
        label,
        mode,
        createdAt: now(),
        loginState: key === undefined ? "logged_out" : "logged_in",
        hasApiKey: key !== undefined,
        inUse: false,
      };
      profiles.set(profile.id, profile);
      return { profile };
    },
    "accounts.rename": ({ profileId, label }) => ({ profile: change(profileId, { label }) }),
    "accounts.forget"({ profileId }) {
      profiles.delete(profileId);
      return {};
    },
    "accounts.agreeG1"({ profileId }) {
      const agreedAt = now();
      change(profileId, { g1AgreedAt: agreedAt });
      return { agreedAt };
    },
    "accounts.setApiKey"({ profileId }) {
      change(profileId, { hasApiKey: true, loginState: "logged_in" });
      return {};
    },
    "accounts.setModel"({ profileId, model }) {
      // The empty change only fetches the profile and fails for an unknown id. The old model is
      // taken out first, so a missing or blank model clears the choice instead of storing an empty
      // one.
      const { model: _before, ...rest } = change(profileId, {});
      const chosen = model?.trim();
      const profile: ProfileView = { ...rest, ...(chosen && { model: chosen }) };
      profiles.set(profileId, profile);
      return { profile };
    },
    "accounts.setInUse"({ profileId, lead: leads }) {
      const known = profiles.get(profileId);
      if (!known) throw new FakeBridgeError("failed", "profiles.error.notFound");
      if (known.provider === "antigravity") throw new FakeBridgeError("forbidden");
      if (!isLoggedIn(known)) throw new FakeBridgeError("failed", "accounts.error.notLoggedIn");
      // The refusals above come first, so a refused call leaves both the lead and the other
      // accounts as they were.
      if (leads) lead = known.provider;
      // One account per provider is in use, so the others are released before this one is set.
      // Replacing values of existing keys during the loop neither adds nor repeats an entry.
      for (const other of profiles.values())
        if (other.provider === known.provider && other.inUse) change(other.id, { inUse: false });
      const profile = change(profileId, { inUse: true });
      // list runs after the changes, so the answer shows the new state of every account.
      return { profile, ...list() };
    },
    "accounts.setLead"({ provider }) {
      // A provider can lead only if at least one of its accounts is logged in.
      if (![...profiles.values()].some((p) => p.provider === provider && isLoggedIn(p)))
        throw new FakeBridgeError("failed", "setup.fix.login.missing");
      lead = provider;
      return { ...list(), lead };
    },
    "accounts.usage.refresh": () => ({}),
    "accounts.wake.get": wakeView,
    "accounts.wake.setEnabled"({ provider, enabled }) {
      if (provider === "antigravity") throw new FakeBridgeError("forbidden");
      wake = { ...wake, [provider]: enabled };
      return wakeView();
    },
  };
}
