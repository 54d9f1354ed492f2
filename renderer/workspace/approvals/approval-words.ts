import type { ApprovalItem } from "./approvals-state.ts";

/** Ready words, or the key of a text. */
export type Headline =
  | { readonly text: string }
  | { readonly key: string; readonly vars?: Readonly<Record<string, string>> };

const EDIT_TOOLS: ReadonlySet<string> = new Set(["Edit", "Write", "MultiEdit", "NotebookEdit"]);

/** What the AI wants, in one line. */
export function approvalHeadline(item: ApprovalItem): Headline {
  const ready = item.headline?.trim();
  if (ready) return { text: ready };
  if (item.class === "unknown")
    return { key: "ui.approval.headline.unknown", vars: { tool: item.tool } };
  const edits = item.class === "inside" && EDIT_TOOLS.has(item.tool);
  return { key: `ui.approval.headline.${edits ? "edit" : item.class}` };
}

/** How far it reaches, where that can be said. */
export function approvalPlaceKey(item: ApprovalItem): string | undefined {
  switch (item.class) {
    case "write_temp":
      return "ui.approval.place.temp";
    case "inside":
    case "install":
    case "read_out":
    case "write_out":
    case "secret":
    case "history":
      return `ui.approval.place.${item.inside ? "inside" : "outside"}`;
    case "local":
    case "web":
    case "unknown":
    case "send":
      return undefined;
  }
}

const WITH_NOTE: readonly string[] = ["write_out", "secret", "send", "history"];

/** What can't be taken back, or may be lost. */
export const approvalNoteKey = (item: ApprovalItem): string | undefined =>
  WITH_NOTE.includes(item.class) ? `ui.approval.note.${item.class}` : undefined;

/** The end of a path, by which people know a folder. */
export function shortFolder(path: string): string {
  const parts = path.split(/[\\/]+/).filter(Boolean);
  if (parts.length <= 1) return path;
  return parts.slice(-2).join(path.includes("\\") ? "\\" : "/");
}

/** What "don't ask again" would cover. Without a value it is the project itself. */
export function rememberRow({
  remember,
  inside,
}: ApprovalItem):
  | { readonly key: string; readonly slot: "prefix" | "folder"; readonly value?: string }
  | undefined {
  if (!remember) return undefined;
  const { kind, value } = remember;
  const key = `ui.approval.remember.${kind}`;
  if (kind === "prefix") return { key, slot: kind, value };
  return { key, slot: "folder", ...(!inside && { value: shortFolder(value) }) };
}

const PREVIEW_LINES = 3;
const PREVIEW_CHARS = 240;

export function targetPreview(target: string): { readonly text: string; readonly more: boolean } {
  const lines = target.split(/\r?\n/);
  return {
    text: lines.slice(0, PREVIEW_LINES).join("\n"),
    more: lines.length > PREVIEW_LINES || target.length > PREVIEW_CHARS,
  };
}
