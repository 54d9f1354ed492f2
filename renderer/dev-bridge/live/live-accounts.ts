/*
 * Wraps the usual account answers with the delays and events of a living app. Changes to the list
 * announce themselves with a `logins` event, a recheck takes a while, and a usage refresh answers
 * first and delivers later.
 */
import type { Handlers, IpcHandler } from "@app/shared/ipc/channels";
import type { World } from "../world.ts";
import type { Pause } from "./pause.ts";

/** The channels that change the list of accounts, which other views hear of. */
const CHANGES = [
  "accounts.add",
  "accounts.rename",
  "accounts.forget",
  "accounts.setApiKey",
  "accounts.setModel",
  "accounts.setInUse",
  "accounts.setLead",
] as const;

export function liveAccounts(
  { profiles, emit, emitSoon, now }: World,
  pause: Pause,
  usual: Handlers<"accounts">,
): Handlers<"accounts"> {
  const announced = Object.fromEntries(
    CHANGES.map((channel) => [
      channel,
      (request: never) => {
        // The usual handler runs first: if it throws, no event is queued for a change that did not
        // happen.
        const answer = (usual[channel] as IpcHandler<typeof channel>)(request);
        emitSoon({ kind: "logins" });
        return answer;
      },
    ]),
  ) as Pick<Handlers, (typeof CHANGES)[number]>;

  return {
    ...usual,
    ...announced,
    async "accounts.recheck"(request) {
      await pause(900);
      return usual["accounts.recheck"](request);
    },
    "accounts.usage.refresh"({ provider }) {
      // Not awaited, so the page hears of new figures through the `usage` event.
      void pause(1_200).then(() => {
        // Replacing the value of a key the map already has adds no entry, so the loop still ends.
        for (const profile of profiles.values())
          if (profile.provider === provider && profile.usage)
            profiles.set(profile.id, { ...profile, usage: { ...profile.usage, at: now() } });
        emit({ kind: "usage" });
      });
      return {};
    },
  };
}
