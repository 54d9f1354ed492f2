import { empty, id, paneWidth, sidebarPx } from "./formats.ts";
import { bool, num, object, str } from "./guard-kit.ts";

const project = object({ projectId: id });

export const previewRequestValidators = {
  "preview.available": project,
  "preview.start": project,
  "preview.stop": project,
  "preview.pane.show": object({ projectId: id, width: paneWidth }, { sidebarPx }),
  "preview.pane.hide": empty,
  "preview.pane.reload": project,
};

export const previewResponses = {
  "preview.available": object({ available: bool }),
  "preview.start": object({ url: str(1, 2_048) }),
  "preview.stop": empty,
  "preview.pane.show": object({ width: num, narrow: bool }),
  "preview.pane.hide": empty,
  "preview.pane.reload": empty,
};
