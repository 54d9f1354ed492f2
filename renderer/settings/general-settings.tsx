/*
 * Lays out the general tab of the settings as a column of cards. Values come from the stores of
 * two models, and presses go back to those models' methods. Their promises are dropped with
 * `void`, since a refused call ends up as an error key in the model's state and not as a result
 * here. A card therefore changes when the store does, not at the moment of the press.
 */
import { SAFETY_PRESETS } from "@app/shared/ipc/settings";
import { AI_PROVIDERS } from "../accounts/profile-facts.ts";
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Card, Pill } from "../kit/card.tsx";
import { CheckRow } from "../kit/checkbox.tsx";
import { CommandLine } from "../kit/command-line.tsx";
import { ErrorLine, SectionTitle, Text } from "../kit/text.tsx";
import { ApprovalRulesCard } from "./approval-rules-card.tsx";
import type { SettingsModel, SettingsState } from "./settings-model.ts";
import type { SignalsModel } from "./signals-model.ts";

export interface GeneralSettingsProps {
  readonly model: SettingsModel;
  readonly signals: SignalsModel;
}

export function GeneralSettings({ model, signals }: GeneralSettingsProps) {
  const t = useT();
  // Until the model has loaded, these four are undefined. The approvals card and the version line
  // then stay away, while the other cards are drawn already. An empty list of approvals is not the
  // same as undefined: the card appears and shows its empty text.
  const { preset, approvalRules, workspaceDir, version } = useStore(model.store);
  return (
    <div className="stack settings-cards">
      <SafetyLevel model={model} preset={preset} />
      {approvalRules && (
        <ApprovalRulesCard projects={approvalRules} onRemove={(id) => void model.removeRule(id)} />
      )}
      <Card className="settings-row">
        <div className="grow">
          <SectionTitle className="card-title" textKey="ui.settings.workspaceTitle" />
          <p className="mono soft">{workspaceDir}</p>
        </div>
        <Button icon="folderOpen" onClick={() => void model.chooseWorkspace()}>
          {t("ui.settings.workspaceChange")}
        </Button>
      </Card>
      <PrivacyCard signals={signals} />
      <Card className="settings-row">
        <div className="grow">
          <SectionTitle className="card-title" textKey="ui.settings.logTitle" />
          <Text textKey="ui.settings.logIntro" muted />
        </div>
        <Button icon="folderOpen" onClick={() => void model.openLogFolder()}>
          {t("ui.common.openLogFolder")}
        </Button>
      </Card>
      {version !== undefined && (
        <p className="caption muted" data-app-version>
          {t("ui.settings.version", { version })}
        </p>
      )}
    </div>
  );
}

interface SafetyLevelProps {
  readonly model: SettingsModel;
  /**
   * Undefined before the settings are loaded. No level is pressed then, and the lines that tell
   * what each provider may do are left out.
   */
  readonly preset: SettingsState["preset"];
}

/** How far the AIs may go before they ask. */
function SafetyLevel({ model, preset }: SafetyLevelProps) {
  // The pressed button follows the stored preset and not the click, so a level that is refused
  // never looks chosen.
  const t = useT();
  return (
    <div data-section="preset">
      <Card className="stack">
        <div className="stack-tight">
          <SectionTitle className="card-title" textKey="ui.settings.presetTitle" />
          <Text textKey="ui.settings.presetIntro" muted />
        </div>
        <div className="preset-grid">
          {SAFETY_PRESETS.map((level) => {
            // Serves as tooltip and as caption. The keys are put together from the level, so a new
            // entry in SAFETY_PRESETS needs texts for its name, its meaning and each provider:
            // "free" uses ui.settings.preset.free.name, ui.settings.preset.free.meaning and, for
            // the provider "claude", ui.settings.preset.free.claude.
            const meaning = t(`ui.settings.preset.${level}.meaning`);
            return (
              <Button
                key={level}
                className="preset-card"
                pressed={level === preset}
                title={meaning}
                data-preset={level}
                onClick={() => void model.setPreset(level)}
              >
                <span className="strong">{t(`ui.settings.preset.${level}.name`)}</span>
                <span className="caption soft">{meaning}</span>
                {level === preset && <Pill tone="selected">{t("ui.settings.selected")}</Pill>}
              </Button>
            );
          })}
        </div>
        {preset && (
          <ul className="stack-tight">
            {AI_PROVIDERS.map((provider) => (
              <li key={provider}>
                {t("ui.settings.providerLine", {
                  provider: t(`ui.provider.${provider}`),
                  what: t(`ui.settings.preset.${preset}.${provider}`),
                })}
              </li>
            ))}
          </ul>
        )}
        <div className="stack-close">
          <Text textKey="ui.settings.always" caption muted />
          <Text textKey="presets.limit.scripts" caption muted />
          <Text textKey="ui.settings.limits" caption muted />
        </div>
      </Card>
    </div>
  );
}

/** The anonymous counts that help to make the program better. */
function PrivacyCard({ signals }: Pick<GeneralSettingsProps, "signals">) {
  // GeneralSettings draws this local component. The exported one of the same name in
  // privacy-card.tsx is separate, so a change made here does not reach it.
  const t = useT();
  // These errors belong to the signals model and are shown inside this card; they do not pass
  // through the settings model's `errorKey`.
  const { enabled, preview, errorKey } = useStore(signals.store);
  // Only undefined means closed. An empty preview is still open and shows the previewEmpty text,
  // which is why the test here is for undefined while the text below is chosen with `||`.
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
          <CommandLine className="signals-preview" data-signals-preview>
            {preview || t("ui.signals.settings.previewEmpty")}
          </CommandLine>
        )}
        <ErrorLine errorKey={errorKey} />
      </Card>
    </div>
  );
}
