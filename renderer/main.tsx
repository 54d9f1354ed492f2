/*
 * Finds the mount element and draws the shell into it, handing over the bridge and the screens.
 */
import "./styles/styles.css";
import { CSPProvider } from "@base-ui/react/csp-provider";
import { createRoot } from "react-dom/client";
import { getBridge } from "./foundation/page-bridge.ts";
import { Root } from "./shell/root.tsx";
import { SCREENS } from "./screens.ts";

const element = document.getElementById("root");
// Also narrows the type, as `createRoot` takes no null.
if (!element) throw new Error("root_missing");

createRoot(element).render(
  <CSPProvider disableStyleElements>
    <Root bridge={getBridge()} screens={SCREENS} />
  </CSPProvider>,
);
