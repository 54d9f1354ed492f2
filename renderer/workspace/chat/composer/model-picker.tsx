/*
 * Draws the composer's button that sums up account, model and effort, and the popover in which all
 * three are chosen. The picks live in the chat store and go back there through the chat's own
 * methods, so the component keeps no state. An undefined model or effort in the store means that
 * the user made no choice: the menu then holds an empty value and names the account's usual one.
 * Each value rests on the one before it, from account to provider, to model choices, to the model
 * in use, to the efforts it offers.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import { modelEntry, modelLabel } from "@app/shared/runs/model-labels";
import { EFFORTS, type Effort } from "@app/shared/runs/run-events";
import {
  modelChoicesOf,
  profileEffort,
  profileModel,
  profileModelLabel,
  selectableProfiles,
} from "../../../accounts/profile-choice.ts";
import { profileLabel } from "../../../accounts/profile-facts.ts";
import { useFields } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import type { Translator } from "../../../foundation/translator.ts";
import { Button } from "../../../kit/button.tsx";
import { formatDateTime } from "../../../kit/date-time.ts";
import { Field } from "../../../kit/form.tsx";
import {
  focusModelMenu,
  keepOpenOnPanelEscape,
  ModelMenu,
  openSubmenu,
} from "../../../kit/model-menu.tsx";
import { Popover } from "../../../kit/popover.tsx";
import { Select } from "../../../kit/select.tsx";
import type { ChatModel } from "../chat-model.ts";
import { ProviderMark } from "../provider-mark.tsx";

/** An account in the list, with what speaks against it. */
export function profileOptionLabel(
  t: Translator,
  profile: ProfileView,
  locale: string,
  profiles: readonly ProfileView[],
): string {
  const vars = { provider: t(`ui.provider.${profile.provider}`), label: profileLabel(profile, t) };
  if (profile.blocked) {
    // A block is told before any quota, so a blocked account with a used-up quota shows the block
    // alone. When the blocking account is not in the list, its label stays empty and the text
    // still says that the account is blocked.
    const keeper = profiles.find(({ id }) => id === profile.blocked?.by);
    const label = keeper ? profileLabel(keeper, t) : "";
    return `${t("ui.chat.profileOption", vars)} - ${t("ui.accounts.blocked", { label })}`;
  }
  if (!profile.quota) return t("ui.chat.profileOption", vars);
  const { until } = profile.quota;
  // A quota without an end time is still a quota: it gets its own wording here, as there is no
  // time to format.
  if (until === undefined) return t("ui.chat.profileOptionQuotaUnknown", vars);
  return t("ui.chat.profileOptionQuota", { ...vars, time: formatDateTime(until, locale) });
}

/**
 * Ids that have a hint text. They are compared exactly with a choice's id, and each one added
 * needs its own `ui.chat.model.hint.` text.
 */
const WITH_HINT: readonly string[] = ["fable", "opus", "sonnet", "haiku"];

/** Codex says for each model how hard it can think; the others always offer all. */
function effortsOf(profile: ProfileView | undefined, offered?: readonly string[]) {
  // An empty list makes the menu leave out its effort part, here because there is no account to
  // ask about.
  if (!profile) return [];
  if (profile.provider !== "codex") return EFFORTS;
  // Filtering the shared list keeps its order and drops names it does not know: with a, b, c
  // shared and c, a, x offered, the result is a, c. When nothing is known about the model,
  // `offered` is undefined and the result is empty.
  return EFFORTS.filter((effort) => offered?.includes(effort));
}

export interface ModelPickerProps {
  readonly model: ChatModel;
  /**
   * Needed for the time at which an account's quota ends.
   */
  readonly locale: string;
}

/** Which AI the next message goes to: the account, its model, and how hard it thinks. */
export function ModelPicker({ model: chat, locale }: ModelPickerProps) {
  const t = useT();
  const state = useFields(
    chat.store,
    "profiles",
    "profileId",
    "models",
    "providerLogos",
    "model",
    "effort",
    "pickerOpen",
    "pickerSub",
    "pickerNarrow",
  );
  const { profiles, profileId, model, effort } = state;
  const profile = profiles.find(({ id }) => id === profileId);
  const provider = profile?.provider;
  const choices = modelChoicesOf(profile, provider && state.models[provider]);
  // The user's own choice wins over the account's model. The efforts below must follow the model
  // that is really used, even when nobody picked one.
  const used = model ?? (profile && profileModel(profile));
  const efforts = effortsOf(profile, used ? modelEntry(choices, used)?.efforts : undefined);
  const usualModel = profile && profileModelLabel(profile, choices);
  // This asks with the model in use, not with the account's own, so the usual effort is looked up
  // for the model picked here.
  const usualEffort = profile && profileEffort(profile, choices, used);
  const effortText = (value?: string) => t(`ui.chat.effort.${value ?? "default"}`);

  // A picked model is an id and still needs its label, while `usualModel` is a label already. With
  // neither, the text for the default model stands in.
  const summary = provider
    ? t("ui.chat.picker.summary", {
        provider: t(`ui.provider.${provider}`),
        model: model ? modelLabel(choices, model) : (usualModel ?? t("ui.chat.model.default")),
        effort: effortText(effort ?? usualEffort),
      })
    : t("ui.chat.profile");
  // Spreading `false` adds nothing, so a row without a hint has no `hint` key at all.
  const rowOf = ({ id, label }: (typeof choices)[number]) => ({
    value: id,
    label,
    ...(WITH_HINT.includes(id) && { hint: t(`ui.chat.model.hint.${id}`) }),
  });
  // The older models get a submenu of their own. The main list below uses the opposite test, so a
  // choice lands in exactly one of the two.
  const older = choices.filter(({ group }) => group === "older").map(rowOf);

  return (
    <Popover
      open={state.pickerOpen}
      onOpenChange={(open) => {
        chat.setPickerOpen(open);
        // The focus waits for the next frame, because the menu has to be rendered from the new
        // state before anything in it can take the focus.
        if (open) requestAnimationFrame(() => focusModelMenu(document));
      }}
      onEscape={keepOpenOnPanelEscape}
      titleKey="ui.chat.picker.title"
      triggerClassName="picker"
      trigger={
        <Button
          kind="ghost"
          size="sm"
          className="is-plain picker-button"
          iconAfter="chevronsUpDown"
          title={summary}
        >
          {provider && <ProviderMark provider={provider} logos={state.providerLogos} />}
          <span className="one-line">{summary}</span>
        </Button>
      }
    >
      <Field labelKey="ui.chat.profile">
        <Select
          name="profile"
          label={t("ui.chat.profile")}
          value={profileId ?? ""}
          options={selectableProfiles(profiles, profileId).map((option) => ({
            value: option.id,
            label: profileOptionLabel(t, option, locale, profiles),
          }))}
          onChange={chat.selectProfile}
        />
      </Field>
      <hr className="menu-line" />
      <ModelMenu
        value={model ?? ""}
        models={[
          {
            value: "",
            label: usualModel
              ? t("ui.chat.model.defaultNamed", { model: usualModel })
              : t("ui.chat.model.default"),
          },
          ...choices.filter(({ group }) => group !== "older").map(rowOf),
        ]}
        older={older}
        onChange={(value) => chat.selectModel(value || undefined)}
        effort={
          efforts.length === 0
            ? undefined
            : {
                value: effort ?? "",
                options: [
                  {
                    value: "",
                    label: usualEffort
                      ? t("ui.chat.effort.defaultNamed", { effort: effortText(usualEffort) })
                      : effortText(),
                  },
                  ...efforts.map((value) => ({ value, label: effortText(value) })),
                ],
                // The row for the usual effort has the value "", which goes back to the store as
                // undefined. The cast holds because the other rows are built from `EFFORTS`.
                onChange: (value) => chat.selectEffort((value || undefined) as Effort | undefined),
              }
        }
        sub={openSubmenu(state.pickerSub, efforts.length > 0, older.length > 0)}
        narrow={state.pickerNarrow ?? false}
        onSubChange={chat.setPickerSub}
        labels={{
          models: t("ui.chat.model.label"),
          effort: t("ui.chat.effort.label"),
          older: t("ui.chat.model.menu.older"),
          olderHint: t("ui.chat.model.hint.older"),
          back: t("ui.chat.model.menu.back"),
          hint: t("ui.chat.effort.hint"),
        }}
      />
    </Popover>
  );
}
