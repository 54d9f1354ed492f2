/*
 * Builds the standing answer rules of a run as newline-joined lines: a fixed heading, the reply
 * language and the file link rule, then the brand voice and the project's rules where they hold
 * text. Both of these are cleaned and cut before they are judged empty, so a blank one takes its
 * introducing line with it.
 */
import { cutCodePoints } from "@app/shared/text-length";
import { applyBrandVoiceSection, cleanBrandVoice, plainLineBreaks } from "./brand-voice.ts";

export const PROJECT_RULES_MAX = 4_000;

export const PREAMBLE_HEADING = "Answer rules (set by the app for every run):";
export const FILE_LINK_RULE =
  '- Name a project file as a Markdown link with its path relative to the project folder, e.g. [Quote](quotes/quote.pdf). The user opens it by clicking the name or in the "Tep" tab.';
const VOICE_LINE =
  "- Follow this brand voice in every text you write for the user's business (names, how to address people, tone, prices to quote):";
const RULES_LINE = "- Follow the project's own rules below in everything you do in this project:";

/**
 * A locale without an entry is told by its own code, so "fr" stays "fr".
 */
const LANGUAGES: Readonly<Record<string, string>> = { vi: "Vietnamese", en: "English" };

/** The English name of a locale's language. */
export const languageName = (locale: string): string =>
  Object.hasOwn(LANGUAGES, locale) ? LANGUAGES[locale]! : locale;

/** An instruction file's own text, without the section that the app keeps in it. */
export function cleanProjectRules(file: string | null): string {
  // An empty voice makes applyBrandVoiceSection take the marked section out, so a voice kept in
  // the file isn't told a second time as a project rule.
  const own = file === null ? null : applyBrandVoiceSection(file, "");
  // Trimming first keeps blank edges from using up the limit; the second trim drops white space
  // that the cut may leave at the end.
  return cutCodePoints(plainLineBreaks(own ?? "").trim(), PROJECT_RULES_MAX).trim();
}

/** What every answer keeps to: the language, how files are named, the business's voice, the project's rules. */
export function buildPreamble(input: {
  readonly language: string;
  readonly brandVoice: string;
  readonly projectRules?: string | null;
}): string {
  const { language } = input;
  const voice = cleanBrandVoice(input.brandVoice);
  const rules = cleanProjectRules(input.projectRules ?? null);
  return [
    PREAMBLE_HEADING,
    `- Write every reply to the user in ${language}, including the short message after you saved a file, unless the user clearly writes in another language. Text you write for the user's customers is in ${language} too unless the user asks for another language.`,
    FILE_LINK_RULE,
    ...(voice === "" ? [] : [VOICE_LINE, voice]),
    ...(rules === "" ? [] : [RULES_LINE, rules]),
  ].join("\n");
}
