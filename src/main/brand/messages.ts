/** The text of a key, its holes filled; the key itself when nobody has a text for it. */
export type Messages = (key: string, vars?: Readonly<Record<string, string | number>>) => string;

/** The texts of what the main process itself writes. The first bundle that holds a key tells it. */
export function createMessages(
  bundles: readonly Readonly<Record<string, string>>[],
  onMissing?: (key: string) => void,
): Messages {
  return (key, vars = {}) => {
    const text = bundles.find((bundle) => Object.hasOwn(bundle, key))?.[key];
    if (text === undefined) {
      onMissing?.(key);
      return key;
    }
    return text.replace(/\{(\w+)\}/g, (hole, name: string) =>
      Object.hasOwn(vars, name) ? String(vars[name]) : hole,
    );
  };
}
