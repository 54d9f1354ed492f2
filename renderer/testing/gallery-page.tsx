/*
 * Mounts the gallery as a page of its own, with the real brand colours and Vietnamese texts but no
 * bridge.
 */
import "../styles/styles.css";
import "./gallery.css";
import { CSPProvider } from "@base-ui/react/csp-provider";
import { createRoot } from "react-dom/client";
import { REAL_BRAND, REAL_MESSAGES } from "../dev-bridge/worlds/brand.ts";
import { TextProvider } from "../foundation/text.tsx";
import { createTranslator } from "../foundation/translator.ts";
import { useBrandTokens } from "../shell/brand-tokens.ts";
import { Gallery, GALLERY_TEXTS } from "./gallery.tsx";

/**
 * The gallery's texts come last, so they win where both have the same key.
 */
const t = createTranslator({ ...REAL_MESSAGES.vi, ...GALLERY_TEXTS });

function GalleryPage() {
  useBrandTokens(REAL_BRAND.colors);
  return (
    <CSPProvider disableStyleElements>
      <TextProvider t={t}>
        <Gallery />
      </TextProvider>
    </CSPProvider>
  );
}

// Needs an element with the id "root" in the page.
createRoot(document.getElementById("root")!).render(<GalleryPage />);
