/*
 * Answers folder listings and file reads from the seed, which can also make them fail.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import { FakeBridgeError } from "../fake-bridge-error.ts";
import type { World } from "../world.ts";

export function filesAnswers({ seed: { files = {} } }: World): Handlers<"files"> {
  return {
    "files.list"({ path }) {
      // An unknown folder is an error, except the root "", which is then simply empty.
      const entries = files.dirs?.[path];
      if (!entries && path !== "") throw new FakeBridgeError("failed", "ui.files.error.list");
      return { entries: entries ?? [], cut: false };
    },
    "files.read"({ path }) {
      // A path without a seeded entry reads as an empty text file. An entry that is a plain string
      // is the error key to fail with.
      const file = files.reads?.[path] ?? { kind: "text", text: "", truncated: false };
      if (typeof file === "string") throw new FakeBridgeError("failed", file);
      return file;
    },
    "files.openExternal"() {
      if (files.openFails) throw new FakeBridgeError("failed", files.openFails);
      return { opened: true };
    },
  };
}
