/** What every hidden PowerShell is started with, before its script. */
export const SCRIPT_ARGS = ["-NoProfile", "-NonInteractive", "-Command"] as const;

/**
 * A text as PowerShell reads it back unchanged. Typographic single quotes end a text too, so they
 * are doubled like the plain one; nothing else has a meaning between single quotes.
 */
export const psQuote = (text: string): string => `'${text.replace(/['\u2018-\u201b]/g, "$&$&")}'`;

/** A script as "-EncodedCommand" takes it, which no quoting rule touches on the way. */
export const encodeCommand = (script: string): string =>
  Buffer.from(script, "utf16le").toString("base64");
