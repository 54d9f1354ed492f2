import type { RunEvent } from "./run-events.ts";

const PYTHON_TOKEN = /^(?:python|python3|py|pip)[\d.]*$/i;

/** Whether a command line starts Python, however its path is written. */
function isPythonCommand(line: string): boolean {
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
