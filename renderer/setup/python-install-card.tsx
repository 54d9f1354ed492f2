/*
 * Draws the install of Python as one card with two faces, a button that asks and a box that shows
 * the command and waits for a yes. The card keeps no state itself: clicks go to the model, and
 * what the model's store then holds decides the face.
 */
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Card } from "../kit/card.tsx";
import { ConfirmBox } from "../kit/confirm-box.tsx";
import { ErrorLine, Text } from "../kit/text.tsx";
import { CommandLine } from "../kit/command-line.tsx";
import type { PythonInstallModel } from "./python-install-model.ts";

/** Offers the Python that the AI's work needs, and installs it after a yes. */
export function PythonInstallCard({ installer }: { readonly installer: PythonInstallModel }) {
  const t = useT();
  // Consent alone picks the face. A yes drops it from the store as the install begins, so the card
  // falls back to its button, which is then busy.
  const { installing, consent, errorKey } = useStore(installer.store);
  return (
    <Card tone="notice" compact className="stack-close">
      <Text textKey="ui.python.chat.line" />
      {consent ? (
        <>
          <ConfirmBox
            bodyKey="ui.health.consent.command"
            vars={{ item: t("ui.health.item.python") }}
            confirmKey="ui.health.consent.confirm"
            cancelKey="ui.python.consent.decline"
            onConfirm={() => void installer.confirm()}
            onCancel={installer.cancel}
          />
          <CommandLine>{consent.display}</CommandLine>
        </>
      ) : (
        <div>
          <Button busy={installing} onClick={() => void installer.ask()}>
            {t("ui.python.chat.button")}
          </Button>
        </div>
      )}
      {installing && <Text textKey="ui.python.installing" caption muted />}
      <ErrorLine errorKey={errorKey} />
    </Card>
  );
}
