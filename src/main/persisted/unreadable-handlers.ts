import { basename, dirname } from "node:path";
import type { UnreadableFileView } from "@app/shared/ipc/app";
import { errorCode } from "../log/error-code.ts";
import { unreadableFiles, unreadableLog } from "./unreadable-files.ts";
import type { UnreadableFile } from "./unreadable-files.ts";

/** As many as an answer may carry. */
const SHOWN_MAX = 1_000;

/** The page's list of damaged files. It gets names and ids; the paths stay here. */
export function createUnreadableHandlers(ports: {
  /** True when the folder was opened. */
  readonly openPath: (dir: string) => Promise<boolean>;
}) {
  return {
    "app.unreadable": () => ({ files: unreadableFiles().slice(0, SHOWN_MAX).map(viewOf) }),

    "app.openUnreadableFolder": async ({ id }: { readonly id: number }) => {
      const entry = unreadableFiles().find((known) => known.id === id);
      if (!entry) return { opened: false };
      try {
        return { opened: await ports.openPath(dirname(entry.file)) };
      } catch (error) {
        unreadableLog()?.warn("unreadable_open_failed", { id, code: errorCode(error) });
        return { opened: false };
      }
    },
  };
}

function viewOf({ id, file, reason }: UnreadableFile): UnreadableFileView {
  const dir = dirname(file);
  // The root of a drive has no name of its own.
  const folder = basename(dir) || dir.replaceAll(/[\\/]/g, "");
  return { id, name: basename(file), folder, reason };
}
