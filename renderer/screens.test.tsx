/** Every screen with every invented business in it: the states that no single screen's test comes to. */
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { cleanup, render } from "vitest-browser-react";
import "./styles/styles.css";
import { CSPProvider } from "@base-ui/react/csp-provider";
import { createFakeBridge } from "./dev-bridge/fake-bridge.ts";
import { WORLDS } from "./dev-bridge/worlds/worlds.ts";
import { Root } from "./shell/root.tsx";
import { SCREENS } from "./screens.ts";
import { ROUTES } from "./navigation/routes.ts";
import { controlsBeyondTab, expectSound } from "./testing/page-checks.ts";

/**
 * The projects screen is reached by a control of its own, the others by their rail item. The `!`
 * only quiets the compiler: a route without a control gives null here.
 */
const wayTo = (route: string) =>
  document.querySelector(
    route === "projects" ? "[data-manage-projects]" : `[data-rail-item=${route}]`,
  )!;

afterEach(() => vi.restoreAllMocks());

test.each(Object.entries(WORLDS))("every screen in the world %s", async (_name, world) => {
  // Set before the render, so that errors logged while mounting count as well. The spy still
  // passes them on to the console.
  const errors = vi.spyOn(console, "error");
  // `live` stands after the spread and so overrides whatever the seed brings.
  const bridge = createFakeBridge({ ...world.seed(), live: undefined });
  await page.viewport(1280, 820);
  await render(
    <CSPProvider disableStyleElements>
      <Root bridge={bridge} screens={SCREENS} />
    </CSPProvider>,
  );
  await expect.element(page.getByRole("navigation").first()).toBeVisible();
  // Routes that have no screen are passed over, as there is nothing to visit.
  for (const route of ROUTES.filter((to) => SCREENS[to])) {
    await page.elementLocator(wayTo(route)).click();
    await expect.element(page.getByRole("heading", { level: 1 })).toBeVisible();
    await expectSound();
    expect(await controlsBeyondTab()).toEqual([]);
  }
  // Looked at once after the whole round: a failure names the world, not the screen.
  expect(errors.mock.calls).toEqual([]);
  await cleanup();
});
