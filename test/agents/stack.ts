import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { createApprovalBridge, defaultTempDirs } from "@app/main/approval/bridge";
import type { ApprovalAnswerExtra, ApprovalBridge } from "@app/main/approval/bridge";
import { createApprovalRegistry } from "@app/main/approval/live-bridges";
import { createMachineSlots } from "@app/main/headless/agents/steps/machine-slots";
import { projectRunner } from "@app/main/headless/agents/runner";
import type { RunProject } from "@app/main/headless/agents/runner";
import { agyTestedCheck } from "@app/main/headless/agents/steps/permissions";
import { createFileStore } from "@app/main/headless/files/file-store";
import { persistedWriter } from "@app/main/persisted/accepted-grants";
import { attempt } from "@app/main/persisted/writer-lock";
import { createApprovalRules } from "@app/main/services/approvals/approval-rules";
import { approvalPipePath } from "@app/platform/pipes";
import { createProcessProbe, machineStartedAt } from "@app/platform/process-probe";
import type { ApprovalEvent } from "@app/shared/ipc/events";
import type { SafetyPreset } from "@app/shared/ipc/settings";
import type { Adapters, RunOptions } from "@app/shared/runs/adapter";
import type { ProviderId, RunEvent } from "@app/shared/runs/run-events";
import { collect } from "../adapters/world.ts";
import type { World } from "../adapters/world.ts";

/** What the user does with a question: an answer, or nothing for as long as the test likes. */
export type User = (
  asked: ApprovalEvent,
) => (ApprovalAnswerExtra & { readonly allow: boolean }) | null;

/** Everything that a run passes through in the program, over the adapters of a world. */
export async function createStack(world: World, preset: SafetyPreset = "balanced") {
  const data = join(world.root, "data");
  mkdirSync(data);
  const result = await attempt({ kind: "appData", holder: "app", dir: data, singleInstance: true });
  if (!result.ok) throw new Error("no grant");
  persistedWriter(result.grant);
  const { log } = world.deps;
  const files = createFileStore();
  const processes = createProcessProbe();
  const rules = createApprovalRules({ file: join(data, "approval-rules.json"), log });
  const registry = createApprovalRegistry();
  const bridges: ApprovalBridge[] = [];
  const asked: ApprovalEvent[] = [];
  let user: User = () => null;
  let runs = 0;

  const { isAlive } = processes;
  const slots = createMachineSlots({ dir: join(data, "agy-slots"), files, isAlive });
  const profile = async (id: string) => ({
    ...(await world.deps.profiles.get(id)),
    label: id,
    createdAt: "2026-01-01T00:00:00.000Z",
  });
  const nothing = () => Promise.resolve(null);
  const adapters: Adapters = {
    claude: world.adapter("claude"),
    codex: world.adapter("codex"),
    antigravity: world.adapter("antigravity"),
  };

  const runner = (project: RunProject = { root: world.project }) => {
    const runId = `run-${++runs}`;
    return projectRunner(
      {
        adapters,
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
            tempDirs: defaultTempDirs({}, join(world.root, "home")),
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
        agyAsks: agyTestedCheck(new Set(["1.5.22"]), () => adapters.antigravity.version(), log),
        memory: { files, processes, clock: Date, machineStartedAt, log },
        preamble: { language: "Vietnamese", brandVoice: () => "" },
        models: { profiles: { get: profile }, log, cliModel: nothing, supportedEfforts: nothing },
        usage: {
          quota: { recordClaude: async () => {}, readCodexRollout: async () => {} },
          folderOf: nothing,
          log,
        },
        slots,
        log,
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
    /** Who answers from now on. */
    setUser: (answers: User) => void (user = answers),
    /** Runs a prompt to its end while this user answers. */
    run: (
      provider: ProviderId,
      prompt: string,
      answers: User,
      more: Partial<RunOptions> = {},
      project?: RunProject,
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
