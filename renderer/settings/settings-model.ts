/*
 * Holds the state of the settings screen and carries the user's changes over the bridge. A good
 * answer is merged into the state through `done`, which also clears an earlier error; a bad one
 * goes through `refuse`, which sets the error key and leaves the values alone. Settings are thus
 * changed in the store only after the bridge has agreed. The tab is the exception, as it lives
 * here alone.
 */
import type { ApprovalRuleProject } from "@app/shared/ipc/approvals";
import type { IpcError } from "@app/shared/ipc/errors";
import type { SafetyPreset, SettingsView } from "@app/shared/ipc/settings";
import { ipcErrorKey } from "../foundation/ipc-error-key.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { createStore } from "../foundation/store.ts";
import type { SettingsSection } from "../navigation/destination.ts";
import { onGo } from "../navigation/go.ts";
import { revealSection } from "../navigation/section-reveal.ts";
import { takeSettingsSection } from "../navigation/ways.ts";

/**
 * The order is that of the tabs on the page. `satisfies` checks the names but keeps their literal
 * types.
 */
export const SETTINGS_TABS = ["general", "health"] as const satisfies readonly SettingsSection[];

export interface SettingsState extends Partial<SettingsView> {
  readonly loaded: boolean;
  readonly tab: SettingsSection;
  readonly version?: string;
  /** What the AI may do without asking again, project by project. */
  readonly approvalRules?: readonly ApprovalRuleProject[];
  readonly errorKey?: string;
}

export type SettingsModel = ReturnType<typeof createSettingsModel>;

export function createSettingsModel(bridge: PageBridge) {
  const store = createStore<SettingsState>({ loaded: false, tab: "general" });
  // Merges into the state as it is at that moment, so answers that overlap keep each other's
  // fields.
  const change = (part: Partial<SettingsState>) => store.set((state) => ({ ...state, ...part }));
  // `errorKey` comes last so that it wins over `part`; its explicit undefined overwrites the old
  // key.
  const done = (part: Partial<SettingsState>) => change({ ...part, errorKey: undefined });
  const refuse = (error: IpcError) => change({ errorKey: ipcErrorKey(error) });

  /** Shows the part that another screen has asked for. */
  function follow(): void {
    const asked = takeSettingsSection();
    if (asked) change({ tab: asked });
  }

  return {
    store,
    async load(): Promise<void> {
      // Runs before the first await, so the asked tab shows at once, even if the settings can't be
      // read.
      follow();
      const settings = await bridge.invoke("settings.get", {});
      if (!settings.ok) return refuse(settings.error);
      // Neither of these two is needed to go on. If one fails, spreading `false` adds nothing:
      // without `info` the page still loads, only with no new version.
      const [rules, info] = await Promise.all([
        bridge.invoke("approvals.rules.list", {}),
        bridge.invoke("app.info", {}),
      ]);
      done({
        loaded: true,
        ...settings.data,
        ...(info.ok && { version: info.data.version }),
        ...(rules.ok && { approvalRules: rules.data.projects }),
      });
      revealSection("preset");
      revealSection("privacy");
    },
    /** Somebody may ask for the other tab while this screen is open. */
    attach: () =>
      onGo(({ to }) => {
        if (to !== "settings") return;
        // The tab has to change first, because the section to reveal is drawn only on the general
        // tab.
        follow();
        revealSection("preset");
      }),

    setTab: (tab: SettingsSection) => change({ tab }),
    async setPreset(preset: SafetyPreset): Promise<void> {
      const answer = await bridge.invoke("settings.setPreset", { preset });
      if (answer.ok) done({ preset });
      else refuse(answer.error);
    },
    async chooseWorkspace(): Promise<void> {
      const answer = await bridge.invoke("settings.chooseWorkspace", {});
      // The request names no folder, so the new one can only be taken from the answer.
      if (answer.ok) done({ workspaceDir: answer.data.workspaceDir });
      else refuse(answer.error);
    },
    async openLogFolder(): Promise<void> {
      const answer = await bridge.invoke("app.openLogFolder", {});
      if (!answer.ok) refuse(answer.error);
    },
    /** The AI asks again from now on. */
    async removeRule(id: string): Promise<void> {
      const answer = await bridge.invoke("approvals.rules.remove", { id });
      if (!answer.ok) return refuse(answer.error);
      // Read anew after the removal, so that the list comes from the bridge and is not worked out
      // here.
      const rules = await bridge.invoke("approvals.rules.list", {});
      done(rules.ok ? { approvalRules: rules.data.projects } : {});
    },
  };
}
