import type { FakeBridgeSeed } from "../seed.ts";
import { furnished, READY_CHECKS } from "./furnished.ts";

/** The first start, on a computer that has everything. */
export const firstRun = (): FakeBridgeSeed => {
  const { answers, ...seed } = furnished();
  return { ...seed, answers: { ...answers, "home.get": () => ({}) } };
};

const HAS = new Set(["windows", "user_folder", "disk", "python"]);

/** The accounts that everybody has. */
const BUILT_IN = [
  { id: "claude:default", provider: "claude", label: "default", mode: "login" },
  { id: "codex:default", provider: "codex", label: "default", mode: "login" },
  {
    id: "antigravity:subscription",
    provider: "antigravity",
    label: "subscription",
    mode: "subscription",
  },
] as const;

/** The first start, on a computer without Git, without AI tools, and nobody signed in. */
export const bareComputer = (): FakeBridgeSeed => ({
  ...firstRun(),
  lead: undefined,
  checks: READY_CHECKS.map((check) => {
    if (HAS.has(check.item)) return check;
    const { version: _version, ...missing } = check;
    const [group] = check.item.split("_");
    return { ...missing, state: "missing", fixKey: `setup.fix.${group}.missing` };
  }),
  profiles: BUILT_IN.map((profile) => ({
    ...profile,
    createdAt: new Date(0).toISOString(),
    loginState: "unknown", // without its tool, nobody can tell
    hasApiKey: false,
  })),
});
