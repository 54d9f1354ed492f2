import { join } from "node:path";
import { parseRecord, recordOf } from "@app/shared/foreign-json";

/** An e-mail address as a tool tells it, or null: the one way by which addresses come in. */
export const readable = (email: unknown): string | null =>
  typeof email === "string" && email.trim() !== "" ? email.trim() : null;

export const agyLogPath = (home: string): string =>
  join(home, ".gemini", "antigravity-cli", "cli.log");

/** The address in the signed token of a Codex login. Whose token it is, is all that is asked of it. */
export function emailFromCodexAuth(text: string): string | null {
  const { id_token: token } = recordOf(parseRecord(text)?.tokens);
  if (typeof token !== "string") return null;
  const payload = Buffer.from(token.split(".")[1] ?? "", "base64url").toString("utf8");
  return readable(parseRecord(payload)?.email);
}

/** Antigravity has no login file: its log names the account of each login. */
export function emailFromAgyLog(text: string): string | null {
  const logins = text.matchAll(/applyAuthResult: email=([^\s,]+),/g);
  return readable(Array.from(logins).at(-1)?.[1]);
}
