import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";

export interface HeldPostsNoteProps {
  readonly count: number;
  readonly onClose: () => void;
}

/** Tells that posts which waited on this computer have gone out. */
export function HeldPostsNote({ count, onClose }: HeldPostsNoteProps) {
  const t = useT();
  return (
    <div className="card card-compact corner-note" role="status" data-held-drained>
      <p className="label">{t("ui.publish.held.drained", { count })}</p>
      <Button kind="primary" size="sm" onClick={onClose}>
        {t("errors.explain.close")}
      </Button>
    </div>
  );
}
