/*
 * Gathers the diagnostics text, puts it on the clipboard and opens the testers' group.
 * `createFeedbackService` takes everything from the machine and the app through `FeedbackDeps`,
 * and `createFeedbackHandlers` maps the page's requests onto the service. Both `collect` and
 * `copyDiagnostics` use the same text, so what is copied is what `collect` answers.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { Logger } from "@app/shared/log";
import type { ProviderId } from "@app/shared/runs/run-events";
import { diagnosticsBlock } from "./diagnostics.ts";
import type { InstallResult } from "../setup/installs.ts";
import type { RunSummary } from "./diagnostics.ts";

export interface FeedbackService {
  collect(projectId?: string): Promise<string>;
  copyDiagnostics(projectId?: string): Promise<void>;
  openGroup(): Promise<boolean>;
}

/**
 * Most facts come from functions, so each `collect` asks for them anew and does not keep values
 * from the start of the app.
 */
export interface FeedbackDeps {
  app(): { readonly version: string; readonly buildId: string };
  windowsVersion(): string;
  setupResults(): readonly InstallResult[];
  cliVersions(): Promise<Readonly<Record<ProviderId, string | null>>>;
  /** The project, or null; only whether it exists matters here. */
  getProject(id: string): Promise<object | null>;
  /** The team run of a project, or null. */
  runSummary(projectId: string): Promise<RunSummary | null>;
  readonly clipboard: { writeText(text: string): Promise<void> };
  testerGroup(): string | undefined;
  openExternal(url: string): Promise<boolean>;
  readonly log: Logger;
}

export function createFeedbackService(deps: FeedbackDeps): FeedbackService {
  async function collect(projectId?: string): Promise<string> {
    const { version, buildId } = deps.app();
    // An id without a project is no error: the text is then the same as without an id, with no
    // lines about a run.
    const project = projectId === undefined ? null : await deps.getProject(projectId);
    return diagnosticsBlock({
      version,
      buildId,
      run: (project && projectId && (await deps.runSummary(projectId))) || null,
      systemVersion: deps.windowsVersion(),
      cliVersions: await deps.cliVersions(),
      installs: deps.setupResults(),
    });
  }
  return {
    collect,
    async copyDiagnostics(projectId) {
      // A failed write rejects before the log line, so the log tells only of copies that
      // succeeded.
      await deps.clipboard.writeText(await collect(projectId));
      // Tells whether an id was given, not whether a project was found for it; the id itself is
      // not logged.
      deps.log.info("feedback_copied", { withProject: projectId !== undefined });
    },
    async openGroup() {
      // A group that is unset or holds only blanks answers false, and nothing is opened.
      const link = deps.testerGroup()?.trim();
      return link ? deps.openExternal(link) : false;
    },
  };
}

export function createFeedbackHandlers(feedback: FeedbackService): Handlers<"feedback"> {
  return {
    "feedback.copyDiagnostics": async ({ projectId }) => {
      await feedback.copyDiagnostics(projectId);
      return {};
    },
    "feedback.openGroup": async () => ({ opened: await feedback.openGroup() }),
  };
}
