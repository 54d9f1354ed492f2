import { z } from "zod";

/** What a schema says about itself to the store; it never changes what passes. */
export interface SchemaMarks {
  /** On a list: an element that fails its check is set aside instead of refusing the file. */
  readonly elements?: "tolerant";
  /** On an alternative of such a list's elements: what an entry of this kind does to permissions. */
  readonly effect?: "grant" | "deny";
}

export const schemaMarks = z.registry<SchemaMarks>();
