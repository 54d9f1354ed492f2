/*
 * Lays an alert over the page for an error of the program and turns its category into a text. It
 * keeps no state: the parent opens it by giving a category and closes it by taking that away when
 * onClose is called.
 */
import { AlertDialog } from "@base-ui/react/alert-dialog";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { useOverlay } from "../kit/overlay-count.ts";
import { ErrorCard } from "./error-card.tsx";

export interface AppErrorDialogProps {
  /** The kind of error; nothing while there is none to tell. */
  readonly category?: string;
  /**
   * Has to clear the category. The dialog is told to be open whenever it is drawn, so it would
   * otherwise stay.
   */
  readonly onClose: () => void;
}

/** An error of the program itself, over whatever screen is open. */
export function AppErrorDialog({ category, onClose }: AppErrorDialogProps) {
  const t = useT();
  // Stands before the early return because hooks must run at each render, and counts an overlay
  // only while there is an error.
  useOverlay(category !== undefined);
  if (category === undefined) return null;
  return (
    <AlertDialog.Root open onOpenChange={(open) => !open && onClose()}>
      <AlertDialog.Portal>
        <AlertDialog.Popup className="overlay" aria-labelledby="error-card-title">
          <ErrorCard
            title={
              <h2 className="section-title" id="error-card-title">
                {t("errors.explain.title")}
              </h2>
            }
            text={t(`errors.category.${category}`)}
          >
            <Button kind="primary" onClick={onClose}>
              {t("errors.explain.close")}
            </Button>
          </ErrorCard>
        </AlertDialog.Popup>
      </AlertDialog.Portal>
    </AlertDialog.Root>
  );
}
