import type { Env } from "./port.ts";

/** A variable's value; Windows finds it whatever the case of its name. */
export function getEnv(env: Env, name: string): string | null {
  const exact = env[name];
  if (exact !== undefined) return exact;
  const wanted = name.toLowerCase();
  for (const key of Object.keys(env))
    if (key.toLowerCase() === wanted && env[key] !== undefined) return env[key];
  return null;
}

/** All that a child on Windows gets of the system's own environment. */
const ENV_ALLOWLIST = [
  "SystemRoot",
  "PATH",
  "PATHEXT",
  "USERPROFILE",
  "HOME",
  "APPDATA",
  "LOCALAPPDATA",
  "TEMP",
  "TMP",
  "ComSpec",
  "NUMBER_OF_PROCESSORS",
  "PROCESSOR_ARCHITECTURE",
  "OS",
] as const;

const FIXED_CHILD_ENV = { PYTHONUTF8: "1", PYTHONIOENCODING: "utf-8" } as const;

/** Keys and settings of the AI tools: a child gets them only from the profile it runs for. */
const IMPLICIT_DENY = /^(?:CLAUDECODE$|CLAUDE_CODE_|ANTHROPIC_|OPENAI_|GEMINI_|GOOGLE_)/i;

/** A child's whole environment; what the caller adds wins, whatever the case of its name. */
export function buildChildEnv(
  env: Env,
  extra: Readonly<Record<string, string>> = {},
  allowlist: readonly string[] = ENV_ALLOWLIST,
): Record<string, string> {
  const replaced = new Set(Object.keys(extra).map((name) => name.toLowerCase()));
  const child: Record<string, string> = {};
  for (const name of allowlist) {
    if (IMPLICIT_DENY.test(name) || replaced.has(name.toLowerCase())) continue;
    const value = getEnv(env, name);
    if (value !== null) child[name] = value;
  }
  for (const [name, value] of Object.entries(FIXED_CHILD_ENV))
    if (!replaced.has(name.toLowerCase())) child[name] = value;
  return { ...child, ...extra };
}
