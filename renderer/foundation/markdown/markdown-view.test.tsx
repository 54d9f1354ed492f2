/*
 * Renders MarkdownView into a browser page, then compares the inner HTML of its `data-markdown`
 * element or clicks what it drew. The cases fix which marks are formatted, which stay text, and
 * when a link becomes a button.
 */
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { accessibilityFaults } from "../../testing/page-checks.ts";
import { renderPage } from "../../testing/render-page.tsx";
import { MarkdownView } from "./markdown-view.tsx";

const html = () => document.querySelector("[data-markdown]")!.innerHTML;

test("formats inline text, and leaves foreign markup and links dead", async () => {
  await renderPage(
    <MarkdownView text={"**Giá *mới*** và `a*b*c` <img src=x> [xem](https://a.vn/x)"} />,
  );
  expect(html()).toBe(
    "<p><strong>Giá <em>mới</em></strong> và <code>a*b*c</code> &lt;img src=x&gt; xem (https://a.vn/x)</p>",
  );
});

test("shows a very long line as it was written", async () => {
  // With the five characters of `**a**` the text is 2,005 long, just over the 2,000 that
  // renderInline still parses, so the stars stay.
  const text = `**a**${"b".repeat(2_000)}`;
  await renderPage(<MarkdownView text={text} />);
  expect(html()).toBe(`<p>${text}</p>`);
});

test("opens a link that the screen knows as a file, also from a nested list", async () => {
  const open = vi.fn();
  // The resolver gets the target with its angle brackets still on, so it has to compare against
  // them.
  const fileLink = (target: string) =>
    target === "<bảng giá.md>" ? { path: "bảng giá.md", open } : undefined;
  await renderPage(
    <MarkdownView text={"- a\n  - [báo giá](<bảng giá.md>) [khác](b.md)"} fileLink={fileLink} />,
  );
  await page.getByRole("button", { name: "báo giá" }).click();
  expect(open).toHaveBeenCalledOnce();
  await expect.element(page.getByText("khác (b.md)")).toBeVisible();
  expect(await accessibilityFaults()).toEqual([]);
});
