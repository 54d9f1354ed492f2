// Where the systems keep the browser that draws the window: a setting first, then Edge, Chrome, Chromium.
import { accessSync, constants, existsSync } from "node:fs";
import path from "node:path";

/** The variable that names the browser to use; the programs started from here inherit it. */
export const BROWSER_VARIABLE = "WORKBENCH_BROWSER";

/** @returns {string | null} the full path of a usable browser */
export function findBrowser(env = process.env, platform = process.platform) {
  const named = env[BROWSER_VARIABLE];
  if (named) return existsSync(named) ? named : null;
  return platform === "win32" ? onWindows(env) : platform === "darwin" ? onMac() : onPath(env);
}

function onWindows(env) {
  const roots = [env["ProgramFiles(x86)"], env.ProgramFiles, env.LOCALAPPDATA].filter(Boolean);
  const places = [
    "Microsoft\\Edge\\Application\\msedge.exe",
    "Google\\Chrome\\Application\\chrome.exe",
    "Chromium\\Application\\chrome.exe",
  ];
  for (const place of places)
    for (const root of roots) {
      const file = path.win32.join(root, place);
      if (existsSync(file)) return file;
    }
  return null;
}

function onMac() {
  const names = ["Microsoft Edge", "Google Chrome", "Chromium"];
  return (
    names.map((n) => `/Applications/${n}.app/Contents/MacOS/${n}`).find((f) => existsSync(f)) ??
    null
  );
}

function onPath(env) {
  const names = ["microsoft-edge", "google-chrome", "chromium", "chromium-browser"];
  const folders = (env.PATH ?? "").split(":").filter((folder) => folder.startsWith("/"));
  for (const name of names)
    for (const folder of folders) {
      const file = path.posix.join(folder, name);
      try {
        accessSync(file, constants.X_OK);
        return file;
      } catch {
        // not here: the next folder
      }
    }
  return null;
}
