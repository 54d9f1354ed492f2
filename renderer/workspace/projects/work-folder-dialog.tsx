/*
 * Draws the dialog that turns a folder into a project, step by step: choosing between the two
 * ways, picking a folder that is there already, or naming a new one. The components keep no state
 * of their own; they read it from the model's store and hand presses and typed text back to the
 * model, whose changes draw them again. The `step` in that state decides which body shows, while
 * the error line and the back button are shared by the steps. Buttons and fields are disabled
 * while a call is pending.
 */
import type { ReactNode } from "react";
import { useStore } from "../../foundation/store.ts";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { CheckRow } from "../../kit/checkbox.tsx";
import { Dialog } from "../../kit/dialog.tsx";
import { Field } from "../../kit/form.tsx";
import { Icon, type IconName } from "../../kit/icon.tsx";
import { ErrorLine, Text } from "../../kit/text.tsx";
import { TextInput } from "../../kit/text-fields.tsx";
import { useIsOffered } from "../../navigation/screen.ts";
import type { ProjectsModel } from "./projects-model.ts";
import type { WorkFolderState } from "./projects-state.ts";

export interface WorkFolderDialogProps {
  readonly model: ProjectsModel;
  /** Called once a project stands on the folder. */
  readonly onDone?: () => void;
}

/** Makes a project of a folder that the user works in already, or of a new one. */
export function WorkFolderDialog({ model, onDone }: WorkFolderDialogProps) {
  const t = useT();
  // `parent` lies beside `workFolder` in the store, not within it, so a picked location outlasts
  // going back or closing the dialog.
  const { workFolder, parent } = useStore(model.store);
  // The dialog is open just as long as this state exists; closing it or finishing the flow sets
  // the state to undefined.
  if (!workFolder) return null;
  const { step, errorKey, pending } = workFolder;
  // On the first step the back button closes the dialog, on the other two it returns to the
  // choice. The model's methods are handed over bare here, so they must work without `this`.
  return (
    <Dialog open onClose={model.closeWorkFolder} titleKey="ui.workFolder.title" wide>
      <div className="stack" data-work-step={step}>
        {step === "choose" && <WorkFolderChoose model={model} state={workFolder} />}
        {step === "have" && <WorkFolderHave model={model} state={workFolder} onDone={onDone} />}
        {step === "new" && (
          <WorkFolderNew model={model} state={workFolder} parent={parent} onDone={onDone} />
        )}
        <ErrorLine errorKey={errorKey} />
        <div>
          <Button
            kind="ghost"
            size="sm"
            icon="back"
            disabled={pending}
            onClick={step === "choose" ? model.closeWorkFolder : model.backWorkFolder}
          >
            {t("ui.workFolder.back")}
          </Button>
        </div>
      </div>
    </Dialog>
  );
}

interface StepProps extends WorkFolderDialogProps {
  /**
   * Surely there, since the dialog draws nothing when its own state is undefined.
   */
  readonly state: WorkFolderState;
}

export function WorkFolderChoose({ model, state: { pending } }: StepProps) {
  // Decides only about the extra note below the cards; both options are offered either way.
  const hasCompass = useIsOffered("laBan");
  return (
    <>
      <Text textKey="ui.workFolder.lead" />
      <div className="stack-close">
        <WorkOptionCard
          option="have"
          icon="folderOpen"
          disabled={pending}
          onClick={() => void model.chooseWorkFolder("have")}
        />
        <WorkOptionCard
          option="new"
          icon="add"
          disabled={pending}
          onClick={() => void model.chooseWorkFolder("new")}
        />
      </div>
      {hasCompass && <Text textKey="ui.workFolder.laBanNote" caption muted />}
    </>
  );
}

export interface WorkOptionCardProps {
  /**
   * Forms the text keys: `have` reads `ui.workFolder.have.title` and `ui.workFolder.have.line`, so
   * another option would need both texts.
   */
  readonly option: "have" | "new";
  readonly icon: IconName;
  readonly disabled: boolean;
  readonly onClick: () => void;
}

export function WorkOptionCard({ option, icon, disabled, onClick }: WorkOptionCardProps) {
  const t = useT();
  const title = t(`ui.workFolder.${option}.title`);
  return (
    <Button
      kind="ghost"
      className="is-plain option-card"
      disabled={disabled}
      probeLabel={title}
      data-work-option={option}
      onClick={onClick}
    >
      <Icon name={icon} size={20} />
      <span className="grow">
        <span className="label strong">{title}</span>
        <span className="caption soft">{t(`ui.workFolder.${option}.line`)}</span>
      </span>
    </Button>
  );
}

/**
 * Until a folder is picked, only the line of text and the pick button show. Then come the path,
 * the notes that fit the folder and the button that opens it. `big` is looked at apart from
 * `repo`, so its note can stand below either of the others.
 */
export function WorkFolderHave({ model, state, onDone }: StepProps) {
  const t = useT();
  const { picked, pending, agreed } = state;
  // With `repo` at "none", opening waits for the ticked box; with any other value, "outer"
  // included, it does not. `openFolder` makes the same check again, so the two must change
  // together.
  const needsConsent = picked?.repo === "none" && !agreed;
  return (
    <>
      <Text textKey="ui.workFolder.have.line" />
      <div>
        <Button
          kind={picked ? "secondary" : "primary"}
          icon="folderOpen"
          disabled={pending}
          onClick={() => void model.pickFolder("open")}
        >
          {t(picked ? "ui.workFolder.change" : "ui.workFolder.pick")}
        </Button>
      </div>
      {picked && (
        <p className="path-line" data-work-picked>
          {t("ui.workFolder.picked", { path: picked.path })}
        </p>
      )}
      {picked?.repo === "none" && (
        <WorkNote kind="savePoints">
          <p className="label strong">{t("ui.workFolder.savePoints.title")}</p>
          <Text textKey="ui.workFolder.savePoints.body" />
          <CheckRow
            label={t("ui.workFolder.savePoints.agree")}
            checked={agreed}
            disabled={pending}
            onChange={model.setSavePointsAgreed}
          />
        </WorkNote>
      )}
      {picked?.repo === "outer" && (
        <WorkNote kind="outer">
          <Text textKey="ui.workFolder.outer" />
        </WorkNote>
      )}
      {picked?.big && (
        <WorkNote kind="big">
          <Text textKey="ui.workFolder.big" />
        </WorkNote>
      )}
      {picked && (
        <div className="row row-wrap">
          <Button
            kind="primary"
            disabled={pending || needsConsent}
            onClick={() => void model.openFolder(onDone)}
          >
            {t("ui.workFolder.open")}
          </Button>
          {needsConsent && (
            <span className="caption muted" data-work-needed>
              {t("ui.workFolder.savePoints.needed")}
            </span>
          )}
        </div>
      )}
    </>
  );
}

export interface WorkNoteProps {
  /**
   * Goes only into the `data-work-note` attribute; the look is the same for each kind.
   */
  readonly kind: "savePoints" | "outer" | "big";
  readonly children: ReactNode;
}

export function WorkNote({ kind, children }: WorkNoteProps) {
  return (
    <div className="card card-notice card-compact stack-close" data-work-note={kind}>
      {children}
    </div>
  );
}

/**
 * An empty or overlong name does not disable the button: `createFolder` refuses it and sets
 * `nameError`, which the field shows until the name is edited.
 */
export function WorkFolderNew({
  model,
  state,
  parent,
  onDone,
}: StepProps & { readonly parent?: string }) {
  const t = useT();
  const { name, nameError, pending, workspaceDir } = state;
  // A picked location wins over the workspace folder from the settings. While neither is known,
  // the location line is left out.
  const location = parent ?? workspaceDir;
  // Shared by the Enter key and the button, so both meet the same checks in the model.
  const create = () => void model.createFolder(onDone);
  return (
    <>
      <Text textKey="ui.workFolder.new.line" />
      <Field
        labelKey="ui.workFolder.name"
        errorKey={nameError ? "ui.workFolder.name.error" : undefined}
      >
        <TextInput
          value={name}
          disabled={pending}
          autoComplete="off"
          // Who chose a new folder goes on with its name.
          // oxlint-disable-next-line jsx-a11y/no-autofocus
          autoFocus
          onChange={(event) => model.setFolderName(event.target.value)}
          onKeyDown={(event) => {
            // While an input method is composing, as when typing Vietnamese, Enter belongs to the
            // unfinished text and must not create the folder.
            if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
            event.preventDefault();
            // Keeps the key press from handlers further up, which could act on the same Enter.
            event.stopPropagation();
            create();
          }}
        />
      </Field>
      <div className="row row-wrap">
        {location && (
          <p className="path-line" data-work-location>
            {t("ui.workFolder.location", { path: location })}
          </p>
        )}
        <Button size="sm" disabled={pending} onClick={() => void model.pickFolder("parent")}>
          {t("ui.workFolder.location.change")}
        </Button>
      </div>
      <div>
        <Button kind="primary" icon="add" disabled={pending} onClick={create}>
          {t("ui.workFolder.create")}
        </Button>
      </div>
    </>
  );
}
