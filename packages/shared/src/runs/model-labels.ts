import type { Guard } from "../ipc/guard-kit.ts";
import type { BrandModel } from "../ipc/app.ts";

const MODEL_NAME = /^[A-Za-z0-9][A-Za-z0-9._:/@[\]-]{0,99}$/;
/** A name that may stand in a tool's arguments. */
export const isRunModelName: Guard<string> = (value): value is string =>
  typeof value === "string" && MODEL_NAME.test(value.trim());
export const runModelName = isRunModelName;

type Choices = readonly BrandModel[];

/** A model of Claude Code, with or without the day on which it was made. */
const CLAUDE_ID = /^claude-([a-z]+)-(\d+)-(\d+)(?:-\d{8})?$/;
const FAMILIES: ReadonlySet<string> = new Set(["opus", "sonnet", "haiku", "fable"]);

const named = (choices: Choices, id: string): BrandModel | null =>
  choices.find((choice) => choice.id === id) ?? null;

/** The choice that a model belongs to; a dated model belongs to the one without a date. */
export function modelEntry(choices: Choices, id: string): BrandModel | null {
  const entry = named(choices, id);
  const [, family = "", major, minor] = CLAUDE_ID.exec(id) ?? [];
  if (entry || !FAMILIES.has(family)) return entry;
  return named(choices, `claude-${family}-${major}-${minor}`);
}

/** How people know the model: "claude-opus-5-5-20261101" is "Opus 5.5". */
export function modelLabel(choices: Choices, id: string): string {
  const entry = modelEntry(choices, id);
  if (entry) return entry.label;
  const [, family = "", major, minor] = CLAUDE_ID.exec(id) ?? [];
  if (!FAMILIES.has(family)) return id;
  return `${family.charAt(0).toUpperCase()}${family.slice(1)} ${major}.${minor}`;
}

export function modelDefaultEffort(choices: Choices, id: string): string | null {
  const family = CLAUDE_ID.exec(id)?.[1];
  return (
    modelEntry(choices, id)?.defaultEffort ??
    (family === undefined ? null : (named(choices, family)?.defaultEffort ?? null))
  );
}
