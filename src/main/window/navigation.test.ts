/*
 * Checks in two tables where each kind of page may go, and when the main page comes from a
 * development server rather than from its own file.
 */
import { expect, test } from "vitest";
import { mainWindowTarget } from "./main-window.ts";
import { PDF_VIEWER_ORIGIN, navigationAllowed } from "./navigation.ts";

const preview = { kind: "preview", origin: "http://127.0.0.1:4000" } as const;

test.each([
  [{ kind: "main" } as const, "https://bench.vn/", true, false],
  [{ kind: "main" } as const, "https://bench.vn/", false, false],
  [{ kind: "viewer" } as const, `${PDF_VIEWER_ORIGIN}/index.html`, false, true],
  [{ kind: "viewer" } as const, `${PDF_VIEWER_ORIGIN}/index.html`, true, false],
  [{ kind: "viewer" } as const, `${PDF_VIEWER_ORIGIN}.evil.com/`, false, false],
  [preview, "http://127.0.0.1:4000/gio-hang?x=1", true, true],
  [preview, "http://127.0.0.1:4001/", true, false],
  [preview, "http://localhost:4000/", true, false],
  [preview, "https://127.0.0.1:4000/", true, false],
  [preview, "data:text/html,x", true, false],
  [{ kind: "preview", origin: "https://bench.vn" } as const, "https://bench.vn/", true, false],
])("%o may go to %s (main frame: %s): %s", (page, address, mainFrame, allowed) => {
  expect(navigationAllowed(page, address, mainFrame)).toBe(allowed);
});

test.each([
  [false, "http://localhost:5173/", true],
  [false, "http://127.0.0.1:5173", true],
  [false, "https://localhost:5173", false],
  [false, "http://bench.vn:80", false],
  [true, "http://localhost:5173", false],
])("packaged %s: the development server %s is used: %s", (packaged, address, used) => {
  const env = { WORKBENCH_DEV_SERVER: address };
  const target = mainWindowTarget({ packaged, env, rendererDir: "pages" });
  // A target holds either `url` or `file`, so the presence of `url` tells which was chosen.
  expect("url" in target).toBe(used);
});
