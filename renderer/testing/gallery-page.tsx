import "../styles/styles.css";
import "./gallery.css";
import { CSPProvider } from "@base-ui/react/csp-provider";
import { createRoot } from "react-dom/client";
import { TextProvider } from "../foundation/text.tsx";
import { createTranslator } from "../foundation/translator.ts";
import { useBrandTokens } from "../shell/brand-tokens.ts";
import { Gallery, GALLERY_TEXTS } from "./gallery.tsx";
import { testBrand, testMessages } from "./scripted-bridge.ts";

const t = createTranslator({ ...testMessages, ...GALLERY_TEXTS });

function GalleryPage() {
  useBrandTokens(testBrand.colors);
  return (
    <CSPProvider disableStyleElements>
      <TextProvider t={t}>
        <Gallery />
      </TextProvider>
    </CSPProvider>
  );
}

createRoot(document.getElementById("root")!).render(<GalleryPage />);
