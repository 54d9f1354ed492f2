import type { ChatCommand } from "@app/shared/ipc/chat";
import type { ProviderId } from "@app/shared/runs/run-events";
import type { ChatState } from "../chat-state.ts";

/** The commands that a draft of only "/" and letters begins. */
export function slashMatches(
  text: string,
  commands: readonly ChatCommand[] = [],
): readonly ChatCommand[] {
  const begun = /^\/(\S*)$/.exec(text)?.[1]?.toLowerCase();
  if (begun === undefined) return [];
  return commands.filter(({ name }) => name.toLowerCase().startsWith(begun));
}

/** What stands after an at sign at the draft's end. */
export const mentionQuery = (text: string): string | undefined => /(?:^|\s)@(\S*)$/.exec(text)?.[1];

/** Only Claude reads an at sign as a file. */
export function insertMention(text: string, path: string, provider?: ProviderId): string {
  const start = text.replace(/@\S*$/, "");
  const name = path.includes(" ") ? `"${path}"` : path;
  return `${start}${provider === "claude" ? "@" : ""}${name} `;
}

export interface Suggestions {
  readonly kind: "slash" | "files";
  readonly rows: readonly ChatCommand[];
}

export function suggestionsFor(
  text: string,
  { commands, files, profileId }: Pick<ChatState, "commands" | "files" | "profileId">,
): Suggestions {
  const matches = commands?.profileId === profileId ? slashMatches(text, commands?.list) : [];
  if (matches.length > 0) return { kind: "slash", rows: matches };
  const found = files && files.query === mentionQuery(text) ? files.list : [];
  return { kind: "files", rows: found.map((name) => ({ name })) };
}
