/*
 * Pairs a guard for the request with a guard for the answer on each preview channel. Both tables
 * carry the same keys, so a new channel needs an entry in each.
 */
import { empty, id } from "./fields.ts";
import { bool, num, object, str, whole } from "./guard-kit.ts";

export const sidebarPx = whole(56, 280);
export const paneWidth = whole(0, 10_000);

const project = object({ projectId: id });

export const previewRequestValidators = {
  "preview.available": project,
  "preview.start": project,
  "preview.stop": project,
  "preview.pane.show": object({ projectId: id, width: paneWidth }, { sidebarPx }),
  "preview.pane.hide": empty,
  "preview.pane.reload": project,
};

/**
 * The width comes back under the looser num guard, not the whole 0 to 10,000 of the request.
 */
export const previewResponses = {
  "preview.available": object({ available: bool }),
  "preview.start": object({ url: str(1, 2_048) }),
  "preview.stop": empty,
  "preview.pane.show": object({ width: num, narrow: bool }),
  "preview.pane.hide": empty,
  "preview.pane.reload": empty,
};
