import axe from "axe-core";
import { expect } from "vitest";
import { page, userEvent } from "vitest/browser";

const isPicture = (effect: AnimationEffect | null) =>
  effect instanceof KeyframeEffect && !!effect.target?.closest("svg[aria-hidden=true]");

/** What still fades in has no contrast yet; a picture may move for as long as it likes. */
async function settled(): Promise<void> {
  const passing = document
    .getAnimations()
    .filter(({ effect }) => effect?.getComputedTiming().iterations !== Infinity)
    .filter(({ effect }) => !isPicture(effect));
  await Promise.all(passing.map(({ finished }) => finished.catch(() => {}))); // removed meanwhile
}

/** Everything that the accessibility check finds wrong on the page as it stands: names, roles, contrast. */
export async function accessibilityFaults(): Promise<string[]> {
  await settled();
  const { violations } = await axe.run(document.body, {
    rules: { region: { enabled: false } }, // a test often draws less than a whole page
  });
  return violations.map(({ id, nodes }) => `${id}: ${nodes.map((n) => n.html).join(" | ")}`);
}

/** Names, roles, contrast, and nothing wider than its room: in the smallest window and in the usual one. */
export async function expectSound(): Promise<void> {
  for (const [width, height] of [
    [900, 600],
    [1280, 820],
  ] as const) {
    await page.viewport(width, height);
    expect(await accessibilityFaults()).toEqual([]);
    for (const { tagName, scrollWidth, clientWidth } of document.querySelectorAll("html, main"))
      expect({ width, tagName, scrollWidth }).toEqual({ width, tagName, scrollWidth: clientWidth });
  }
}

const CONTROLS = "button, input, textarea, select, summary, a[href], [role=checkbox], [tabindex]";

function isOffered(element: HTMLElement): boolean {
  return (
    element.checkVisibility({ visibilityProperty: true }) &&
    !element.matches(":disabled, [aria-disabled=true], [aria-hidden=true], [aria-hidden=true] *") &&
    !element.hasAttribute("data-base-ui-focus-guard")
  );
}

/** A date field has a stop for each of its parts; what holds the focus for longer is a trap. */
const MOST_STOPS = 8;

/**
 * Walks the page with the Tab key alone and answers the controls that it never comes to. Of a group
 * that is moved through by arrows, one member is enough.
 */
export async function controlsBeyondTab(): Promise<string[]> {
  const reached = new Set<Element>();
  const start = document.createElement("span"); // or the walk would begin at the last press
  start.tabIndex = -1;
  document.body.prepend(start);
  start.focus();
  let last: Element = start;
  for (let stops = 1; stops <= MOST_STOPS; stops++) {
    await userEvent.keyboard("{Tab}");
    const element = document.activeElement;
    if (!element || element === document.body) break;
    if (element === last) continue;
    if (reached.has(element)) break;
    reached.add(element);
    last = element;
    stops = 0;
  }
  start.remove();
  const groupOf = (element: Element) =>
    element.closest("[role=radiogroup], [role=tablist], [role=menu]");
  const groups = new Set([...reached].map(groupOf));
  return [...document.querySelectorAll<HTMLElement>(CONTROLS)]
    .filter((element) => isOffered(element) && !reached.has(element))
    .filter((element) => !groupOf(element) || !groups.has(groupOf(element)))
    .map((element) => element.outerHTML.slice(0, 200));
}
