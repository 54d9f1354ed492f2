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
