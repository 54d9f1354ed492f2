/*
 * Puts three questions to the user through the shell's message box and turns the number of the
 * pressed button into an answer; a separate function finds the font files for boxes. Every text of
 * a box comes from `say`, and the place of a button in its list is the number that comes back, so
 * the order of the buttons and the test after each box must change together. In each box the
 * default and the cancel number are the same.
 */
import { readdirSync } from "node:fs";
import path from "node:path";
import type { Shell, Window } from "@app/shell/shell";
import type { Messages } from "../brand/messages.ts";
import type { BusyCounts } from "../shutdown/quit-question.ts";
import type { RecoveryChoice } from "./recovery.ts";

export interface Boxes {
  /** True only when the user allowed the preview. */
  confirmPreview(projectTitle: string): Promise<boolean>;
  quitQuestion(counts: BusyCounts | undefined): Promise<"close" | "stay">;
  windowFailure(): Promise<RecoveryChoice>;
}

/** The boxes that the main process puts itself, over the main window while it exists. */
export function createBoxes(
  shell: Pick<Shell, "messageBox">,
  mainWindow: () => Window | undefined,
  say: Messages,
): Boxes {
  // Called anew for each box, since the window may have gone since the last one. Without a living
  // window it gives an empty object, so the spread adds no `parent` key at all.
  const over = () => {
    const parent = mainWindow();
    return parent && !parent.destroyed() ? { parent } : {};
  };
  return {
    async confirmPreview(projectTitle) {
      const pressed = await shell.messageBox({
        kind: "warning",
        message: say("ui.preview.consent.title", { project: projectTitle }),
        detail: say("ui.preview.consent.body"),
        buttons: [say("ui.approval.allow"), say("common.cancel")],
        defaultId: 1,
        cancelId: 1,
        ...over(),
      });
      // Only button 0 allows; any other number counts as a refusal.
      return pressed === 0;
    },
    async quitQuestion(counts) {
      // Counts of 2 teams, 0 chats and 1 approval give two lines, teams before approvals.
      // Undefined counts read as 0 for each kind, so nothing passes the filter and the `!` is
      // never reached without counts.
      const busy = (["teams", "chats", "approvals"] as const)
        .filter((kind) => (counts?.[kind] ?? 0) > 0)
        .map((kind) => say(`ui.quitConfirm.${kind}`, { count: counts![kind] }));
      const pressed = await shell.messageBox({
        kind: "warning",
        title: say("ui.quitConfirm.titleClose"),
        message: say("ui.quitConfirm.body"),
        detail: [...busy, say("ui.quitConfirm.noAnswer")].join("\n"),
        buttons: [say("ui.quitConfirm.stop"), say("ui.quitConfirm.later")],
        defaultId: 1,
        cancelId: 1,
        ...over(),
      });
      return pressed === 0 ? "close" : "stay";
    },
    async windowFailure() {
      const pressed = await shell.messageBox({
        kind: "error",
        message: say("ui.rendererGone.message"),
        detail: say("ui.rendererGone.detail"),
        buttons: [
          say("ui.rendererGone.reload"),
          say("ui.rendererGone.openLogs"),
          say("ui.rendererGone.quit"),
        ],
        defaultId: 0,
        cancelId: 0,
        ...over(),
      });
      // Anything but 1 or 2 reloads, so closing the box, which gives the cancel number 0, does
      // too.
      return pressed === 1 ? "openLogs" : pressed === 2 ? "quit" : "reload";
    },
  };
}

/** The Vietnamese letters come first: without them the browser would piece "ế" together from "ê". */
const ALPHABETS = ["vietnamese", "latin", "latin-ext"];

/** The page's own typeface, for the boxes of the window. */
export function boxFonts(pagesDir: string): readonly string[] {
  const assets = path.join(pagesDir, "assets");
  try {
    const names = readdirSync(assets);
    return ALPHABETS.flatMap((alphabet) => {
      // The alphabet must be followed at once by "-wght-normal", so "latin" doesn't pick up the
      // file of "latin-ext". An alphabet without a file gives an empty array, which `flatMap`
      // drops while the others keep their order.
      const name = names.find((each) => each.startsWith(`source-sans-3-${alphabet}-wght-normal`));
      return name === undefined ? [] : path.join(assets, name);
    });
  } catch {
    return []; // the system's own typeface does
  }
}
