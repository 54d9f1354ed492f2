/** The AI tools' own names of their tools. */
export const SHELL_TOOLS: ReadonlySet<string> = new Set(["Bash", "PowerShell"]);
export const READ_TOOLS: ReadonlySet<string> = new Set(["Read", "Glob", "Grep"]);
export const PATH_TOOLS: ReadonlySet<string> = new Set([
  ...READ_TOOLS,
  "Edit",
  "Write",
  "MultiEdit",
  "NotebookEdit",
]);
export const NO_RISK_TOOLS: ReadonlySet<string> = new Set([
  "TodoWrite",
  "Task",
  "Agent",
  "BashOutput",
  "TaskOutput",
  "KillShell",
  "TaskStop",
  "ToolSearch",
]);
export const ASK_USER_QUESTION = "AskUserQuestion";
export const PLAN_TOOL = "ExitPlanMode";

export const LOGGED_TOOLS: ReadonlySet<string> = new Set([
  ...SHELL_TOOLS,
  ...PATH_TOOLS,
  ...NO_RISK_TOOLS,
  "WebFetch",
  "WebSearch",
  ASK_USER_QUESTION,
]);

/** Names of outside tool servers are the user's own business, not the log's. */
export const loggedTool = (tool: string): string => (LOGGED_TOOLS.has(tool) ? tool : "other");
