/** Draws a view as the window would: with the look, the brand's colours and the Vietnamese texts. */
import "../styles/styles.css";
import { CSPProvider } from "@base-ui/react/csp-provider";
import type { ReactNode } from "react";
import { render } from "vitest-browser-react";
import { REAL_BRAND, REAL_MESSAGES } from "../dev-bridge/worlds/brand.ts";
import { TextProvider } from "../foundation/text.tsx";
import { createTranslator } from "../foundation/translator.ts";
import { useBrandTokens } from "../shell/brand-tokens.ts";

/**
 * A component of its own, because a hook may run only while React renders; it puts no element
 * around the children.
 */
function Colours({ children }: { children: ReactNode }) {
  useBrandTokens(REAL_BRAND.colors);
  return children;
}

export function renderPage(view: ReactNode, texts: Readonly<Record<string, string>> = {}) {
  // Later keys win, so a text that a test passes in replaces the Vietnamese one under the same key
  // and leaves the rest as they are.
  const t = createTranslator({ ...REAL_MESSAGES.vi, ...texts });
  return render(view, {
    wrapper: ({ children }) => (
      <CSPProvider disableStyleElements>
        <TextProvider t={t}>
          <Colours>{children}</Colours>
        </TextProvider>
      </CSPProvider>
    ),
  });
}
