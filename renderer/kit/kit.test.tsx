/*
 * Drives the kit's controls in a real browser page, by keyboard and by mouse. The broad tests
 * render the shared Gallery with its texts; the narrow ones mount one or two controls with mock
 * callbacks. Elements are mostly found by role and accessible name, so a changed label breaks a
 * lookup just as changed behaviour does. Expectations made through expect.element retry until they
 * hold, which lets popups come and go in their own time.
 */
import { useState } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Gallery, GALLERY_TEXTS } from "../testing/gallery.tsx";
import { REAL_MESSAGES } from "../dev-bridge/worlds/brand.ts";
import { accessibilityFaults, controlsBeyondTab } from "../testing/page-checks.ts";
import { renderPage } from "../testing/render-page.tsx";
import { Button } from "./button.tsx";
import { observeControls, type ProbedControl } from "./control-probe.ts";
import { Dialog } from "./dialog.tsx";
import { FileButton } from "./file-button.tsx";
import { overlayCount } from "./overlay-count.ts";
import { Popover } from "./popover.tsx";
import { Select } from "./select.tsx";
import { Tooltip } from "./tooltip.tsx";

const press = (keys: string) => userEvent.keyboard(keys);
/**
 * Bound, because it is called apart from page and would lose its this.
 */
const role = page.getByRole.bind(page);

/** Puts the focus there as the Tab key would, so that the next key press goes to it. */
const focus = (locator: { element(): Element }) => (locator.element() as HTMLElement).focus();

// Set anew for each test, since the model menu test leaves the page 560 wide.
beforeEach(async () => {
  await page.viewport(1280, 820);
});

test("names, roles and contrast hold, with a list, a dialog and a menu open too", async () => {
  await renderPage(<Gallery />, GALLERY_TEXTS);
  expect(await accessibilityFaults()).toEqual([]);
  // All three pairs run on the same page, so each layer must be gone and the focus back on its
  // opener before the next one is pressed.
  for (const [opener, opened] of [
    [role("combobox", { name: "Ngân hàng" }), role("listbox")],
    [role("button", { name: "Đổi tên việc" }), role("dialog")],
    [role("button", { name: "Chọn mô hình" }), role("menu")],
  ] as const) {
    await opener.click();
    await expect.element(opened).toBeVisible();
    expect(await accessibilityFaults()).toEqual([]);
    await press("{Escape}");
    await expect.element(opened).not.toBeInTheDocument();
    await expect.element(opener).toHaveFocus();
  }
});

test("the keyboard alone reaches and works every control", async () => {
  await renderPage(<Gallery />, GALLERY_TEXTS);
  expect(await controlsBeyondTab()).toEqual([]);

  const bank = role("combobox", { name: "Ngân hàng" });
  focus(bank);
  await press("{Enter}");
  // The option focused on opening decides the result: one ArrowDown from here has to land on
  // Techcombank.
  await expect.element(role("option", { name: "Vietcombank" })).toHaveFocus();
  await press("{ArrowDown}{Enter}");
  await expect.element(bank).toHaveTextContent("Techcombank");

  const photo = role("checkbox", { name: "Gửi kèm ảnh" });
  focus(photo);
  await press(" ");
  await expect.element(photo).not.toBeChecked();

  focus(role("radio", { name: "Tất cả" }));
  // In a radio group the arrow moves and selects at once; the tabs below are sent an Enter as
  // well.
  await press("{ArrowDown}");
  await expect.element(role("radio", { name: "Đang làm" })).toBeChecked();

  focus(role("tab", { name: "Trò chuyện" }));
  await press("{ArrowRight}{Enter}");
  await expect.element(role("tabpanel")).toHaveTextContent("Các điểm đã lưu");

  const rename = role("button", { name: "Đổi tên việc" });
  focus(rename);
  await press("{Enter}");
  await expect.element(role("textbox", { name: "Tên mới" })).toHaveFocus();
  // Control+A selects what the field already holds, so the typing replaces it instead of adding to
  // it.
  await press("{Control>}a{/Control}Mã QR{Enter}");
  await expect.element(page.getByText("Mã QR", { exact: true })).toBeVisible();
  await expect.element(rename).toHaveFocus();
});

test("the model menu opens its lists beside it, or in its place, and gives the focus back", async () => {
  await renderPage(<Gallery />, GALLERY_TEXTS);
  const area = document.querySelector<HTMLElement>('[data-panel="gallery.models"]')!;
  area.dataset["aiBounds"] = "";
  // Page width, width of the area, whether the levels open beside the menu, keys pressed in their
  // list, and the level then chosen. The second row shows that the area counts and not only the
  // page: at 1280 a 500px area still puts the list in the menu's place.
  for (const [width, room, beside, to, chosen] of [
    [1280, "100%", true, "{End}", "Cao"],
    [1280, "500px", false, "", "Thấp"],
    [560, "100%", false, "{End}", "Cao"],
  ] as const) {
    await page.viewport(width, 820);
    area.style.width = room;
    focus(role("button", { name: "Chọn mô hình" }));
    await press("{Enter}");
    await expect.element(role("menu", { name: "Mô hình" })).toBeVisible();
    focus(role("menuitemradio", { name: "Mặc định" }));
    // End goes to the last entry and ArrowUp one back, which has to be the one for the effort.
    await press("{End}{ArrowUp}");
    const effort = role("menuitem", { name: "Mức suy nghĩ" });
    await expect.element(effort).toHaveFocus();
    await press("{ArrowRight}");
    const levels = role("menu", { name: "Mức suy nghĩ" });
    // Expected in the second pass too, after the first has left Cao chosen, so the focus does not
    // start at the chosen level.
    await expect.element(levels.getByRole("menuitemradio", { name: "Thấp" })).toHaveFocus();
    // Beside the menu both are in the page, which finds the model menu once; in its place the
    // levels leave none to find.
    expect(role("menu", { name: "Mô hình" }).elements()).toHaveLength(beside ? 1 : 0);

    await press("{Escape}"); // closes the list of levels, not the popover
    await expect.element(levels).not.toBeInTheDocument();
    await expect.element(effort).toHaveFocus();
    await press(`{ArrowRight}${to}{Enter}`);
    await expect.element(effort).toHaveFocus();
    await expect.element(effort).toHaveTextContent(chosen);
    // Choosing a level closes only the list of levels, so the popover needs an Escape of its own.
    await press("{Escape}");
    await expect.element(role("menu", { name: "Mô hình" })).not.toBeInTheDocument();
  }
});

test("a busy button keeps the focus and takes no press, nor submits its form", async () => {
  const pressed = vi.fn();
  // Cancels a submit that does get through, which would otherwise navigate the test page away.
  const submitted = vi.fn((event: Event) => event.preventDefault());
  document.addEventListener("submit", submitted, { once: true });
  await renderPage(
    <form>
      <Button busy submit onClick={pressed}>
        Đang lưu
      </Button>
    </form>,
  );
  const button = role("button", { name: "Đang lưu" });
  focus(button);
  // Enter and space, the two keys that press a native button.
  await press("{Enter} ");
  await expect.element(button).toHaveFocus();
  expect(pressed).not.toHaveBeenCalled();
  expect(submitted).not.toHaveBeenCalled();
});

test("a dialog asks to close, stays until its caller closes it, and counts while it is open", async () => {
  const counts: number[] = [];
  // Subscribed before the render, so that the step to 1 is recorded.
  const off = overlayCount.subscribe((count) => counts.push(count));
  const onClose = vi.fn();
  const screen = await renderPage(
    <Dialog open onClose={onClose} titleKey="ui.crash.title">
      <Button>Ở lại</Button>
    </Dialog>,
  );
  await press("{Escape}");
  expect(onClose).toHaveBeenCalledTimes(1);
  // The mock leaves the open prop as it was, so the dialog has to stay.
  await expect.element(role("dialog")).toBeVisible();
  const outside = page.elementLocator(document.querySelector(".overlay")!);
  // The corner of the overlay lies outside the popup. Escape made one call and the first press
  // makes the second; the other half of the double click must not make a third.
  await outside.dblClick({ position: { x: 5, y: 5 } }); // a second press is not meant for the dialog
  expect(onClose).toHaveBeenCalledTimes(2);
  // Taken away while still open, which must bring the count down to 0 as closing would.
  await screen.unmount();
  off();
  expect(counts).toEqual([1, 0]);
});

test("a menu gives way to the dialog it opens, and a list lies over its dialog", async () => {
  const onChange = vi.fn();
  function Layers() {
    // One state for both layers: choosing the dialog closes the menu in the same update, and the
    // two are never open together.
    const [open, setOpen] = useState<"menu" | "dialog">();
    return (
      <>
        <Popover
          open={open === "menu"}
          onOpenChange={(next) => setOpen(next ? "menu" : undefined)}
          trigger={<Button>Thêm</Button>}
        >
          <Button onClick={() => setOpen("dialog")}>Chuyển việc</Button>
        </Popover>
        <Dialog open={open === "dialog"} onClose={() => setOpen(undefined)} titleKey="nav.projects">
          <Select
            name="to"
            label="Chuyển đến"
            value="a"
            options={["a", "b"].map((value) => ({ value, label: `Dự án ${value}` }))}
            onChange={onChange}
          />
        </Dialog>
      </>
    );
  }
  await renderPage(<Layers />);
  const opener = role("button", { name: "Thêm" });
  focus(opener);
  await press("{Enter}");
  await expect.element(role("button", { name: "Chuyển việc" })).toHaveFocus();
  await press("{Enter}");
  await expect.element(role("combobox", { name: "Chuyển đến" })).toHaveFocus();
  await role("combobox", { name: "Chuyển đến" }).click();
  // Reaches the option only if the list lies over the dialog.
  await role("option", { name: "Dự án b" }).click();
  expect(onChange).toHaveBeenCalledWith("b");
  await press("{Escape}");
  await expect.element(role("dialog")).not.toBeInTheDocument();
  // The button that opened the dialog went away with the menu, so the focus falls back to the
  // menu's own trigger.
  await expect.element(opener).toHaveFocus();
});

test("a second press does not close what the first has opened; a later one does", async () => {
  await renderPage(<Gallery />, GALLERY_TEXTS);
  // One popover and one native details element, which guard against the second press separately.
  for (const [opener, opened] of [
    [role("button", { name: "Chọn mô hình" }), page.getByText("Fable 5.2")],
    [page.getByText("Chi tiết", { exact: true }), page.getByText(/dat-banh\.html/)],
  ] as const) {
    await opener.dblClick();
    await expect.element(opened).toBeVisible();
    await opener.click();
    // Not visible rather than not in the document, because folded details keep their content in
    // the page.
    await expect.element(opened).not.toBeVisible();
  }
});

test("a tooltip comes by keyboard too", async () => {
  await renderPage(
    <Tooltip textKey="nav.home">
      <Button>Về</Button>
    </Tooltip>,
  );
  // The focus alone has to bring the tooltip; no pointer is moved here.
  await press("{Tab}");
  await expect.element(page.getByText(REAL_MESSAGES.vi["nav.home"])).toBeVisible();
});

test("a select gives back any text as it was written, the empty one too", async () => {
  const onChange = vi.fn();
  await renderPage(
    <Select
      name="tone"
      label="Giọng văn"
      value="?"
      onChange={onChange}
      options={[
        { value: "", label: "Chọn giọng văn", heading: "A" },
        { value: " a:b ", label: "Ấm áp", heading: "A" },
        { value: "c", label: "Ngắn gọn", heading: "B" },
        { value: "d", label: "Vui", heading: "A" },
      ]}
    />,
  );
  const trigger = role("combobox", { name: "Giọng văn" });
  // The value ? matches none of the options, so the trigger shows no text.
  await expect.element(trigger).toHaveTextContent("");
  for (const name of ["Chọn giọng văn", "Ấm áp"]) {
    await trigger.click();
    await role("option", { name }).click();
  }
  // The spaces and the colon must survive, and the empty string must arrive as a choice and not as
  // nothing.
  expect(onChange.mock.calls).toEqual([[""], [" a:b "]]);
  await trigger.click();
  expect([...document.querySelectorAll(".menu-heading")].map((e) => e.textContent)).toEqual(
    ["A", "B", "A"], // a heading comes back when another stood between
  );
});

test("the same file can be picked twice, and picking none is no pick", async () => {
  const onFiles = vi.fn();
  await renderPage(<FileButton icon="attach" label="Chọn tệp" onFiles={onFiles} />);
  const field = page.getByLabelText("Chọn tệp");
  const file = new File(["a"], "giá.txt");
  await field.upload(file);
  // Works only because the field is emptied after each pick; otherwise the unchanged choice would
  // raise no change event.
  await field.upload(file);
  await field.upload([]);
  // Three uploads but two calls, since an empty pick is dropped before onFiles.
  expect(onFiles.mock.calls.map(([files]) => (files as File[])[0]?.name)).toEqual([
    "giá.txt",
    "giá.txt",
  ]);
});

test("every control makes itself known under its label, as it stands on the screen", async () => {
  // Keyed by label, so a control drawn again replaces its earlier entry and the last drawing is
  // what gets checked.
  const seen = new Map<string, ProbedControl>();
  const off = observeControls((control) => seen.set(control.label, control));
  await renderPage(<Gallery />, GALLERY_TEXTS);
  off();
  expect(seen.get("Ngân hàng")?.descriptor).toMatchObject({ kind: "select", value: "vcb" });
  expect(seen.get("Phần")?.descriptor?.options).toEqual([
    { value: "chat", label: "Trò chuyện" },
    { value: "points", label: "Điểm lưu" },
  ]);
  expect(seen.get("Lưu sau")?.disabled).toBe(true);
  // Goes through the descriptor instead of the mouse, and still has to move the real radio on the
  // screen.
  seen.get("Việc nào hiện ra")?.descriptor?.choose("running");
  await expect.element(role("radio", { name: "Đang làm" })).toBeChecked();
});
