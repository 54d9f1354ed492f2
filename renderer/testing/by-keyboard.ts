import { expect } from "vitest";
import { userEvent, type Locator } from "vitest/browser";

/** Goes on with Tab until the control has the focus: as somebody without a mouse would. */
export async function tabTo(locator: Locator): Promise<void> {
  await expect.element(locator).toBeInTheDocument();
  const wanted = locator.element();
  for (let n = 0; n < 80 && document.activeElement !== wanted; n += 1)
    await userEvent.keyboard("{Tab}");
  expect(document.activeElement).toBe(wanted);
}

export async function press(locator: Locator): Promise<void> {
  await tabTo(locator);
  await userEvent.keyboard("{Enter}");
}
