import { readFile } from "node:fs/promises";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { Guard } from "@app/shared/ipc/guard-kit";
import { isMissing } from "../../log/error-code.ts";

/**
 * A small JSON file, or the fallback itself when there is none. A damaged file is refused and never
 * touched; `damaged` hears of it first.
 */
export async function readJson<T>(
  file: string,
  fallback: T,
  guard: Guard<T>,
  damaged?: (reason: "not_json" | "shape") => void,
): Promise<T> {
  let text: string;
  try {
    text = await readFile(file, "utf8");
  } catch (error) {
    if (isMissing(error)) return fallback;
    throw error;
  }
  const parsed = parse(text);
  if (parsed && guard(parsed.value)) return parsed.value;
  damaged?.(parsed ? "shape" : "not_json");
  throw new IpcHandlerError("failed", "errors.unknown");
}

function parse(text: string): { readonly value: unknown } | null {
  try {
    return { value: JSON.parse(text) };
  } catch {
    return null; // Told by the caller, who knows the file.
  }
}
