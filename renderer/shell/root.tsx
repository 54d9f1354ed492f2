/*
 * Asks the bridge for the brand and the locale side by side, then hands both to AppShell. The
 * outcome is one Loaded value that goes from loading to failed or ready, and that value alone
 * picks what is drawn. One failed answer is enough for failed, since the shell needs both.
 */
import { useEffect, useState } from "react";
import { AppShell } from "./app-shell.tsx";
import type { BrandInfo } from "@app/shared/ipc/app";
import type { PageBridge } from "../foundation/page-bridge.ts";
import type { Screens } from "../navigation/screen.ts";
import { createTranslator, type Translator } from "../foundation/translator.ts";

type Loaded =
  | { readonly kind: "loading" }
  | { readonly kind: "failed" }
  | { readonly kind: "ready"; readonly brand: BrandInfo; readonly t: Translator };

export interface RootProps {
  readonly bridge: PageBridge;
  readonly screens: Screens;
}

/** Shows nothing until the brand and the texts are there: nobody should see the page change its face. */
export function Root({ bridge, screens }: RootProps) {
  const [loaded, setLoaded] = useState<Loaded>({ kind: "loading" });

  useEffect(() => {
    // The cleanup clears this flag. Answers that arrive after an unmount or a change of bridge
    // then touch neither the document nor the state.
    let current = true;
    void (async () => {
      const [brand, locale] = await Promise.all([
        bridge.invoke("app.brand", {}),
        bridge.invoke("app.locale", {}),
      ]);
      if (!current) return;
      if (!brand.ok || !locale.ok) return setLoaded({ kind: "failed" });
      document.title = brand.data.productName;
      document.documentElement.lang = locale.data.locale;
      // A key without a text is reported over the bridge; nothing waits for that call.
      const t = createTranslator(locale.data.messages, (key) => {
        void bridge.invoke("app.reportMissingKey", { key });
      });
      setLoaded({ kind: "ready", brand: brand.data, t });
    })();
    return () => {
      current = false;
    };
  }, [bridge]);

  switch (loaded.kind) {
    case "loading":
      return null;
    case "failed":
      return <p role="alert">errors.unknown</p>; // the texts are what failed to come
    case "ready":
      return <AppShell bridge={bridge} brand={loaded.brand} t={loaded.t} screens={screens} />;
  }
}
