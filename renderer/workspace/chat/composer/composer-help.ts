import type { ChatCore } from "../chat-core.ts";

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
