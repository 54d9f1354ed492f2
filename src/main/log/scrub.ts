const MAX_MESSAGE = 300;

/** Published beginnings of API keys, access tokens and signed web tokens. */
const TOKEN_PREFIXES = ["sk-", "ghp_", "gho_", "github_pat_", "xoxb-", "xoxp-", "AKIA", "eyJ"];

/** In this order: a path goes before what only looks like a token inside it. */
const REPLACEMENTS: readonly (readonly [RegExp, string])[] = [
  [/(?<![A-Za-z0-9])[A-Za-z]:[\\/][^"'<>|*?\r\n]*/g, "<path>"],
  [/\\\\[^"'<>|*?\r\n]+/g, "<path>"],
  [/(?<![A-Za-z0-9<])\/[^\s"'<>|*?]*/g, "<path>"],
  [/[^\s@<>"']+@[^\s@<>"']+\.[A-Za-z]{2,}/g, "<email>"],
  [new RegExp(`\\b(?:${TOKEN_PREFIXES.join("|")})[A-Za-z0-9_+/=-]{10,}`, "g"), "<secret>"],
  [/[A-Za-z0-9_+/=-]{32,}/g, "<secret>"],
  [/[^\P{Cc}\u0080-\u009f]/gu, " "],
];

/** Takes paths, addresses and keys out of a text that is about to be logged, and bounds it. */
export function scrubErrorText(text: string): string {
  let clean = text;
  for (const [pattern, stand] of REPLACEMENTS) clean = clean.replace(pattern, stand);
  return Array.from(clean).slice(0, MAX_MESSAGE).join("");
}
