/** The texts as they ship, and how to ask for many at once. */
import { readFileSync } from "node:fs";
import path from "node:path";
import { createTranslator, type TextVars } from "@app/renderer/foundation/translator";

export const root = path.resolve(import.meta.dirname, "../..");
const texts = (file: string): Readonly<Record<string, string>> =>
  JSON.parse(readFileSync(path.join(root, file), "utf8"));

export const vi = texts("brand/locales/vi.json");
export const en = texts("brand/locales/en.json");
/** The written reports of a team are Vietnamese only. */
export const reports = texts("team/locales/vi.json");

/** A key's beginning, what it goes on with, and what its text may hold. */
export type Composed = readonly [
  prefix: string,
  ids: readonly (string | number)[],
  vars?: TextVars,
];

export const ends = (ids: readonly string[], ...tails: readonly string[]) =>
  ids.flatMap((id) => tails.map((tail) => `${id}.${tail}`));

/** The keys without a text, and the texts that ask for more than they are given. */
export function faults(messages: Readonly<Record<string, string>>, asked: readonly Composed[]) {
  const t = createTranslator(messages);
  return asked.flatMap(([prefix, ids, vars]) =>
    ids
      .map((id) => `${prefix}${id}`)
      .filter((key) => !Object.hasOwn(messages, key) || /\{\w+\}/.test(t(key, vars))),
  );
}
