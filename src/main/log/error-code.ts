/** The code of a system error or of one of ours, such as "ENOENT"; "unknown" for an error without one. */
export function errorCode(error: unknown): string {
  const code: unknown = (error as { readonly code?: unknown } | null | undefined)?.code;
  return typeof code === "string" && code !== "" ? code : "unknown";
}

export function isMissing(error: unknown): boolean {
  return errorCode(error) === "ENOENT";
}
