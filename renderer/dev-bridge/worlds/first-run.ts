import type { FakeBridgeSeed } from "../seed.ts";
import { furnished, READY_CHECKS } from "./furnished.ts";

/** The first start, on a computer that has everything. */
export const firstRun = (): FakeBridgeSeed => {
  const { answers, ...seed } = furnished();
  return { ...seed, answers: { ...answers, "home.get": () => ({}) } };
};

const HAS = new Set(["windows", "user_folder", "disk", "python"]);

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
  profiles: [
    {
      id: "claude:default",
      provider: "claude",
      label: "Claude",
      mode: "login",
      createdAt: new Date().toISOString(),
      loginState: "logged_out",
      hasApiKey: false,
    },
  ],
});
