/*
 * Reads what a tool's status command left behind and reduces it to logged in, logged out or
 * unknown. A caller picks the reader from `AUTH_READERS` by provider and hands it the exit code
 * with both output texts. A login needs exit code 0 and matching output, a logout needs its own
 * positive sign, and whatever is left stays unknown. The last function works on paths alone and
 * reads no file.
 */
import { join } from "node:path";
import * as antigravity from "@app/core/parsers/antigravity";
import { listOf, parseRecord, recordOf } from "@app/shared/foreign-json";
import type { AuthStatus } from "@app/shared/runs/adapter";
import type { ProviderId } from "@app/shared/runs/run-events";

export interface ToolResult {
  readonly code: number | null;
  readonly stdout: string;
  readonly stderr: string;
}

/** Fields of the answer that the tool has named. */
const named = (fields: Readonly<Record<string, unknown>>): Partial<AuthStatus> =>
  Object.fromEntries(
    Object.entries(fields).filter(([, value]) => typeof value === "string" && value !== ""),
  );

/**
 * Other types pass through unchanged, because `named` drops whatever isn't a string.
 */
const trimmed = (value: unknown): unknown => (typeof value === "string" ? value.trim() : value);

function claudeAuth({ code, stdout }: ToolResult): AuthStatus {
  const answer = parseRecord(stdout);
  if (code === 0 && answer?.loggedIn === true)
    return {
      state: "logged_in",
      ...named({
        email: trimmed(answer.email),
        plan: answer.subscriptionType,
        mode: answer.authMethod,
      }),
    };
  // Exit code 1 with unreadable output stays unknown; only an explicit `loggedIn: false` beside it
  // is a logout.
  return { state: code === 1 && answer?.loggedIn === false ? "logged_out" : "unknown" };
}

function codexAuth({ code, stdout, stderr }: ToolResult): AuthStatus {
  const text = `${stdout}\n${stderr}`;
  const login = /logged in using(.*)/i.exec(text);
  // The dot stops at the line's end, so "Logged in using X" gives mode "X". With nothing after
  // "using" the text is empty and `named` leaves the mode out.
  if (code === 0 && login) return { state: "logged_in", ...named({ mode: login[1]?.trim() }) };
  if (code === 0 && /api key configured/i.test(text))
    return { state: "logged_in", mode: "API key" };
  return { state: code === 1 && /not logged in/i.test(text) ? "logged_out" : "unknown" };
}

function agyAuth({ code, stdout, stderr }: ToolResult): AuthStatus {
  const answer = parseRecord(stdout);
  const { groups } = recordOf(recordOf(answer?.command).data);
  if (code === 0 && answer?.status === "SUCCESS" && answer.num_turns === 0 && listOf(groups).length)
    return { state: "logged_in" };
  // The parser gets no output lines, only the end of the run. A null exit code goes in as -1, so
  // that it can't pass for a success.
  const end = antigravity.createParser().end(code ?? -1, stderr);
  const refused = end.some((event) => event.type === "error" && event.category === "auth");
  return { state: refused ? "logged_out" : "unknown" };
}

export const AUTH_READERS: Readonly<Record<ProviderId, (result: ToolResult) => AuthStatus>> = {
  claude: claudeAuth,
  codex: codexAuth,
  antigravity: agyAuth,
};

/** Where Codex keeps the login of an account; null when no folder is known. */
export function codexAuthPath(
  profile: { readonly folder?: string },
  env: { readonly CODEX_HOME?: string; readonly home?: string },
): string | null {
  // `||` instead of `??`: a folder of blanks trims to an empty text and must fall through to
  // CODEX_HOME, then to the home folder.
  const named = profile.folder?.trim() || env.CODEX_HOME?.trim();
  const home = env.home?.trim();
  const folder = named || (home && join(home, ".codex"));
  return folder ? join(folder, "auth.json") : null;
}
