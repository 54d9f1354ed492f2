/*
 * Renders the inline form that adds an account for one provider and passes the chosen mode, the
 * label and, where asked for, a key to `model.add`. The mode steers the rest of the form: it
 * decides whether the key field appears and which hints are listed. Mode and label live in
 * component state, while the key is read from the form element at submit time. The form closes
 * through `onDone` once the add has succeeded, or on cancel.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import type { ProfileMode } from "@app/shared/runs/error-cards";
import type { ProviderId } from "@app/shared/runs/run-events";
import { useState } from "react";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Field, Form } from "../kit/form.tsx";
import { InPlace } from "../kit/in-place.tsx";
import { RadioGroup } from "../kit/radio-group.tsx";
import { Text } from "../kit/text.tsx";
import { TextInput } from "../kit/text-fields.tsx";
import { ACCOUNT_MODES } from "./account-forms.ts";
import type { AccountsModel } from "./accounts-model.ts";
import { ApiKeyField, takeApiKey } from "./api-key-field.tsx";
import { usePending } from "../kit/use-pending.ts";

const ADD_KEY_HINT_KEYS: Readonly<Record<ProviderId, string>> = {
  claude: "ui.accounts.addHintKeyClaude",
  codex: "ui.accounts.addHintKeyCodex",
  antigravity: "ui.accounts.addHintKey",
};

/** What to know before adding an account of this kind. */
function addHints(provider: ProviderId, mode: ProfileMode): readonly string[] {
  // There is no default case: under strict null checks a new `ProfileMode` fails to compile here
  // until it gets its own hints.
  switch (mode) {
    case "apiKey":
      return [ADD_KEY_HINT_KEYS[provider], "ui.accounts.apiKeyNote"];
    case "login":
      return ["ui.accounts.addHintLogin", "ui.accounts.addHintPrivate"];
    case "subscription":
      return ["ui.accounts.addHintLogin"];
  }
}

export interface AddAccountFormProps {
  readonly model: AccountsModel;
  readonly provider: ProviderId;
  /** The accounts that are there already. */
  readonly section: readonly ProfileView[];
  /**
   * Called after a successful add and on cancel alike, so it does not tell the caller whether an
   * account was added.
   */
  readonly onDone: () => void;
}

export function AddAccountForm({ model, provider, section, onDone }: AddAccountFormProps) {
  const t = useT();
  // Google lets one account of a plan work on a computer.
  const hasPlan = section.some((profile) => profile.mode === "subscription");
  // With a subscription account in the section, a list of subscription and apiKey shrinks to
  // apiKey alone, and the radio group below disappears because one mode is left.
  const modes = ACCOUNT_MODES[provider].filter((each) => each !== "subscription" || !hasPlan);
  // The `!` relies on at least one mode surviving the filter. The initial value is read on mount
  // only, so later changes of `modes` do not move the selection.
  const [mode, setMode] = useState(modes[0]!);
  const [label, setLabel] = useState("");
  const [pending, run] = usePending();
  // A Gemini key is entered in the account's own row, where it can also be changed.
  const asksKey = mode === "apiKey" && provider !== "antigravity";

  const submit = (form: HTMLFormElement) => {
    // Taken before the async work starts, while the submitted form is at hand. Without a key field
    // there is nothing to read, so the key stays undefined.
    const key = asksKey ? takeApiKey(form) : undefined;
    run(async () => {
      // A falsy result leaves the form open with mode and label intact, so the user can try again.
      if (await model.add(provider, mode, label, key)) onDone();
    });
  };

  return (
    <InPlace className="account-form">
      <Form name="addAccount" className="stack" onSubmit={submit}>
        {modes.length > 1 && (
          <div className="stack-tight">
            <span className="label strong">{t("ui.accounts.modeField")}</span>
            <RadioGroup
              name={`mode-${provider}`}
              label={t("ui.accounts.modeField")}
              className="row row-wrap mode-choices"
              options={modes.map((value) => ({ value, label: t(`ui.accounts.mode.${value}`) }))}
              value={mode}
              onChange={setMode}
            />
          </div>
        )}
        <Field labelKey="ui.accounts.labelField">
          <TextInput
            name="label"
            value={label}
            autoComplete="off"
            onChange={({ target }) => setLabel(target.value)}
          />
        </Field>
        {asksKey && <ApiKeyField provider={provider} />}
        <div className="stack-tight">
          {addHints(provider, mode).map((hint) => (
            <Text key={hint} textKey={hint} caption muted />
          ))}
        </div>
        <div className="row row-wrap">
          <Button submit kind="primary" busy={pending}>
            {t("ui.accounts.addSubmit")}
          </Button>
          <Button onClick={onDone}>{t("common.cancel")}</Button>
        </div>
      </Form>
    </InPlace>
  );
}
