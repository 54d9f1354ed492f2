/*
 * Shows the Windows file or folder dialog through COM, and exports that as script text for another
 * process. `pick` is turned into source by `toString`, so it can use only its arguments and the
 * runtime's globals. The script registers the `FILTER` type, runs `pick` on the JSON request and
 * writes the path to standard output; an empty text means that no path was obtained.
 */
import type koffiModule from "koffi";
import type { FileFilter } from "./native.ts";

export interface PickerRequest {
  readonly folder: boolean;
  readonly filter?: FileFilter;
  /** The address of the window that the dialog belongs to, "0" for none. */
  readonly owner: string;
}

type Koffi = typeof koffiModule;

/** Runs in a process of its own, as its own source text: it may use nothing from outside itself. */
function pick(koffi: Koffi, request: PickerRequest): string {
  const ole32 = koffi.load("ole32.dll");
  const CLSCTX_INPROC_SERVER = 1;
  const SIGDN_FILESYSPATH = 0x80058000;
  // Turns a GUID into its bytes in memory, where the first three groups are little-endian:
  // DC1C5A9C becomes 9C 5A 1C DC. `subarray` shares the memory, so `reverse` works in place.
  const guid = (text: string) => {
    const hex = text.replaceAll("-", "");
    const bytes = Buffer.from(hex, "hex");
    bytes.subarray(0, 4).reverse();
    bytes.subarray(4, 6).reverse();
    bytes.subarray(6, 8).reverse();
    return bytes;
  };
  const create = ole32.func(
    "int32_t __stdcall CoCreateInstance(const uint8_t *kind, void *outer, uint32_t context, const uint8_t *face, _Out_ void **made)",
  );
  const method = (name: string, parameters: string) =>
    koffi.proto(`int32_t __stdcall ${name}(void *self${parameters})`);
  const show = method("Show", ", intptr_t owner");
  const setFileTypes = method("SetFileTypes", ", uint32_t count, FILTER *filters");
  const setOptions = method("SetOptions", ", uint32_t options");
  const getResult = method("GetResult", ", _Out_ void **item");
  const getDisplayName = method("GetDisplayName", ", uint32_t form, _Out_ void **name");
  const call = (
    object: unknown,
    slot: number,
    type: ReturnType<Koffi["proto"]>,
    ...args: unknown[]
  ) => {
    // A COM object begins with a pointer to its table of methods; entries are 8 bytes wide, so
    // slot 9 lies at offset 72.
    const table = koffi.decode(object, "void *");
    return koffi.call(koffi.decode(table, slot * 8, "void *"), type, object, ...args) as number;
  };

  // COM must be started on this thread before an object is made.
  ole32.func("int32_t __stdcall CoInitializeEx(void *reserved, uint32_t model)")(null, 2);
  const dialog = [null];
  const failed = create(
    guid("DC1C5A9C-E88A-4DDE-A5A1-60F82A20AEF7"),
    null,
    CLSCTX_INPROC_SERVER,
    guid("D57C7288-D4AD-4768-BE02-9D969532D960"),
    dialog,
  );
  if (failed) throw new Error(`CoCreateInstance ${failed}`);
  call(dialog[0], 9, setOptions, 0x40 | 0x8 | (request.folder ? 0x20 : 0x1000));
  if (request.filter) {
    // The extensions "png" and "jpg" give one entry, `*.png;*.jpg`.
    const spec = request.filter.extensions.map((ending) => `*.${ending}`).join(";");
    call(dialog[0], 4, setFileTypes, 1, [{ name: request.filter.name, spec }]);
  }
  if (call(dialog[0], 3, show, Number(request.owner))) return ""; // cancelled
  const item = [null];
  const name = [null];
  if (call(dialog[0], 20, getResult, item)) return "";
  if (call(item[0], 5, getDisplayName, SIGDN_FILESYSPATH, name)) return "";
  // A length of -1 reads up to the closing zero.
  return koffi.decode(name[0], "char16_t", -1) as string;
}

export const pickerScript = `
const koffi = require(process.argv[1]);
koffi.struct("FILTER", { name: "str16", spec: "str16" });
process.stdout.write((${pick.toString()})(koffi, JSON.parse(process.argv[2])));
`;
