import { isRecord } from "@app/shared/ipc/guard-kit";
import { TEAM_WEIGHTS_VIEW } from "@app/shared/ipc/team";
import { PROVIDERS } from "@app/shared/runs/run-events";
import type { ProviderId } from "@app/shared/runs/run-events";
import { splitTagged } from "../text/tagged-block.ts";
import { testerKindFor } from "./checker-rule.ts";
import type { CheckerAnswer, TeamRoles } from "./checker-rule.ts";

/** The order in which other tools are tried for the checker. */
export const HANDOFF_PROVIDERS = PROVIDERS;

const BRIEF_MAX = 8_000;

export type TeamWeight = (typeof TEAM_WEIGHTS_VIEW)[number];

/** What a chat's AI hands to the team; the tools that it names are only suggestions. */
export interface TeamHandoff {
  readonly brief: string;
  readonly weight?: TeamWeight;
  readonly builder?: ProviderId;
  readonly checker?: ProviderId;
}

/** An account that could fill a part in the team. */
export interface RoleCandidate {
  readonly id: string;
  readonly provider: ProviderId;
  /** Logged in, and not a duplicate of another account. */
  readonly loggedIn: boolean;
  /** The account in use of its provider. */
  readonly inUse: boolean;
  readonly outOfQuota: boolean;
}

export type HandoffRoles =
  | { readonly ok: true; readonly roles: TeamRoles; readonly sameFamily: boolean }
  | Extract<CheckerAnswer, { readonly ok: false }>;

/** A field under its own name when its value is one of the list, else no field. */
const known = <K extends string, T extends string>(key: K, value: unknown, list: readonly T[]) => {
  const found = list.find((entry) => entry === value);
  return (found === undefined ? {} : { [key]: found }) as { readonly [key in K]?: T };
};

export function readHandoff(body: string): TeamHandoff | null {
  let value: unknown;
  try {
    value = JSON.parse(body);
  } catch {
    return null; // The reply is shown whole.
  }
  if (!isRecord(value) || typeof value.brief !== "string") return null;
  const brief = value.brief.trim();
  if (brief === "" || brief.length > BRIEF_MAX) return null;
  return {
    brief,
    ...known("weight", value.weight, TEAM_WEIGHTS_VIEW),
    ...known("builder", value.builder, HANDOFF_PROVIDERS),
    ...known("checker", value.checker, HANDOFF_PROVIDERS),
  };
}

/** Takes the hand-off to the team out of a reply. */
export function splitTeamHandoff(text: string, tag: string) {
  const { value, shown, block } = splitTagged(text, tag, readHandoff);
  return { handoff: value, shown, block };
}

/** The provider's usable account with or without quota left; the one in use before the others. */
export function profileOf(
  candidates: readonly RoleCandidate[],
  provider: ProviderId,
  outOfQuota = false,
): RoleCandidate | undefined {
  const usable = candidates.filter(
    (each) => each.provider === provider && each.loggedIn && each.outOfQuota === outOfQuota,
  );
  return usable.find(({ inUse }) => inUse) ?? usable[0];
}

/** Chooses the team's accounts for a hand-off of the chat that runs on `leadId`. */
export function resolveHandoffRoles(
  leadId: string,
  proposal: Pick<TeamHandoff, "builder" | "checker">,
  candidates: readonly RoleCandidate[],
): HandoffRoles {
  const lead = candidates.find(({ id }) => id === leadId);
  if (!lead) return { ok: false, code: "UNKNOWN_PROFILE", role: "pm" };
  const inUseOf = (provider: ProviderId) =>
    candidates.find((each) => each.provider === provider && each.loggedIn && each.inUse);
  const pm = inUseOf(lead.provider) ?? lead;
  const proposed = proposal.builder && inUseOf(proposal.builder);
  const builder = proposed && !proposed.outOfQuota ? proposed : pm;

  const others = HANDOFF_PROVIDERS.filter((provider) => provider !== builder.provider);
  const inOrder = others.toSorted(
    (a, b) => Number(b === proposal.checker) - Number(a === proposal.checker),
  );
  const tester =
    [false, true]
      .flatMap((outOfQuota) => inOrder.map((each) => profileOf(candidates, each, outOfQuota)))
      .find((each) => each !== undefined) ?? builder;

  const roles = { pm: pm.id, builder: builder.id, tester: tester.id };
  const answer = testerKindFor(roles, candidates);
  return answer.ok ? { ok: true, roles, sameFamily: answer.sameFamily } : answer;
}
