/*
 * Puts the settings page together from three models and shows one of its two tabs. SettingsScreen
 * ties the models to the bridge, and SettingsPage only draws what it is given. The chosen tab
 * lives in the settings model's store, so a click on a tab and a request from another screen
 * change the same value.
 */
import { useModel } from "../foundation/model.ts";
import type { ScreenProps } from "../navigation/screen.ts";
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import type { IconName } from "../kit/icon.tsx";
import { PageError } from "../kit/page-error.tsx";
import { Tabs } from "../kit/tabs.tsx";
import { PageTitle } from "../kit/text.tsx";
import { createHealthModel, type HealthModel } from "../setup/health-model.ts";
import { HealthPanel } from "../setup/health-panel.tsx";
import type { SettingsSection } from "../navigation/destination.ts";
import { GeneralSettings } from "./general-settings.tsx";
import { createSettingsModel, SETTINGS_TABS, type SettingsModel } from "./settings-model.ts";
import { getSignalsModel, type SignalsModel } from "./signals-model.ts";

/**
 * The full Record makes the compiler ask for an icon as soon as a section is added.
 */
const SETTINGS_TAB_ICONS: Readonly<Record<SettingsSection, IconName>> = {
  general: "settings",
  health: "health",
};

export function SettingsScreen({ bridge }: ScreenProps) {
  // The models are made here and not inside the tabs, so that what they hold outlasts a change of
  // tab, although only the chosen panel is drawn.
  const model = useModel(() => createSettingsModel(bridge), [bridge]);
  const health = useModel(() => createHealthModel(bridge), [bridge]);
  // Fetched by bridge and not created directly like the two above, so that it can be shared with
  // others that use the same bridge.
  const signals = useModel(() => getSignalsModel(bridge), [bridge]);
  return <SettingsPage model={model} health={health} signals={signals} />;
}

export interface SettingsPageProps {
  readonly model: SettingsModel;
  readonly health: HealthModel;
  readonly signals: SignalsModel;
}

export function SettingsPage({ model, health, signals }: SettingsPageProps) {
  const t = useT();
  const { tab, errorKey } = useStore(model.store);
  return (
    <div className="page narrow-page">
      <PageTitle textKey="ui.settings.title" />
      <PageError errorKey={errorKey} />
      <Tabs
        label={t("ui.settings.title")}
        options={SETTINGS_TABS.map((value) => ({
          value,
          label: t(`ui.settings.tab.${value}`),
          icon: SETTINGS_TAB_ICONS[value],
        }))}
        value={tab}
        onChange={model.setTab}
      >
        {tab === "health" ? (
          <div className="stack">
            <HealthPanel model={health} embedded />
          </div>
        ) : (
          <GeneralSettings model={model} signals={signals} />
        )}
      </Tabs>
    </div>
  );
}
