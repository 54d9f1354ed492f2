import type { RunHandle } from "@app/shared/runs/adapter";
import type { RunEvent } from "@app/shared/runs/run-events";
import type { AgentRunner } from "./runner.ts";

const PYTHON_TOKEN = /^(?:python|python3|py|pip)[\d.]*$/i;

/** Whether a command line starts Python, however its path is written. */
export function isPythonCommand(line: string): boolean {
  const [, double, single, bare = ""] = /^(?:"([^"]*)"|'([^']*)'|(\S*))/.exec(line.trim()) ?? [];
  const name = (double ?? single ?? bare).replace(/^.*[\\/]/s, "").replace(/\.exe$/i, "");
  return PYTHON_TOKEN.test(name);
}

/** Notices, over the events of one run, when a Python command fails. */
export function createPythonFailureTracker(): { observe(event: RunEvent): boolean } {
  let command: string | null = null;
  return {
    observe(event) {
      if (event.type === "tool_call") command = event.kind === "command" ? event.target : null;
      if (event.type !== "tool_result") return false;
      const failed = !event.ok && command !== null && isPythonCommand(command);
      command = null;
      return failed;
    },
  };
}

/** The runner, which also tells of each failed Python command: perhaps there is no Python. */
export function withPythonHint(runner: AgentRunner, onFailure: () => void): AgentRunner {
  return {
    ...runner,
    start(options) {
      const run = runner.start(options);
      return {
        [Symbol.asyncIterator]: () => watched(run, onFailure),
        interrupt: () => run.interrupt(),
      };
    },
  };
}

async function* watched(run: RunHandle, onFailure: () => void): AsyncGenerator<RunEvent> {
  const tracker = createPythonFailureTracker();
  for await (const event of run) {
    if (tracker.observe(event)) onFailure();
    yield event;
  }
}
