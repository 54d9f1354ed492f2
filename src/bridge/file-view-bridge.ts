/*
 * Narrows the shell's port to what the file viewer needs. The page registers a listener, says that
 * it is ready, receives one file and reports how it went. Only the first listener counts, and only
 * the first file message reaches it, reduced to checked fields.
 */
import type { ShellPort } from "@app/shell/shell";

export interface ViewerFile {
  readonly ext: string;
  readonly bytes: Uint8Array;
  readonly labels: Readonly<Record<string, string>>;
}

/** All that the file viewer's page knows: one file in, one word out. */
export interface FileViewBridge {
  onFile(listener: (file: ViewerFile) => void): void;
  ready(): void;
  done(result: unknown): void;
}

/**
 * Arrays pass too, so each field still needs its own check.
 */
const isFields = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === "object" && value !== null;

/** The viewer's own texts, and no others. */
export function viewerLabels(value: unknown): Record<string, string> {
  const labels: Record<string, string> = {};
  if (isFields(value))
    for (const [key, text] of Object.entries(value))
      if (key.startsWith("ui.files.") && typeof text === "string") labels[key] = text;
  return labels;
}

export function createFileViewBridge(port: ShellPort): FileViewBridge {
  let taken = false;
  const tell = (channel: string, result?: "ok" | "damaged") =>
    void port.request(channel, result).catch(() => {}); // a main process that is gone needs no word
  return Object.freeze<FileViewBridge>({
    onFile(listener) {
      if (taken) return;
      taken = true;
      let received = false;
      port.onMessage((channel, payload) => {
        if (channel !== "file-view:file" || received) return;
        // Set before the checks, so a malformed first message also uses up the one chance.
        received = true;
        const { ext, bytes, labels } = isFields(payload) ? payload : {};
        if (typeof ext !== "string" || !(bytes instanceof Uint8Array)) return;
        // The page gets its own copy of the bytes, apart from the sender's.
        listener({ ext, bytes: bytes.slice(), labels: viewerLabels(labels) });
      });
    },
    ready: () => tell("file-view:ready"),
    done: (result) => tell("file-view:done", result === "ok" ? "ok" : "damaged"),
  });
}
