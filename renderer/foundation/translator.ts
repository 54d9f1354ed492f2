/**
 * Builds functions that look up a message by key and fill its `{name}` holes from the given
 * variables. A key without a message is returned itself and reported once per translator; a hole
 * without a variable stays as written.
 */
export type TextVars = Readonly<Record<string, string | number>>;
export type Translator = (key: string, vars?: TextVars) => string;

/** The key under which a missing text is reported: variants by kind of business count as one. */
function reportedKey(key: string): string {
  const plain = key.startsWith("app.stage.") ? key.replace(/\.(service|digital|goods)$/, "") : key;
  // `ui.kind.goods.hint` becomes `ui.kind.choice.hint`; without the ending, `$1` is empty.
  return plain.replace(/^ui\.kind\.(?:service|digital|goods)(\.hint)?$/, "ui.kind.choice$1");
}

export function createTranslator(
  messages: Readonly<Record<string, string>>,
  onMissing: (key: string) => void = () => {},
): Translator {
  const reported = new Set<string>();
  return (key, vars) => {
    if (!Object.hasOwn(messages, key)) {
      const report = reportedKey(key);
      if (!reported.has(report)) {
        reported.add(report);
        onMissing(report);
      }
      return key;
    }
    const text = messages[key]!;
    if (!vars) return text;
    return text.replace(/\{(\w+)\}/g, (hole, name: string) =>
      Object.hasOwn(vars, name) ? String(vars[name]) : hole,
    );
  };
}
