import path from "node:path";
import type { ChatHistoryLine } from "@app/shared/persisted/files/chat-history";
import type { SettingsFile } from "@app/shared/persisted/files/settings";

/** Contents of many lengths, each of which tells whether it is whole. */
const body = (n: number) => `${n}:${"đ".repeat((n * 7_919) % 60_000)}:${n}`;

export const contentOf = (n: number): string => body(n);

export const settingsOf = (n: number): SettingsFile => ({
  version: 1,
  preset: "safe",
  workspaceDir: body(n),
});

export const lineOf = (n: number): ChatHistoryLine => ({
  v: 1,
  at: "2026-03-02T08:15:00.000Z",
  type: "text",
  runId: "r1",
  text: body(n),
});

export const historyOf = (dir: string): string => path.join(dir, "chats", "p1", "t1.jsonl");

/** The number that a content was made of, or null when it is not whole. */
export function numberOf(content: string): number | null {
  const n = Number.parseInt(content, 10);
  return content === body(n) ? n : null;
}
