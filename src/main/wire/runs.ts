import { existsSync } from "node:fs";
import { languageName } from "@app/core/prompt/preamble";
import type { RunnerDeps } from "../headless/agents/start-run.ts";
import { agyTestedCheck } from "../headless/agents/steps/permissions.ts";
import type { Agents } from "./agents.ts";
import type { Approvals } from "./approvals.ts";
import type { Core } from "./core.ts";
import { noCompany } from "./stand-ins.ts";

/** The versions of Antigravity that we have seen ask for permission soundly. */
const TESTED_AGY: ReadonlySet<string> = new Set(["1.5.21", "1.5.22"]);

/** What every run of the AI in a project starts from, whoever asks for it. */
export function wireRuns(core: Core, { adapters, runs }: Agents, approvals: Approvals): RunnerDeps {
  const { appFolder, brand, inProgram, lock, log } = core;
  return {
    ...runs,
    adapters,
    appFolder,
    preset: approvals.preset,
    approvals: approvals.bridges,
    newBridge: approvals.newBridge,
    approvalScript() {
      const script = inProgram("approval", "approver.mjs");
      return existsSync(script) ? { exe: process.execPath, script } : null;
    },
    agyAsks: agyTestedCheck(TESTED_AGY, () => adapters.antigravity.version(), log),
    preamble: { language: languageName(brand.defaultLocale), brandVoice: noCompany.brandVoice },
    memory: lock,
    log,
  };
}
