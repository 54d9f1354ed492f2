/*
 * Puts the layers of the program around a world's adapters and returns a `start` that sends each
 * run through them. From the inside out these are machine slots for antigravity, models from the
 * profile, the context tap and finally the project runner. A question travels from the bridge
 * through `ask` to the test's `answer`, and the decision goes back through the registry under its
 * request id. The lock on the data folder is taken, and its grant handed to the writer, before the
 * stores in that folder are set up.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { createApprovalBridge, defaultTempDirs } from "@app/main/approval/bridge";
import type { ApprovalAnswerExtra } from "@app/main/approval/bridge";
import { createApprovalRegistry } from "@app/main/approval/registry";
import { tapContext } from "@app/main/headless/agents/context-tap";
import { createMachineSlots, withMachineSlots } from "@app/main/headless/agents/machine-slots";
import { withProfileModels } from "@app/main/headless/agents/model-run";
import { projectRunner } from "@app/main/headless/agents/project-runner";
import { agyTestedCheck } from "@app/main/headless/agents/with-presets";
import { persistedWriter } from "@app/main/persisted/writer-access";
import { attempt } from "@app/main/persisted/writer-lock";
import { createApprovalRules } from "@app/main/services/approvals/approval-rules";
import { createNodeFileStore } from "@app/main/services/store/node-file-store";
import { approvalPipePath } from "@app/platform/pipes";
import { createProcessProbe } from "@app/platform/process-probe";
import type { ApprovalEvent } from "@app/shared/ipc/events";
import type { SafetyPreset } from "@app/shared/ipc/formats";
import type { Adapters, RunHandle, RunOptions } from "@app/shared/runs/adapter";
import type { World } from "./world.ts";

export type UserAnswer = ApprovalAnswerExtra & { readonly allow: boolean };

export interface StackOptions {
  /**
   * Falls back to `balanced`; the same value goes to the runner and to the bridge, so the two
   * can't disagree.
   */
  readonly preset?: SafetyPreset;
  /** The user, who is asked what no rule and no preset allows. */
  readonly answer: (asked: ApprovalEvent) => UserAnswer | Promise<UserAnswer>;
}

/** Everything that a run passes through in the program, over the adapters of a world. */
export async function createStack(world: World, { preset = "balanced", answer }: StackOptions) {
  const data = join(world.root, "data");
  mkdirSync(data);
  const lock = await attempt({ kind: "appData", holder: "app", dir: data, singleInstance: true });
  // A lock that is already held comes back as a result with `ok: false`, so it has to be turned
  // into an error here or the set-up would go on without a grant.
  if (!lock.ok) throw new Error("another program works here");
  persistedWriter(lock.grant);

  const { log } = world.deps;
  const files = createNodeFileStore();
  const processes = createProcessProbe();
  const rules = createApprovalRules({ file: join(data, "approval-rules.json"), log });
  const approvals = createApprovalRegistry();
  const asked: ApprovalEvent[] = [];
  // Records the question before it is answered, so `asked` counts it even when the answer is late
  // or fails. `allow` is split off because the registry takes it apart from the extras, such as
  // `remember`.
  const ask = async (event: ApprovalEvent): Promise<void> => {
    asked.push(event);
    const { allow, ...extra } = await answer(event);
    await approvals.answer(event.requestId, allow, extra);
  };

  // Slots live in a folder under the data folder, which lets tests list that folder to see whether
  // a run gave its slot back.
  const slots = createMachineSlots({
    dir: join(data, "agy-slots"),
    files,
    isAlive: processes.isAlive,
  });
  // Only antigravity is held to the machine's slots; the other two start without waiting.
  const plain: Adapters = {
    claude: world.adapter("claude"),
    codex: world.adapter("codex"),
    antigravity: withMachineSlots(world.adapter("antigravity"), slots),
  };
  // Fills in a label and a fixed creation time around the world's account, so the result is the
  // same in every test run.
  const profile = async (id: string) => ({
    ...(await world.deps.profiles.get(id)),
    label: id,
    createdAt: "2026-01-01T00:00:00.000Z",
  });
  // Stands for "not known" twice: no model set in the tool, and no list of supported efforts.
  const nothing = () => Promise.resolve(null);
  const models = { profiles: { get: profile }, log, cliModel: nothing, supportedEfforts: nothing };
  const chosen = withProfileModels(plain, models);
  // The tap asks for an account's folder by id, which goes through `profile` and so to the world's
  // accounts.
  const tap = { folderOf: async (id: string) => (await profile(id)).folder, log };
  const adapters: Adapters = {
    claude: tapContext(chosen.claude, "claude", tap),
    codex: tapContext(chosen.codex, "codex", tap),
    antigravity: tapContext(chosen.antigravity, "antigravity", tap),
  };

  const script = join(import.meta.dirname, "..", "..", "approval", "approver.mjs");
  const deps = {
    adapters,
    appFolder: ".workbench",
    preset: () => Promise.resolve(preset),
    approvals,
    // The approver runs under the same Node binary as the tests, so it doesn't depend on what PATH
    // finds.
    approvalScript: () => ({ exe: process.execPath, script }),
    agyAsks: agyTestedCheck(new Set(["1.5.22"]), () => adapters.antigravity.version(), log),
    // The runner speaks of `cwd`, the bridge of `projectRoot`; the other fields of the request
    // pass through unchanged.
    newBridge: ({ cwd, ...request }: { cwd: string; runId: string; rulesRoot: string }) =>
      createApprovalBridge({
        ...request,
        projectRoot: cwd,
        pipePath: (token) => approvalPipePath("workbench.test", token),
        log,
        home: world.root,
        tempDirs: defaultTempDirs({}, world.root),
        preset: () => Promise.resolve(preset),
        rules,
        // The bridge isn't made to wait here: `ask` runs on by itself and delivers the decision
        // through the registry.
        emit: (event) => void ask(event),
      }),
    memory: { files, processes, log },
    log,
  };
  let runs = 0;
  return {
    asked,
    start: (options: RunOptions): RunHandle => {
      // Counted up once per start and kept in a constant, so the runner gets the same id, `run-1`
      // for the first run, however often it asks.
      const runId = `run-${++runs}`;
      return projectRunner(deps, { root: world.project }, () => runId).start(options);
    },
  };
}
