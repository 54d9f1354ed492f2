import type { ChatCommand } from "@app/shared/ipc/chat";
import type { ProviderId } from "@app/shared/runs/run-events";
import type { ChatCore } from "../chat-core.ts";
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

/** What the composer offers while somebody types: the AI's commands and the project's files. */
export function createComposerHelp({ bridge, store, change, place, projectId }: ChatCore) {
  let searches = 0;
  return {
    async loadCommands(): Promise<void> {
      const { profileId } = store.get();
      if (profileId === undefined) return;
      const answer = await bridge.invoke("chat.commands", { projectId, profileId });
      if (answer.ok) change({ commands: { profileId, list: answer.data.commands } });
    },
    /** Without a query the list goes. */
    async findFiles(query?: string): Promise<void> {
      const search = (searches += 1);
      if (store.get().files) change({ files: undefined });
      if (query === undefined) return;
      const answer = await bridge.invoke("chat.files", { ...place, query });
      if (answer.ok && search === searches) change({ files: { query, list: answer.data.files } });
    },
  };
}
