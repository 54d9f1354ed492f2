import { ipcErrorKey } from "../../../foundation/ipc-error-key.ts";
import { readImageFiles } from "../../../foundation/read-image-files.ts";
import type { ChatCore } from "../chat-core.ts";

/** What one request can carry, in base64. */
const ATTACHMENT_MAX = 14_000_000;

/** The files that go with the next message. */
export function createChatAttachments({ bridge, store, change, projectId }: ChatCore) {
  let attaching: Promise<unknown> = Promise.resolve();

  async function addAttachment(fileName: string, dataBase64: string): Promise<void> {
    if (dataBase64 === "" || dataBase64.length > ATTACHMENT_MAX)
      return change({ errorKey: "ui.chat.attachTooLarge" });
    const answer = await bridge.invoke("chat.attach", { projectId, fileName, dataBase64 });
    if (!answer.ok) return change({ errorKey: ipcErrorKey(answer.error) });
    change({ attachments: [...store.get().attachments, answer.data.ref] });
  }

  async function add(picked: readonly File[]): Promise<void> {
    change({ errorKey: undefined, errorBy: undefined, errorDetail: undefined });
    const files = await readImageFiles(picked, true).catch(() => undefined);
    // A file of a cloud folder may not be on the computer yet.
    if (!files) return change({ errorKey: "ui.chat.attachUnreadable" });
    for (const { name, dataBase64 } of files) await addAttachment(name, dataBase64);
    if (files.length < picked.length) change({ errorKey: "chat.error.not_image" });
  }

  return {
    /** Adds what can be sent, and says so when some of it can't. */
    attachFiles(picked: readonly File[]): Promise<void> {
      const added = add(picked);
      attaching = Promise.allSettled([attaching, added]);
      return added;
    },
    /** Waits for the files that are being read. */
    attached: () => attaching,
    removeAttachment: (ref: string) =>
      change({ attachments: store.get().attachments.filter((other) => other !== ref) }),
  };
}
