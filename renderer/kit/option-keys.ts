import type { KeyboardEvent } from "react";

/** Moves the focus through the option list in which it stands, round the ends. */
export function moveInOptions(event: KeyboardEvent): void {
  const step = event.key === "ArrowDown" ? 1 : event.key === "ArrowUp" ? -1 : 0;
  const option = (event.target as Element).closest(".option");
  const list = option?.closest("[role=radiogroup]");
  if (step === 0 || !option || !list) return;
  const options = [...list.querySelectorAll<HTMLElement>(".option")];
  const next = (options.indexOf(option as HTMLElement) + step + options.length) % options.length;
  event.preventDefault();
  options[next]?.focus();
}

/** Chooses the option that shows the pressed number, in the list in which the focus stands. */
export function chooseByNumber(event: KeyboardEvent): void {
  if (event.ctrlKey || event.metaKey || event.altKey) return;
  const list = (event.target as Element).closest(".option")?.closest("[role=radiogroup]");
  const options = [...(list?.querySelectorAll<HTMLElement>(".option") ?? [])];
  const option = options.find(
    (each) => each.querySelector(".option-number")?.textContent === event.key,
  );
  if (!option) return;
  event.preventDefault();
  option.focus();
  option.click();
}
