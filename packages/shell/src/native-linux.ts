/*
 * Provides the `Native` operations on Linux by starting desktop command-line tools, and protects
 * secrets with AES-GCM from Node's crypto. The tools go through `run`, which collects output and
 * exit code; a non-zero code is an ordinary result there, while a program that cannot be started
 * rejects. The callers decide what a code means: cancelled, failed or a reason to try something
 * else. `protect` and `unprotect` share a key file that is made on first use and read again on
 * each call.
 */
import { spawn } from "node:child_process";
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import path from "node:path";
import { pathToFileURL } from "node:url";
import type { Native } from "./native.ts";

/** Where the pickers begin. */
const HOME = `--filename=${homedir()}/`;

const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
/** A program that opened well may go on running; one that fails says so sooner. */
const OPEN_MS = 3_000;

/** The usual tools of a Linux desktop. The key of protected storage lies in `folder`. */
export function linuxNative(folder: string): Native {
  const keyFile = path.join(folder, "shell.key");

  return {
    async errorBox(title, text) {
      console.error(title ? `${title}: ${text}` : text);
      const box = zenity(["--error", "--no-markup", `--title=${title || " "}`, `--text=${text}`]);
      await box.catch(() => {}); // without zenity, the line above has said it
    },

    async messageBox({ title, text, buttons, cancelId }) {
      if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY)
        throw new Error("There is no screen to ask on"); // zenity's own failure looks like a "cancel"
      // Its last row of buttons answers with the label on standard output.
      const extra = buttons.map((label) => `--extra-button=${label}`);
      const { output } = await zenity([
        "--question",
        "--switch",
        "--no-markup",
        `--title=${title || " "}`,
        `--text=${text}`,
        ...extra,
      ]);
      // With the buttons "Save" and "Discard", the output "Discard" gives 1; a closed box prints
      // no label, so -1 becomes `cancelId`.
      const pressed = buttons.indexOf(output);
      return pressed < 0 ? cancelId : pressed;
    },

    async pickFolder() {
      const { code, output } = await zenity(["--file-selection", "--directory", HOME]);
      return code === 0 && output ? output : null;
    },

    async pickFile({ name, extensions }) {
      const patterns = extensions.flatMap((ending) => [`*.${ending}`, `*.${ending.toUpperCase()}`]);
      const filter = `--file-filter=${name} | ${patterns.join(" ")}`;
      const { code, output } = await zenity(["--file-selection", HOME, filter]);
      return code === 0 && output ? output : null;
    },

    async openExternal(url) {
      const problem = await open(url);
      if (problem) throw new Error(problem);
    },

    openPath: (target) => open(path.resolve(target)),

    showInFolder(target) {
      // An apostrophe survives `pathToFileURL` and would end the quoted text early, so `it's` is
      // sent as `it%27s`.
      const items = `['${pathToFileURL(target).href.replaceAll("'", "%27")}']`;
      const method = "org.freedesktop.FileManager1.ShowItems";
      const call = ["call", "--session", "--dest", "org.freedesktop.FileManager1", "--object-path"];
      void run("gdbus", [...call, "/org/freedesktop/FileManager1", "--method", method, items, ""])
        .then(({ code }) => (code === 0 ? "" : open(path.dirname(target))))
        .catch(() => open(path.dirname(target)));
    },

    async trash(target) {
      const { code, errors } = await run("gio", ["trash", "--", target]);
      if (code !== 0) throw new Error(errors || "The trash did not take it");
    },

    flash: () => {}, // the window managers do it for windows that ask for attention themselves

    protect(bytes) {
      // A nonce must not repeat under one key in GCM, so each call draws a new one.
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv("aes-256-gcm", ownKey(keyFile), nonce);
      const body = Buffer.concat([cipher.update(bytes), cipher.final()]);
      // The tag exists only after `final()`, hence the order above; 5 bytes of input become 12 +
      // 16 + 5 = 33.
      return Buffer.concat([nonce, cipher.getAuthTag(), body]);
    },

    unprotect(bytes) {
      const nonce = bytes.subarray(0, NONCE_BYTES);
      const tag = bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES);
      const cipher = createDecipheriv("aes-256-gcm", ownKey(keyFile), nonce, {
        authTagLength: TAG_BYTES,
      });
      // With the tag set, `final()` throws when the key differs or a byte was changed, so wrong
      // plaintext is not returned.
      cipher.setAuthTag(tag);
      return Buffer.concat([
        cipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES)),
        cipher.final(),
      ]);
    },
  };
}

/**
 * Makes the key file if there is none, then reads it. The `wx` flag refuses an existing file, for
 * a new key would make all that was protected before unreadable.
 */
function ownKey(file: string): Buffer {
  try {
    mkdirSync(path.dirname(file), { recursive: true, mode: 0o700 });
    writeFileSync(file, randomBytes(KEY_BYTES), { flag: "wx", mode: 0o600 });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error; // the key is there
  }
  const key = readFileSync(file);
  if (key.length !== KEY_BYTES) throw new Error("The key of the protected storage is damaged");
  return key;
}

interface Outcome {
  readonly code: number | null;
  readonly output: string;
  readonly errors: string;
}

/**
 * With `limitMs`, a child still running by then counts as a success with code 0 and goes on; its
 * later `close` changes nothing, as a promise settles once.
 */
function run(command: string, args: readonly string[], limitMs?: number): Promise<Outcome> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { stdio: ["ignore", "pipe", "pipe"] });
    const text = { output: "", errors: "" };
    child.stdout.setEncoding("utf8").on("data", (part: string) => (text.output += part));
    child.stderr.setEncoding("utf8").on("data", (part: string) => (text.errors += part));
    const trimmed = () => ({ output: text.output.trimEnd(), errors: text.errors.trim() });
    const limit =
      limitMs === undefined
        ? undefined
        : setTimeout(() => {
            child.unref();
            resolve({ code: 0, ...trimmed() });
          }, limitMs);
    child.on("error", reject);
    // `close` comes after both streams have ended, so the text is complete; a child ended by a
    // signal gives null, which differs from the 0 of success.
    child.on("close", (code) => {
      clearTimeout(limit);
      resolve({ code, ...trimmed() });
    });
  });
}

/**
 * Gives an empty text on success and a reason otherwise, and does not reject: a missing `xdg-open`
 * becomes its error message, and exit code 3 with no error text becomes "xdg-open ended with 3".
 */
async function open(target: string): Promise<string> {
  try {
    const { code, errors } = await run("xdg-open", [target], OPEN_MS);
    return code === 0 ? "" : errors || `xdg-open ended with ${code}`;
  } catch (error) {
    return error instanceof Error ? error.message : String(error);
  }
}

function zenity(args: readonly string[]): Promise<Outcome> {
  return run("zenity", args);
}
