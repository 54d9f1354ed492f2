import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { createProcessProbe } from "@app/platform/process-probe";
import { approvalPipePath } from "@app/platform/pipes";
import type { ApprovalEvent } from "@app/shared/ipc/events";
import type { SafetyPreset } from "@app/shared/ipc/formats";
import type { RunOptions } from "@app/shared/runs/adapter";
import type { ProviderId, RunEvent } from "@app/shared/runs/run-events";
import { createApprovalBridge } from "../../src/main/approval/bridge.ts";
import type { ApprovalAnswerExtra, ApprovalBridge } from "../../src/main/approval/bridge.ts";
import { createApprovalRegistry } from "../../src/main/approval/registry.ts";
import type { RunProject } from "../../src/main/headless/agents/prompt.ts";
import { projectRunner } from "../../src/main/headless/agents/project-runner.ts";
import { createFileStore } from "../../src/main/headless/files/file-store.ts";
import { persistedWriter } from "../../src/main/persisted/writer-access.ts";
import { attempt } from "../../src/main/persisted/writer-lock.ts";
import { createApprovalRules } from "../../src/main/services/approvals/approval-rules.ts";
import { collect } from "../adapters/world.ts";
import type { World } from "../adapters/world.ts";

/** What the user does with a question: an answer, or nothing for as long as the test likes. */
export type User = (
  asked: ApprovalEvent,
) => (ApprovalAnswerExtra & { readonly allow: boolean }) | null;

/** The way of a run from the project's runner down to the tool, as the program puts it together. */
export async function createStack(world: World, preset: SafetyPreset = "balanced") {
  const data = join(world.root, "data");
  mkdirSync(data);
  const result = await attempt({ kind: "appData", holder: "app", dir: data, singleInstance: true });
  if (!result.ok) throw new Error("no grant");
  persistedWriter(result.grant);
  const { log } = world.deps;
  const rules = createApprovalRules({ file: join(data, "approval-rules.json"), log });
  const registry = createApprovalRegistry();
  const asked: ApprovalEvent[] = [];
  let user: User = () => null;
  let runs = 0;

  const bridges: ApprovalBridge[] = [];

  const runner = (project: RunProject) => {
    const runId = `run-${++runs}`;
    return projectRunner(
      {
        adapters: {
          claude: world.adapter("claude"),
          codex: world.adapter("codex"),
          antigravity: world.adapter("antigravity"),
        },
        appFolder: ".app",
        preset: () => Promise.resolve(preset),
        approvals: registry,
        newBridge: ({ cwd, ...request }) => {
          const bridge = createApprovalBridge({
            ...request,
            projectRoot: cwd,
            pipePath: (token) => approvalPipePath("workbench.test", token),
            log,
            home: join(world.root, "home"),
            tempDirs: [],
            preset: () => Promise.resolve(preset),
            rules,
            emit: (event) => {
              asked.push(event);
              const answer = user(event);
              if (answer) void registry.answer(event.requestId, answer.allow, answer);
            },
          });
          bridges.push(bridge);
          return bridge;
        },
        approvalScript: () => ({
          exe: process.execPath,
          script: join(import.meta.dirname, "..", "..", "approval", "approver.mjs"),
        }),
        agyAsks: () => Promise.resolve(true),
        log,
        memory: { files: createFileStore(), processes: createProcessProbe(), log },
      },
      project,
      () => runId,
    );
  };

  return {
    runner,
    registry,
    rules,
    asked,
    /** Runs a prompt to its end while this user answers. */
    run: (
      provider: ProviderId,
      prompt: string,
      answers: User,
      more: Partial<RunOptions> = {},
      project: RunProject = { root: world.project },
    ): Promise<readonly RunEvent[]> => {
      user = answers;
      return collect(runner(project).start(world.options(provider, prompt, more)));
    },
    closeBridges: () => Promise.all(bridges.map((bridge) => bridge.close())),
    isLocked: () => existsSync(join(world.project, ".project-lock.json")),
    close: () => result.grant.release(),
  };
}

export type Stack = Awaited<ReturnType<typeof createStack>>;

/** What the AI said in a run. */
export const saidIn = (events: readonly RunEvent[]): string =>
  events.map((event) => (event.type === "text_delta" ? event.text : "")).join("");
