/*
 * Draws the form that makes a project from a template. What is typed lives in the component's own
 * state, while templates, errors, notes and the Python question come from the model's store. The
 * chosen template decides which answer fields appear, and every edit goes through one function
 * that also clears that field's error. Submitting hands the answers to the model; if a
 * pythonConsent then stands in the store, the submit button is disabled until the question is
 * settled.
 */
import { TITLE_MAX } from "@app/shared/clean-title";
import type { TemplateView } from "@app/shared/ipc/projects";
import { useState, type ComponentProps } from "react";
import { useStore } from "../../foundation/store.ts";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { Choice } from "../../kit/checkbox.tsx";
import { Field, Form } from "../../kit/form.tsx";
import { Select } from "../../kit/select.tsx";
import { ErrorLine, Text } from "../../kit/text.tsx";
import { TextArea, TextInput } from "../../kit/text-fields.tsx";
import type { ProjectsModel } from "./projects-model.ts";
import type { PythonConsent } from "./projects-state.ts";
import {
  BANK_BINS,
  EMPTY_TEMPLATE_FORM,
  formFieldsOf,
  IDEA_MAX,
  isFormField,
  sortTemplatesByGroup,
  templateGroupOf,
} from "./template-form.ts";

export interface NewProjectFormProps {
  readonly model: ProjectsModel;
  readonly onCancel?: () => void;
}

export function NewProjectForm({ model, onCancel }: NewProjectFormProps) {
  const t = useT();
  const state = useStore(model.store);
  const { templates, fieldErrors, pythonConsent } = state;
  // Answers are kept by field name, not by template, so a title typed for one template is still
  // there after another is chosen. A field without an entry is shown as an empty string, which
  // keeps its input controlled from the start.
  const [form, setForm] = useState(EMPTY_TEMPLATE_FORM);
  // The update works from the latest state, so two edits in one render do not overwrite each
  // other. The error goes at the first change, because it was about the old value.
  const put = (field: string, value: string) => {
    setForm((typed) => ({ ...typed, [field]: value }));
    model.clearFieldError(field);
  };
  // Until the user picks one, the first template in the store's list counts as chosen; with no
  // templates yet the id is empty. The derived id is therefore laid over the form on submit, since
  // form.templateId alone may still be unset.
  const templateId = form.templateId || templates[0]?.id || "";
  // A template may name its own label for a field. Without one the common label is used: "price"
  // falls back to "ui.projects.form.price".
  const labels = templates.find(({ id }) => id === templateId)?.labels;
  return (
    <Form
      name="new-project"
      className="card stack"
      onSubmit={() => void model.create({ ...form, templateId })}
    >
      <div className="stack-tight">
        <h2 className="card-title">{t("ui.projects.form.heading")}</h2>
        <Text textKey="ui.projects.form.intro" caption muted />
      </div>
      <TemplatePicker
        templates={templates}
        chosen={templateId}
        errorKey={fieldErrors.templateId}
        onChoose={(id) => put("templateId", id)}
      />
      <div className="pair">
        {formFieldsOf(templateId, templates)
          .filter(isFormField)
          .map((field) => (
            <AnswerField
              key={field}
              field={field}
              labelKey={labels?.[field] ?? `ui.projects.form.${field}`}
              errorKey={fieldErrors[field]}
              value={form[field] ?? ""}
              onChange={(value) => put(field, value)}
            />
          ))}
      </div>
      <ErrorLine errorKey={state.errorKey} />
      {state.noticeKey && <Text textKey={state.noticeKey} muted />}
      {state.installedVersion && (
        <Text textKey="ui.python.installed" vars={{ version: state.installedVersion }} muted />
      )}
      {pythonConsent && <PythonQuestion model={model} consent={pythonConsent} />}
      <div className="row">
        <Button kind="primary" submit disabled={!!pythonConsent} busy={state.creating}>
          {t("ui.projects.form.submit")}
        </Button>
        {onCancel && <Button onClick={onCancel}>{t("common.cancel")}</Button>}
      </div>
    </Form>
  );
}

interface TemplatePickerProps {
  readonly templates: readonly TemplateView[];
  readonly chosen: string;
  readonly errorKey?: string;
  readonly onChoose: (templateId: string) => void;
}

function TemplatePicker({ templates, chosen, errorKey, onChoose }: TemplatePickerProps) {
  const t = useT();
  const sorted = sortTemplatesByGroup(templates);
  // A Set keeps the order in which values were first added, so the headings follow the sorted
  // list. Templates of the groups a, a, b give two headings, a with two members and then b with
  // one.
  const groups = [...new Set(sorted.map(templateGroupOf))].map((group) => ({
    group,
    members: sorted.filter((template) => templateGroupOf(template) === group),
  }));
  return (
    <fieldset className="choices" data-template-cards>
      <legend className="sr-only">{t("ui.projects.form.templateId")}</legend>
      {groups.map(({ group, members }) => (
        <div key={group} className="choices">
          <p className="caption muted">{t(`projects.group.${group}`)}</p>
          {members.map(({ id, titleKey, descriptionKey }) => (
            <Choice
              key={id}
              label={t(titleKey)}
              checked={id === chosen}
              onChange={() => onChoose(id)}
            >
              <span>
                <span className="label">{t(titleKey)}</span>
                {id === chosen && <span className="caption soft">{t(descriptionKey)}</span>}
              </span>
            </Choice>
          ))}
        </div>
      ))}
      <ErrorLine errorKey={errorKey} />
    </fieldset>
  );
}

interface AnswerFieldProps {
  readonly field: string;
  readonly labelKey: string;
  readonly errorKey?: string;
  readonly value: string;
  readonly onChange: (value: string) => void;
}

/**
 * This only asks for a numeric keyboard. The value stays a string, and nothing here rejects
 * letters.
 */
const NUMERIC_FIELDS = new Set(["price", "accountNumber"]);
/** These take a whole row; the others stand in pairs. */
const WIDE_FIELDS = new Set(["title", "idea"]);

function AnswerField({ field, labelKey, errorKey, value, onChange }: AnswerFieldProps) {
  const t = useT();
  // These props are shared by the one-line and the many-line input. Using satisfies checks them
  // against TextInput and also allows the data attribute, while the object keeps its own narrower
  // type.
  const input = {
    name: field,
    value,
    autoComplete: "off",
    "data-project-field": field,
    // The event is unwrapped here, so the caller gets a bare string from the text inputs just as
    // it does from the bank list.
    onChange: (event: { readonly target: { readonly value: string } }) =>
      onChange(event.target.value),
  } satisfies ComponentProps<typeof TextInput> & { readonly "data-project-field": string };
  return (
    <Field
      labelKey={labelKey}
      errorKey={errorKey}
      className={WIDE_FIELDS.has(field) ? "pair-wide" : undefined}
    >
      {field === "bankBin" ? (
        <BankSelect label={t(labelKey)} value={value} onChange={onChange} />
      ) : field === "idea" ? (
        <TextArea {...input} minRows={3} maxLength={IDEA_MAX} />
      ) : (
        <TextInput
          {...input}
          inputMode={NUMERIC_FIELDS.has(field) ? "numeric" : undefined}
          maxLength={field === "title" ? TITLE_MAX : undefined}
        />
      )}
    </Field>
  );
}

interface BankSelectProps {
  readonly label: string;
  readonly value: string;
  readonly onChange: (value: string) => void;
}

function BankSelect({ label, value, onChange }: BankSelectProps) {
  const t = useT();
  // The first option has the empty value, so an unanswered field shows the prompt and not the
  // first bank. Picking it again takes the answer back.
  return (
    <Select
      name="bankBin"
      label={label}
      options={[
        { value: "", label: t("ui.projects.form.bankPick") },
        ...BANK_BINS.map((bin) => ({ value: bin, label: t(`ui.projects.bank.${bin}`) })),
      ]}
      value={value}
      onChange={onChange}
    />
  );
}

interface PythonQuestionProps {
  readonly model: ProjectsModel;
  readonly consent: PythonConsent;
}

function PythonQuestion({ model, consent }: PythonQuestionProps) {
  const t = useT();
  // While installing is true both buttons are disabled, so neither a second yes nor a late no can
  // be pressed during the installation.
  const { templateTitleKey, display, installing } = consent;
  // An empty key is passed on as it is and never looked up as a text.
  const template = templateTitleKey && t(templateTitleKey);
  return (
    <div className="card card-notice card-compact stack-close" role="alert">
      <Text textKey="ui.python.consent.template" vars={{ template }} />
      <p className="mono">{display}</p>
      {installing && <Text textKey="ui.python.installing" caption />}
      <div className="row">
        <Button kind="primary" disabled={installing} onClick={() => void model.confirmPython()}>
          {t("ui.health.consent.confirm")}
        </Button>
        <Button disabled={installing} onClick={model.declinePython}>
          {t("ui.python.consent.decline")}
        </Button>
      </div>
    </div>
  );
}
