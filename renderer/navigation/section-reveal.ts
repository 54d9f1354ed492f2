let wanted: string | undefined;

/** Asks that this section be scrolled into view once its screen has drawn it. */
export function requestSectionReveal(id: string): void {
  wanted = id;
}

/** Called by a screen when the section stands: shows it if somebody asked for it. */
export function revealSection(id: string, within: ParentNode = document): void {
  if (id !== wanted) return;
  wanted = undefined;
  setTimeout(() => {
    within.querySelector(`[data-section="${CSS.escape(id)}"]`)?.scrollIntoView({ block: "start" });
  });
}
