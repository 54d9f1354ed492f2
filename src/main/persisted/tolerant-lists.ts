import { isRecord } from "@app/shared/ipc/guard-kit";
import { schemaMarks } from "@app/shared/persisted/field-checks";
import type { PathSegments } from "@app/shared/persisted/row";
import { innerSchema } from "@app/shared/persisted/safe-path";
import { z } from "zod";

type Schema = z.core.$ZodType;

/** An element that fails its check, with its place, so that the next write can put it back. */
export interface SkippedElement {
  /** Where its list is. */
  readonly container: PathSegments;
  readonly at: number;
  readonly raw: unknown;
}

export interface ElementSplit {
  readonly doc: unknown;
  readonly skipped: readonly SkippedElement[];
  /** The first failing element that must not be passed over, as it may forbid something. */
  readonly hard: PathSegments | null;
}

const MAX_WRAPPERS = 32;

const defOf = (schema: Schema) => (schema as z.core.$ZodTypes)._zod.def;

function unwrap(start: Schema): { readonly schema: Schema; readonly tolerant: boolean } {
  let schema = start;
  let tolerant = false;
  for (let depth = 0; ; depth++) {
    tolerant ||= schemaMarks.get(schema)?.elements === "tolerant";
    const inner = depth < MAX_WRAPPERS ? innerSchema(schema) : null;
    if (!inner) return { schema, tolerant };
    schema = inner;
  }
}

/** Also holds a schema whose search still runs, so that one that contains itself ends. */
const known = new WeakMap<Schema, boolean>();

/** Whether a damaged element may be left out anywhere in a document of this schema. */
export function hasTolerant(start: Schema): boolean {
  const answer = known.get(start);
  if (answer !== undefined) return answer;
  known.set(start, false);
  const { schema, tolerant } = unwrap(start);
  const found = tolerant || childrenOf(schema).some(hasTolerant);
  known.set(start, found);
  return found;
}

function childrenOf(schema: Schema): readonly Schema[] {
  const def = defOf(schema);
  if (def.type === "object") return Object.values(def.shape);
  if (def.type === "array") return [def.element];
  return def.type === "record" ? [def.valueType] : [];
}

/** Takes the failing elements out of a copy of the document. */
export function splitElements(schema: Schema, document: unknown): ElementSplit {
  const skipped: SkippedElement[] = [];
  let hard: PathSegments | null = null;

  const walk = (start: Schema, value: unknown, path: PathSegments): unknown => {
    const { schema: node, tolerant } = unwrap(start);
    const def = defOf(node);
    if (def.type === "object" && isRecord(value)) {
      const members = Object.entries(value).map(([key, member]) => [
        key,
        Object.hasOwn(def.shape, key) ? walk(def.shape[key]!, member, [...path, key]) : member,
      ]);
      return Object.fromEntries(members);
    }
    if (def.type === "record" && isRecord(value)) {
      const members = Object.entries(value).map(([key, member]) => [
        key,
        walk(def.valueType, member, [...path, key]),
      ]);
      return Object.fromEntries(members);
    }
    if (def.type !== "array" || !Array.isArray(value)) return value;
    if (!tolerant) return value.map((element, at) => walk(def.element, element, [...path, at]));
    return value.filter((element, at) => {
      if (z.safeParse(def.element, element).success) return true;
      skipped.push({ container: path, at, raw: element });
      if (!hard && mustNotSkip(def.element, element)) hard = [...path, at];
      return false;
    });
  };

  return { doc: walk(schema, document, []), skipped, hard };
}

/** Leaving out an entry that forbids something would allow more than the person allowed. */
function mustNotSkip(elementSchema: Schema, element: unknown): boolean {
  const { schema } = unwrap(elementSchema);
  const def = defOf(schema);
  const options = (def.type === "union" ? def.options : [schema]).map((option) => {
    const { schema: inner } = unwrap(option);
    const effect = schemaMarks.get(option)?.effect ?? schemaMarks.get(inner)?.effect;
    return { effect, kind: kindOf(inner) };
  });
  if (!options.some(({ effect }) => effect === "deny")) return false;
  const kind = isRecord(element) ? element["kind"] : undefined;
  if (kind === undefined) return true;
  return !options.some((option) => option.effect === "grant" && option.kind === kind);
}

function kindOf(schema: Schema): unknown {
  const def = defOf(schema);
  const kind = def.type === "object" ? def.shape["kind"] : undefined;
  const kindDef = kind && defOf(kind);
  return kindDef?.type === "literal" ? kindDef.values[0] : undefined;
}

/** Puts the elements back at their places in a copy; those of a list that is gone go with it. */
export function restoreElements<T>(value: T, skipped: readonly SkippedElement[]): T {
  const copy = structuredClone(value);
  for (const { container, at, raw } of skipped.toSorted((one, other) => one.at - other.at)) {
    const list = container.reduce<unknown>(stepInto, copy);
    if (Array.isArray(list)) list.splice(at, 0, raw);
  }
  return copy;
}

function stepInto(value: unknown, step: string | number): unknown {
  if (typeof step === "number") return Array.isArray(value) ? value[step] : undefined;
  return isRecord(value) && Object.hasOwn(value, step) ? value[step] : undefined;
}
