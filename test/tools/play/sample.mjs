// The smallest value that a JSON schema accepts, for runs that must end with a structured answer.
export function sample(schema, root = schema) {
  // References are looked up from `root`, which is why each nested call hands it on:
  // "#/$defs/Step" becomes `root.$defs.Step`, and a bare "#" gives the root itself.
  if (schema.$ref) {
    const path = schema.$ref.replace(/^#\//, "").split("/").filter(Boolean);
    return sample(
      path.reduce((at, key) => at[key], root),
      root,
    );
  }
  // Tested with `in`, so that a constant of false, 0 or null counts too.
  if ("const" in schema) return schema.const;
  if (schema.enum) return schema.enum[0];
  const choice = schema.anyOf ?? schema.oneOf;
  if (choice) return sample(choice[0], root);
  if (schema.allOf) return Object.assign({}, ...schema.allOf.map((part) => sample(part, root)));
  const type = [schema.type].flat()[0] ?? (schema.properties ? "object" : "null");
  switch (type) {
    case "object":
      // Optional keys are left out, which also ends the recursion where a schema refers to itself
      // through one.
      return Object.fromEntries(
        (schema.required ?? []).map((key) => [key, sample(schema.properties?.[key] ?? {}, root)]),
      );
    case "array":
      return Array.from({ length: schema.minItems ?? 0 }, () => sample(schema.items ?? {}, root));
    case "string":
      return "Sample".padEnd(schema.minLength ?? 0, ".").slice(0, schema.maxLength ?? 200);
    case "integer":
    case "number":
      // An `exclusiveMinimum` of 4 gives 5; with no lower bound at all, -1 + 1 gives 0.
      return schema.minimum ?? (schema.exclusiveMinimum ?? -1) + 1;
    case "boolean":
      return true;
    default:
      return null;
  }
}
