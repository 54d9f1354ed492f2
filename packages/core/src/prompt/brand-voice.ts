import { cutCodePoints } from "@app/shared/text-length";

export const BRAND_VOICE_MAX = 2_000;

/** What the AI tools read by themselves in a project, also when the user starts them elsewhere. */
export const VOICE_FILES = ["CLAUDE.md", "AGENTS.md"] as const;

const BEGIN = "<!-- app:brand-voice:begin -->";
const END = "<!-- app:brand-voice:end -->";
const HEADING = "## Brand voice (kept by the app; change it in the company profile)";

export const plainLineBreaks = (text: string): string => text.replace(/\r\n?/g, "\n");

/** The brand voice as it is stored and told: it can't hold the marks of its own section. */
export function cleanBrandVoice(text: string): string {
  let clean = text;
  // Taking one marker out can join the halves of another.
  while (clean.includes(BEGIN) || clean.includes(END))
    clean = clean.replaceAll(BEGIN, "").replaceAll(END, "");
  return cutCodePoints(plainLineBreaks(clean).trim(), BRAND_VOICE_MAX).trim();
}

/** The first proper pair of markers; markers without a partner are the user's text. */
function findSection(file: string): { readonly from: number; readonly to: number } | null {
  for (let end = file.indexOf(END); end >= 0; end = file.indexOf(END, end + END.length)) {
    const from = end < BEGIN.length ? -1 : file.lastIndexOf(BEGIN, end - BEGIN.length);
    if (from >= 0) return { from, to: end + END.length };
  }
  return null;
}

/**
 * An instruction file with this brand voice in its marked section, or without a section for an empty
 * one. Null when a missing file stays missing.
 */
export function applyBrandVoiceSection(file: string | null, text: string): string | null {
  const voice = cleanBrandVoice(text);
  const section = voice === "" ? "" : `${BEGIN}\n${HEADING}\n\n${voice}\n${END}\n`;
  if (file === null) return section || null;
  const found = findSection(file);
  if (!found) {
    if (section === "" || file === "") return file + section;
    return `${file}${file.endsWith("\n") ? "\n" : "\n\n"}${section}`;
  }
  const before = file.slice(0, found.from);
  const after = file.slice(found.to).replace(/^\r?\n/, "");
  if (section !== "") return before + section + after;
  const head = before.replace(/[\r\n]+$/, "");
  const tail = after.replace(/^[\r\n]+/, "");
  if (head === "") return tail;
  return tail === "" ? `${head}\n` : `${head}\n\n${tail}`;
}
