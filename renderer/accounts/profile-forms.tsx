/*
 * Holds the inline forms that change an existing account: its label, its model and its API key.
 * Each one runs its save through `usePending`, which also drives the busy state of the submit
 * button, and calls `onDone` only when the model reports success. After a failed save the form
 * therefore stays open. Label and model are edited as local drafts, while the key is taken from
 * the form element on submit.
 */
import type { ModelChoice, ProfileView } from "@app/shared/ipc/accounts";
import { modelLabel } from "@app/shared/runs/model-labels";
import { useState } from "react";
import { useT } from "../foundation/text.tsx";
import type { Translator } from "../foundation/translator.ts";
import { Button } from "../kit/button.tsx";
import { Field, Form } from "../kit/form.tsx";
import { InPlace } from "../kit/in-place.tsx";
import { Select, type SelectOption } from "../kit/select.tsx";
import { Text } from "../kit/text.tsx";
import { TextInput } from "../kit/text-fields.tsx";
import { modelChoicesOf } from "./profile-choice.ts";
import type { AccountsModel } from "./accounts-model.ts";
import { ApiKeyField, takeApiKey } from "./api-key-field.tsx";
import { usePending } from "../kit/use-pending.ts";

export interface ProfileFormProps {
  readonly model: AccountsModel;
  readonly profile: ProfileView;
  readonly onDone: () => void;
}

export function RenameForm({ model, profile, onDone }: ProfileFormProps) {
  const t = useT();
  // Starts from the stored label, not from `profileLabel`, so a built-in account shows its raw
  // name here, such as "default", rather than the translated one.
  const [label, setLabel] = useState(profile.label);
  const [pending, run] = usePending();
  const save = async () => {
    if (await model.rename(profile.id, label)) onDone();
  };
  return (
    <InPlace className="account-form">
      <Form name="rename" className="field-row" onSubmit={() => run(save)}>
        <Field labelKey="ui.accounts.labelField" className="grow">
          <TextInput value={label} onChange={({ target }) => setLabel(target.value)} />
        </Field>
        <Button submit kind="primary" busy={pending}>
          {t("ui.accounts.renameSave")}
        </Button>
        <Button onClick={onDone}>{t("common.cancel")}</Button>
      </Form>
    </InPlace>
  );
}

/** The models in the order in which they are offered, with a chosen one that the list does not know. */
function modelOptions(
  choices: readonly ModelChoice[],
  draft: string,
  customRefused: boolean,
): readonly SelectOption[] {
  const option = ({ id, label }: ModelChoice) => ({ value: id, label });
  // A choice with any other group, or with none, counts as current and is listed before the older
  // ones.
  const isOlder = ({ group }: ModelChoice) => group === "older";
  // An empty draft means the default, which `ModelForm` lists itself, so it must not become a
  // custom entry. A refused custom model gets no entry either.
  const isCustom = !customRefused && draft !== "" && !choices.some(({ id }) => id === draft);
  // Filtering keeps the given order within each part. With choices a, b (older) and c and the
  // draft x, the result is a, c, x, b.
  return [
    ...choices.filter((choice) => !isOlder(choice)).map(option),
    ...(isCustom ? [{ value: draft, label: modelLabel(choices, draft) }] : []),
    ...choices.filter(isOlder).map(option),
  ];
}

/**
 * Names the default as exactly as the account's data allows: a plain text without `modelInfo`, the
 * model alone without an effort, else both. An effort "high" is looked up as
 * `ui.chat.effort.high`.
 */
function defaultModelText({ modelInfo, modelChoices = [] }: ProfileView, t: Translator): string {
  if (!modelInfo) return t("ui.accounts.model.default");
  const model = modelLabel(modelChoices, modelInfo.model);
  if (modelInfo.effort === undefined) return t("ui.accounts.model.defaultNamedNoEffort", { model });
  const effort = t(`ui.chat.effort.${modelInfo.effort}`);
  return t("ui.accounts.model.defaultNamed", { model, effort });
}

export function ModelForm({ model, profile, onDone }: ProfileFormProps) {
  const t = useT();
  // The empty string stands for "no model chosen" and matches the value of the first option.
  // Saving it hands "" to `setModel`, and `profileModel` treats "" like a missing model.
  const [draft, setDraft] = useState(profile.model ?? "");
  const [pending, run] = usePending();
  const choices = modelChoicesOf(profile);
  const save = async () => {
    if (await model.setModel(profile.id, draft)) onDone();
  };
  return (
    <InPlace className="account-form">
      <Form name="model" className="stack-close" onSubmit={() => run(save)}>
        <div className="field-row">
          <Field labelKey="ui.accounts.model.field" className="grow">
            <Select
              name="model"
              label={t("ui.accounts.model.field")}
              options={[
                { value: "", label: defaultModelText(profile, t) },
                ...modelOptions(choices, draft, profile.provider === "antigravity"),
              ]}
              value={draft}
              onChange={setDraft}
            />
          </Field>
          <Button submit kind="primary" busy={pending}>
            {t("ui.accounts.model.save")}
          </Button>
          <Button onClick={onDone}>{t("common.cancel")}</Button>
        </div>
        <Text textKey="ui.accounts.model.hint" caption muted />
      </Form>
    </InPlace>
  );
}

interface KeyFormProps extends Pick<ProfileFormProps, "model" | "profile"> {
  /** Without it the account lacks its key, and the form stays until it has one. */
  readonly onDone?: () => void;
}

export function KeyForm({ model, profile, onDone }: KeyFormProps) {
  const t = useT();
  const [pending, run] = usePending();
  const save = (form: HTMLFormElement) => {
    // Read in the submit handler itself, before the pending task starts, because the task receives
    // no form element.
    const key = takeApiKey(form);
    run(async () => {
      // Without `onDone` a success closes nothing here: the form goes when the parent renders the
      // account with its key.
      if (await model.setApiKey(profile.id, key)) onDone?.();
    });
  };
  return (
    <Form name="apiKey" className="field-row account-form" onSubmit={save}>
      <ApiKeyField provider={profile.provider} />
      <Button submit busy={pending}>
        {t("ui.accounts.keySave")}
      </Button>
      {onDone && <Button onClick={onDone}>{t("common.cancel")}</Button>}
    </Form>
  );
}
