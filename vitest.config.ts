import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import type { Reporter, TestModule } from "vitest/node";
import { findBrowser } from "./scripts/find-browser.mjs";

const closing: Reporter = {
  onTestRunEnd(modules: readonly TestModule[], errors) {
    const n = { passed: 0, failed: 0, skipped: 0, pending: 0 };
    for (const m of modules) for (const t of m.children.allTests()) n[t.result().state]++;
    if (errors.length || modules.some((m) => !m.ok())) n.failed ||= 1; // hooks, imports, late errors
    console.log(`${n.passed} passed, ${n.failed} failed, ${n.skipped} skipped`);
  },
};

const browser = findBrowser();

/** What a test waits for comes at once, except on a busy machine. */
const patient = { testTimeout: 60_000, expect: { poll: { timeout: 30_000 } } };

/** Named here because one that is found only during a run reloads the page under its test. */
const pageLibraries = [
  ...[
    "alert-dialog",
    "checkbox",
    "csp-provider",
    "dialog",
    "popover",
    "select",
    "tabs",
    "tooltip",
  ].map((part) => `@base-ui/react/${part}`),
  "axe-core",
  "lucide-react",
  "react-dom/client",
];

export default defineConfig({
  test: {
    reporters: ["default", closing],
    // One kind after the other: a browser that has to share the machine with all else is slow to click.
    projects: [
      {
        // Rules and services: many small files that share one module graph a thread.
        test: {
          name: "node",
          include: ["packages/**/*.test.ts", "src/**/*.test.ts", "renderer/**/*.test.ts"],
          ...patient,
          pool: "threads",
          isolate: false,
          sequence: { groupOrder: 0 },
        },
      },
      // Across pieces: real git, real processes, a real window.
      {
        test: {
          name: "e2e",
          include: ["test/**/*.test.ts"],
          ...patient,
          sequence: { groupOrder: 1 },
        },
      },
      {
        // Controls and screens, in a real browser.
        optimizeDeps: { include: pageLibraries },
        test: {
          name: "page",
          include: ["renderer/**/*.test.tsx"],
          testTimeout: 60_000,
          sequence: { groupOrder: 2 },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: browser ? { executablePath: browser } : {} }),
            instances: [{ browser: "chromium" }],
          },
        },
      },
    ],
  },
});
