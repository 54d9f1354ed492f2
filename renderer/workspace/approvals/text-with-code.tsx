import type { ReactNode } from "react";
import type { Translator } from "../../foundation/translator.ts";

const MARKER = "\u0001";

/** A text with a command or folder in it, in plain words and as it is shown. */
export function textWithCode(
  t: Translator,
  key: string,
  slot: string,
  value: string,
): { readonly text: string; readonly content: ReactNode } {
  const [before = "", after = ""] = t(key, { [slot]: MARKER }).split(MARKER);
  return {
    text: `${before}${value}${after}`,
    content: (
      <>
        {before}
        <span className="mono">{value}</span>
        {after}
      </>
    ),
  };
}
