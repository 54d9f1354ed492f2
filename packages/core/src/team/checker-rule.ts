import type { TesterKind } from "@app/shared/ipc/team";
import type { ProviderId } from "@app/shared/runs/run-events";

/** The accounts that fill a team's three parts. */
export interface TeamRoles {
  readonly pm: string;
  readonly builder: string;
  readonly tester: string;
}

interface RoleProfile {
  readonly id: string;
  readonly provider: ProviderId;
}

export type CheckerAnswer =
  | { readonly ok: true; readonly kind: TesterKind; readonly sameFamily: boolean }
  | { readonly ok: false; readonly code: "UNKNOWN_PROFILE"; readonly role: keyof TeamRoles }
  | { readonly ok: false; readonly code: "TESTER_IS_BUILDER"; readonly provider: ProviderId };

const kindOf = (provider: ProviderId): TesterKind =>
  provider === "claude" ? "claude-fresh" : provider;

/**
 * The one place where it is decided who may check a team's work: never the builder's own tool, unless
 * there is no other to be had for a Claude builder, or the user agreed to that checker.
 */
export function testerKindFor(
  roles: Pick<TeamRoles, "builder" | "tester">,
  profiles: readonly RoleProfile[],
  restricted: readonly string[] = [],
  consented: string | null = null,
): CheckerAnswer {
  const builder = profiles.find(({ id }) => id === roles.builder);
  if (!builder) return { ok: false, code: "UNKNOWN_PROFILE", role: "builder" };
  const tester = profiles.find(({ id }) => id === roles.tester);
  if (!tester) return { ok: false, code: "UNKNOWN_PROFILE", role: "tester" };

  const { provider } = tester;
  const allowed = (sameFamily: boolean): CheckerAnswer => ({
    ok: true,
    kind: kindOf(provider),
    sameFamily,
  });
  if (builder.provider !== provider) return allowed(false);
  const hasOther = profiles.some(
    (profile) => profile.provider !== provider && !restricted.includes(profile.id),
  );
  if ((provider === "claude" && !hasOther) || consented === tester.id) return allowed(true);
  return { ok: false, code: "TESTER_IS_BUILDER", provider };
}
