import { createContext, use, type ReactNode } from "react";
import { createTranslator, type Translator } from "./translator.ts";

const TextContext = createContext<Translator>(createTranslator({}));

/** Makes a translator the one of everything below it. */
export function TextProvider({ t, children }: { readonly t: Translator; children: ReactNode }) {
  return <TextContext value={t}>{children}</TextContext>;
}

export function useT(): Translator {
  return use(TextContext);
}
