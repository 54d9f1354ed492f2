import type { z } from "zod";
import type { PathSegments } from "./row.ts";

type Schema = z.core.$ZodType;

/** Stands in for a schema that is wrapped too often to be looked into. */
const OPAQUE = Symbol("opaque");
type Node = Schema | typeof OPAQUE;

/** How a schema knows a member: by its name, not at all, or perhaps as data. */
type Hold = { readonly below: Node } | "none" | "opaque";

const MAX_WRAPPERS = 32;
const INDEX = /^(?:0|[1-9]\d*)$/;

/** Kinds of values that have no members. */
const LEAF: ReadonlySet<string> = new Set([
  "string",
  "number",
  "boolean",
  "null",
  "literal",
  "enum",
  "bigint",
  "date",
  "undefined",
  "void",
  "never",
  "nan",
  "symbol",
  "template_literal",
]);

const defOf = (schema: Schema) => (schema as z.core.$ZodTypes)._zod.def;

/** The schema inside a wrapper such as "optional", or null when the schema wraps none. */
export function innerSchema(schema: Schema): Schema | null {
  const def = defOf(schema);
  if (def.type === "lazy") return def.getter();
  return "innerType" in def ? (def.innerType as Schema) : null;
}

function open(node: Node, depth = 0): readonly Node[] {
  if (node === OPAQUE || depth > MAX_WRAPPERS) return [OPAQUE];
  const openAll = (nodes: readonly Node[]) => nodes.flatMap((inner) => open(inner, depth + 1));
  const inner = innerSchema(node);
  if (inner) return openAll([inner]);
  const def = defOf(node);
  if (def.type === "union") return openAll(def.options);
  if (def.type === "intersection") return openAll([def.left, def.right]);
  if (def.type === "pipe") return openAll([def.in, def.out]);
  return [node];
}

function hold(node: Node, key: string): Hold {
  if (node === OPAQUE) return "opaque";
  const def = defOf(node);
  if (def.type === "object") {
    if (Object.hasOwn(def.shape, key)) return { below: def.shape[key]! };
    return def.catchall ? "opaque" : "none";
  }
  if (def.type === "array") return INDEX.test(key) ? { below: def.element } : "none";
  if (def.type === "tuple") {
    const below = INDEX.test(key) ? (def.items[Number(key)] ?? def.rest) : null;
    return below ? { below } : "none";
  }
  return LEAF.has(def.type) ? "none" : "opaque";
}

/**
 * A place in a document, written so that it can be logged: the keys that the schema names, and "*"
 * from the first key on that may be somebody's data.
 */
export function safePath(schema: Schema, segments: PathSegments): string {
  const written: string[] = [];
  let inPlay: readonly Node[] = [schema];
  for (const segment of segments) {
    const key = String(segment);
    const holds = inPlay.flatMap((node) => open(node)).map((node) => hold(node, key));
    const below = holds.flatMap<Node>((held) => (typeof held === "object" ? [held.below] : []));
    if (below.length === 0 || holds.includes("opaque")) break;
    written.push(key);
    inPlay = below;
  }
  return [...written, ...segments.slice(written.length).map(() => "*")].join(".");
}
