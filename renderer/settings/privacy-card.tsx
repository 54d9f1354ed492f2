/*
 * Draws the switch for the anonymous counts and a button that opens or closes a preview of them.
 * All it shows comes from the signals store, and each press only calls the model, so switch and
 * preview move once the store has changed.
 */
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Card } from "../kit/card.tsx";
import { CheckRow } from "../kit/checkbox.tsx";
import { SectionTitle, ErrorLine, Text } from "../kit/text.tsx";
import type { SignalsModel } from "./signals-model.ts";

export function PrivacyCard({ signals }: { readonly signals: SignalsModel }) {
  const t = useT();
  const { enabled, preview, errorKey } = useStore(signals.store);
  // Compared with undefined and not tested for truth: an empty preview counts as open and shows
  // the previewEmpty text. The button's `aria-expanded` follows the same value, so both agree.
  const isShown = preview !== undefined;
  return (
    <div data-section="privacy">
      <Card className="stack-close">
        <SectionTitle className="card-title" textKey="ui.signals.settings.title" />
        <Text textKey="ui.signals.settings.body" muted />
        <CheckRow
          label={t("ui.signals.settings.switch")}
          checked={enabled}
          onChange={(next) => void signals.setEnabled(next)}
        />
        <div>
          <Button size="sm" aria-expanded={isShown} onClick={() => void signals.togglePreview()}>
            {t("ui.signals.settings.preview")}
          </Button>
        </div>
        {isShown && (
          // So that somebody without a mouse can scroll it.
          // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
          <pre className="command-line signals-preview" tabIndex={0} data-signals-preview>
            {preview || t("ui.signals.settings.previewEmpty")}
          </pre>
        )}
        <ErrorLine errorKey={errorKey} />
      </Card>
    </div>
  );
}
