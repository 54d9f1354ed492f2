/** The login commands of the real tools; `scripts/real-tools.mjs` installs them and tells where they are. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { loadBrand } from "@app/main/brand/pack";
import { loginRequest } from "@app/main/services/setup/login-request";
import { startLoginSession } from "@app/main/services/setup/login-session";
import type { LoginView } from "@app/main/services/setup/login-session";
import { createPlatform } from "@app/platform/platform";
import { describe, expect, onTestFinished, test } from "vitest";

const { CLAUDE, CODEX, PATH } = process.env;
const brand = loadBrand(join(import.meta.dirname, "..", "..", "brand"));

// Runs only when both CLAUDE and CODEX name a program; otherwise the whole group is skipped.
describe.skipIf(!CLAUDE || !CODEX)("the real tools", () => {
  // The last column says whether the tool's login is expected to ask for a code to be typed back.
  test.each([
    ["claude", CLAUDE!, true],
    ["codex", CODEX!, false],
  ] as const)(
    "%s names the sign-in page that the brand expects",
    async (provider, exe, codeBox) => {
      // A fresh folder serves as both HOME and the account folder, so no login already on this
      // computer can affect the result.
      const home = mkdtempSync(join(tmpdir(), "login-"));
      onTestFinished(() => rmSync(home, { recursive: true, force: true, maxRetries: 5 }));
      const { spawn } = createPlatform({ brand, env: { PATH, HOME: home } });
      const views: LoginView[] = [];
      const opened: string[] = [];
      const profile = {
        id: `${provider}:a`,
        provider,
        label: "a",
        mode: "login",
        createdAt: "",
        folder: home,
      } as const;
      const session = startLoginSession(
        {
          spawn,
          // push returns the new length, so this answers true as if a page had opened, while only
          // noting the address.
          openPage: async (url) => opened.push(url) > 0,
          onWaiting: (view) => void views.push(view),
          log: { info: () => {}, warn: () => {} },
          item: `login_${provider}`,
          toolsOpenPages: false,
          host: brand.loginHosts![provider]!,
        },
        provider,
        loginRequest(profile, exe, home)!,
      );
      await expect.poll(() => opened, { timeout: 15_000 }).toHaveLength(1);
      expect(views).toEqual([{ codeBox }]);
      // The page's address must carry a real query, not just lead to the right host.
      expect(new URL(opened[0]!).search.length).toBeGreaterThan(20);
      // Nobody signs in here, so the login is still waiting and has to be called off.
      expect(await session.cancel()).toBe(true);
    },
  );
});
