import type { SpawnHandle } from "@app/platform/port";
import { parseRecord } from "@app/shared/foreign-json";
import type { RunProfile } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";
import { CLI_IDS } from "@app/shared/runs/tool-facts";
import { within } from "@app/shared/time-limit";
import type { ToolResult } from "./auth-readers.ts";
import type { AdapterDeps } from "./deps.ts";
import { profileEnv } from "./profile-env.ts";
import { CODEX_WINDOWS_SANDBOX_MXC } from "./run-args.ts";
import { ToolProcess, logKillFailure } from "./tool-process.ts";

const TOOL_TIMEOUT_MS = 30_000;
const CODEX_RATE_LIMITS_TIMEOUT_MS = 10_000;
const CODEX_SANDBOX_PROBE_MS = 20_000;

export const AUTH_STATUS_ARGS: Readonly<Record<ProviderId, readonly string[]>> = {
  claude: ["auth", "status"],
  codex: ["login", "status"],
  antigravity: ["-p", "/usage", "--output-format", "json"],
};

/** Asks for the usage without a model's turn: no tools, and a command that the tool answers itself. */
const CLAUDE_USAGE_ARGS: readonly string[] = [
  "-p",
  "--model",
  "haiku",
  "--output-format",
  "stream-json",
  "--verbose",
  "--max-turns",
  "1",
  "--tools",
  "",
];
const CODEX_APP_SERVER_ARGS: readonly string[] = ["app-server"];

interface ToolInput {
  /** Closed at once without it. */
  readonly stdin?: string;
  readonly keepStdinOpen?: boolean;
  readonly timeoutMs?: number;
  /** The line that answers the question: the tool is ended there, and its exit code not awaited. */
  readonly stopAt?: (line: string) => boolean;
}

/**
 * Runs one short command of a tool. Null when the tool is missing, can't be started or takes too
 * long; the answer never waits for a process that can't be ended.
 */
async function runWithStdin(
  provider: ProviderId,
  args: readonly string[],
  env: Readonly<Record<string, string>>,
  input: ToolInput,
  deps: AdapterDeps,
): Promise<ToolResult | null> {
  const exe = deps.platform.resolveCli(CLI_IDS[provider]);
  if (exe === null) return null;
  const command = args[0] ?? "";
  const spawnFailed = (): null => {
    deps.log.warn("adapters.spawn_failed", { provider, command });
    return null;
  };
  const { stdin, keepStdinOpen, timeoutMs, stopAt } = input;
  let child: SpawnHandle;
  try {
    child = deps.platform.spawn({
      exe,
      args,
      cwd: deps.toolCwd,
      env,
      ...(stdin !== undefined && { stdin }),
      ...(keepStdinOpen && { keepStdinOpen }),
    });
  } catch {
    return spawnFailed();
  }
  const tool = new ToolProcess(child, (error) => logKillFailure(deps.log, provider, error));
  const lines: string[] = [];
  const read = async (): Promise<number | null> => {
    for await (const line of tool.lines()) {
      lines.push(line);
      if (stopAt?.(line)) return null;
    }
    return tool.exitCode();
  };
  const limitMs = timeoutMs ?? deps.toolTimeoutMs ?? TOOL_TIMEOUT_MS;
  try {
    const code = await within(read(), limitMs, () => "late" as const);
    const timedOut = code === "late";
    const exitCode = timedOut ? null : code;
    deps.log.info("adapters.tool_command", { provider, command, exitCode, timedOut });
    return timedOut ? null : { code, stdout: lines.join("\n"), stderr: child.stderr() };
  } catch {
    return spawnFailed();
  } finally {
    tool.closeLogged();
  }
}

export const runToolCommand = (
  provider: ProviderId,
  args: readonly string[],
  env: Readonly<Record<string, string>>,
  deps: AdapterDeps,
): Promise<ToolResult | null> => runWithStdin(provider, args, env, {}, deps);

const outputOf = (result: ToolResult | null): string | null =>
  result?.code === 0 ? result.stdout : null;

export async function readAgyUsage(profile: RunProfile, deps: AdapterDeps): Promise<string | null> {
  const { env } = await profileEnv("antigravity", profile.id, deps);
  return outputOf(await runToolCommand("antigravity", AUTH_STATUS_ARGS.antigravity, env, deps));
}

/** Stream JSON: whoever reads it checks that it has cost no turn. */
export async function readClaudeUsage(
  profile: RunProfile,
  deps: AdapterDeps,
): Promise<string | null> {
  const { env } = await profileEnv("claude", profile.id, deps);
  const input = { stdin: "/usage\n" };
  return outputOf(await runWithStdin("claude", CLAUDE_USAGE_ARGS, env, input, deps));
}

const RATE_LIMITS_QUESTION = [
  { id: 1, method: "initialize", params: { clientInfo: { name: "app", version: "0.0.0" } } },
  { method: "initialized" },
  { id: 2, method: "account/rateLimits/read", params: null },
]
  .map((message) => `${JSON.stringify(message)}\n`)
  .join("");

const isRateLimitsAnswer = (line: string): boolean => parseRecord(line)?.id === 2;

/** The output of Codex's app server up to its answer. It answers only while its input stays open. */
export async function readCodexRateLimits(
  profile: RunProfile,
  deps: AdapterDeps,
  timeoutMs = CODEX_RATE_LIMITS_TIMEOUT_MS,
): Promise<string | null> {
  const { env } = await profileEnv("codex", profile.id, deps);
  const input = {
    stdin: RATE_LIMITS_QUESTION,
    keepStdinOpen: true,
    stopAt: isRateLimitsAnswer,
    timeoutMs,
  };
  const result = await runWithStdin("codex", CODEX_APP_SERVER_ARGS, env, input, deps);
  return result?.stdout.split("\n").some(isRateLimitsAnswer) ? result.stdout : null;
}

/**
 * Has Codex write "probe.txt" in the folder, inside its stronger Windows sandbox; costs no quota.
 * Answers the exit code, or null when there is none.
 */
export async function probeCodexSandbox(
  profile: RunProfile,
  dir: string,
  deps: AdapterDeps,
  timeoutMs = CODEX_SANDBOX_PROBE_MS,
): Promise<number | null> {
  const { env } = await profileEnv("codex", profile.id, deps);
  const write = ["powershell", "-NoProfile", "-Command", "Set-Content probe.txt ok"];
  const place = ["-c", CODEX_WINDOWS_SANDBOX_MXC, "sandbox", "-P", ":workspace", "-C", dir];
  const input = { stdin: "", timeoutMs };
  const result = await runWithStdin("codex", [...place, ...write], env, input, deps);
  return result?.code ?? null;
}
