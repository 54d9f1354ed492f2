/*
 * Gathers what a feedback report can draw on, such as the build, system, setup results and tool
 * versions, and gives the feedback service its ways out: clipboard and external links. Most of it
 * is passed as functions, so the values are fetched when the service asks and not at wiring.
 */
import type { ProviderId } from "@app/shared/runs/run-events";
import { createFeedbackHandlers, createFeedbackService } from "../services/feedback/feedback.ts";
import type { Accounts } from "./accounts.ts";
import type { Agents } from "./agents.ts";
import type { Core } from "./core.ts";
import type { Projects } from "./projects.ts";
import { noTeam } from "./stand-ins.ts";

/** What the user can send to the testers' group. */
export function wireFeedback(
  { brand, build, desktop, log }: Core,
  { adapters }: Agents,
  { setup }: Accounts,
  { projects }: Projects,
) {
  // A version that can't be read becomes null instead of an error.
  const versionOf = (provider: ProviderId) => adapters[provider].version().catch(() => null);
  const feedback = createFeedbackService({
    app: () => build,
    windowsVersion: () => desktop.systemVersion(),
    setupResults: () => setup.installResults(),
    async cliVersions() {
      // Asked side by side. Because versionOf turns a rejection into null, a failing codex gives
      // codex: null and the other two versions still arrive.
      const [claude, codex, antigravity] = await Promise.all([
        versionOf("claude"),
        versionOf("codex"),
        versionOf("antigravity"),
      ]);
      return { claude, codex, antigravity };
    },
    getProject: (id) => projects.get(id),
    runSummary: noTeam.runSummary,
    clipboard: { writeText: (text) => desktop.writeClipboard(text) },
    testerGroup: () => brand.support.testerGroup,
    openExternal: (url) => desktop.openExternal(url),
    log,
  });
  return { handlers: createFeedbackHandlers(feedback) };
}
