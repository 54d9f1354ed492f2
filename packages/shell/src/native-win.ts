/*
 * Provides the `Native` operations on Windows by calling system libraries through koffi. Types are
 * registered first, then the functions whose prototypes name them, and the returned object closes
 * over both. Calls that may wait, such as message boxes, opening and trashing, go through `beside`
 * and leave the event loop free, while encryption, window search and flashing run in place. The
 * pickers take another way: `pick` finds the owner window and `runPicker` starts a second process
 * that shows the dialog and prints the path.
 */
import { spawn } from "node:child_process";
import { createRequire } from "node:module";
import type koffiModule from "koffi";
import type { FileFilter, Native } from "./native.ts";
import { pickerScript, type PickerRequest } from "./picker-win.ts";

const require = createRequire(import.meta.url);

const CRYPTPROTECT_UI_FORBIDDEN = 1;
const MB_ICON = { error: 0x10, warning: 0x30 };
const MB_SETFOREGROUND = 0x10000;
/** Buttons by their number, and what each system button answers, from left to right. */
const MB_BUTTONS = [
  { type: 0, answers: [1] },
  { type: 4, answers: [6, 7] },
  { type: 3, answers: [6, 7, 2] },
];
const FO_DELETE = 3;
/** To the recycle bin, without a question, but with a warning where there is no bin. */
const FOF_TRASH = 0x40 | 0x10 | 0x4 | 0x400 | 0x4000;
const FLASH_UNTIL_SEEN = 3 | 12;

/** Windows itself, called directly. */
export function windowsNative(): Native {
  // Loaded here, for the other systems have no use for it.
  const koffi = require("koffi") as typeof koffiModule;
  const user32 = koffi.load("user32.dll");
  const shell32 = koffi.load("shell32.dll");
  const crypt32 = koffi.load("crypt32.dll");
  const kernel32 = koffi.load("kernel32.dll");

  koffi.struct("DATA_BLOB", { cbData: "uint32_t", pbData: "uint8_t *" });
  koffi.struct("FLASHWINFO", {
    cbSize: "uint32_t",
    hwnd: "void *",
    dwFlags: "uint32_t",
    uCount: "uint32_t",
    dwTimeout: "uint32_t",
  });
  // koffi lays the fields out in this order, so it must match the Windows structure; the flags of
  // `FOF_TRASH` come to 0x4454 and fit the 16 bits.
  koffi.struct("SHFILEOPSTRUCTW", {
    hwnd: "void *",
    wFunc: "uint32_t",
    pFrom: "const uint8_t *",
    pTo: "const uint8_t *",
    fFlags: "uint16_t",
    fAnyOperationsAborted: "int",
    hNameMappings: "void *",
    lpszProgressTitle: "void *",
  });
  koffi.proto("int __stdcall WNDENUMPROC(void *hwnd, intptr_t param)");

  // The second parameter is a description going in for one function and coming out for the other;
  // `void *` fits both, as `crypt` passes null.
  const protectFunction = (name: string) =>
    crypt32.func(
      `int __stdcall ${name}(DATA_BLOB *in, void *text, void *entropy, void *reserved, void *prompt, uint32_t flags, _Out_ DATA_BLOB *out)`,
    );
  const cryptProtect = protectFunction("CryptProtectData");
  const cryptUnprotect = protectFunction("CryptUnprotectData");
  const localFree = kernel32.func("void * __stdcall LocalFree(void *memory)");
  const messageBox = user32.func(
    "int __stdcall MessageBoxW(void *owner, str16 text, str16 title, uint32_t type)",
  );
  const shellExecute = shell32.func(
    "intptr_t __stdcall ShellExecuteW(void *owner, str16 verb, str16 file, str16 args, str16 folder, int show)",
  );
  const fileOperation = shell32.func(
    "int __stdcall SHFileOperationW(_Inout_ SHFILEOPSTRUCTW *operation)",
  );
  const enumWindows = user32.func("int __stdcall EnumWindows(WNDENUMPROC *visit, intptr_t param)");
  const windowProcess = user32.func(
    "uint32_t __stdcall GetWindowThreadProcessId(void *hwnd, _Out_ uint32_t *pid)",
  );
  const isVisible = user32.func("int __stdcall IsWindowVisible(void *hwnd)");
  const flashWindow = user32.func("int __stdcall FlashWindowEx(FLASHWINFO *info)");

  /** Calls that wait for the user or the disk run beside the event loop. */
  function beside(call: { async: (...args: never[]) => void }, ...args: unknown[]) {
    return new Promise<number>((resolve, reject) => {
      const done = (error: Error | null, answer: number) =>
        error ? reject(error) : resolve(Number(answer));
      call.async(...([...args, done] as never[]));
    });
  }

  function crypt(call: typeof cryptProtect, bytes: Uint8Array): Uint8Array {
    const out = { cbData: 0, pbData: null };
    const data = { cbData: bytes.length, pbData: bytes };
    if (!call(data, null, null, null, null, CRYPTPROTECT_UI_FORBIDDEN, out))
      throw new Error("Windows could not protect or read the secret");
    // Windows allocates the output, so it is copied into a new array before `localFree`; after
    // that the pointer is dead.
    const answer = Uint8Array.from(koffi.decode(out.pbData, "uint8_t", out.cbData) as number[]);
    localFree(out.pbData);
    return answer;
  }

  // Finds a visible top-level window of the process, or null. `enumWindows` calls back before it
  // returns, so `found` is set by then; an answer of 1 goes on, 0 stops.
  function windowOf(pid: number): unknown {
    let found: unknown = null;
    enumWindows((hwnd: unknown) => {
      const owner = [0];
      windowProcess(hwnd, owner);
      if (owner[0] !== pid || !isVisible(hwnd)) return 1;
      found = hwnd;
      return 0; // no need to look further
    }, 0);
    return found;
  }

  const pick = (request: Omit<PickerRequest, "owner">, pid: number | undefined) => {
    const owner = pid === undefined ? null : windowOf(pid);
    // The request travels as JSON, which cannot hold a BigInt, so the address goes as text; a
    // window handle keeps its meaning in another process of the same desktop.
    return runPicker({ ...request, owner: owner ? String(koffi.address(owner)) : "0" });
  };

  async function execute(file: string): Promise<string> {
    const answer = await beside(shellExecute, null, "open", file, null, null, 1);
    // `ShellExecuteW` reports success by a number above 32; an answer of 2 gives "Windows could
    // not open it (2)".
    return answer > 32 ? "" : `Windows could not open it (${answer})`;
  }

  return {
    async errorBox(title, text) {
      await beside(messageBox, null, text, title || " ", MB_ICON.error | MB_SETFOREGROUND);
    },

    async messageBox({ kind, title, text, buttons, defaultId, cancelId }) {
      // Two buttons pick index 1; no buttons pick index -1, which is `undefined`, so nothing is
      // shown and `cancelId` is the answer.
      const set = MB_BUTTONS[Math.min(buttons.length, MB_BUTTONS.length) - 1];
      if (!set) return cancelId;
      // The system's buttons have their own labels, in their own language: numbers tell which is which.
      const legend = buttons.map((label, index) => `${index + 1}. ${label}`).join("\n");
      // The default button sits in the bits from 8 up: a `defaultId` of 1 adds 0x100, the second
      // button. A three-button warning then comes to 0x10133.
      const type = set.type | MB_ICON[kind] | MB_SETFOREGROUND | (defaultId << 8);
      const whole = buttons.length > 1 ? `${text}\n\n${legend}` : text;
      const answer = await beside(messageBox, null, whole, title || " ", type);
      // Zero is no button but a failed call, and must be caught before the lookup would turn it
      // into `cancelId`.
      if (answer === 0) throw new Error("Windows could not show the question");
      const pressed = set.answers.indexOf(answer);
      return pressed < 0 ? cancelId : pressed;
    },

    pickFolder: (pid) => pick({ folder: true }, pid),
    pickFile: (filter: FileFilter, pid) => pick({ folder: false, filter }, pid),

    async openExternal(url) {
      const problem = await execute(url);
      if (problem) throw new Error(problem);
    },

    openPath: execute,

    showInFolder(target) {
      spawn("explorer.exe", [`/select,"${target}"`], {
        stdio: "ignore",
        windowsVerbatimArguments: true, // its own way of quoting
      }).on("error", () => {}); // no file manager: nothing to show it in
    },

    async trash(target) {
      const operation = {
        hwnd: null,
        wFunc: FO_DELETE,
        pFrom: Buffer.from(`${target}\0\0`, "utf16le"), // a list of paths ends in an empty one
        pTo: null,
        fFlags: FOF_TRASH,
        fAnyOperationsAborted: 0,
        hNameMappings: null,
        lpszProgressTitle: null,
      };
      const answer = await beside(fileOperation, operation);
      // The call can answer 0 although the operation was called off, so the flag that Windows
      // writes back into `operation` counts too.
      if (answer !== 0 || operation.fAnyOperationsAborted)
        throw new Error(`The recycle bin did not take it (${answer})`);
    },

    flash(pid, on) {
      const hwnd = windowOf(pid);
      if (!hwnd) return;
      // Flags of 0 stop the flashing.
      const dwFlags = on ? FLASH_UNTIL_SEEN : 0;
      flashWindow({ cbSize: koffi.sizeof("FLASHWINFO"), hwnd, dwFlags, uCount: 0, dwTimeout: 0 });
    },

    protect: (bytes) => crypt(cryptProtect, bytes),
    unprotect: (bytes) => crypt(cryptUnprotect, bytes),
  };
}

/** The dialog blocks whoever opens it, so a process of its own does. */
function runPicker(request: PickerRequest): Promise<string | null> {
  // Under `-e` the last two become `process.argv[1]` and `[2]`, the order that `pickerScript`
  // reads. koffi's path is resolved here, since the child would search from its working directory.
  const args = ["-e", pickerScript, require.resolve("koffi"), JSON.stringify(request)];
  const child = spawn(process.execPath, args, {
    stdio: ["ignore", "pipe", "ignore"],
    windowsHide: true,
  });
  let text = "";
  child.stdout.setEncoding("utf8").on("data", (part: string) => (text += part));
  return new Promise((resolve, reject) => {
    child.on("error", reject);
    // The error stream is ignored, so the exit code alone tells of a failure inside the script;
    // code 0 without text means no choice and gives null.
    child.on("close", (code) =>
      code === 0 ? resolve(text || null) : reject(new Error("The picker did not open")),
    );
  });
}
