/*
 * Shows a dialog while an AI tool's own sign-in waits for the user in the browser. The login wait
 * model decides what is seen: no item means no dialog, a failed phase a short message, and
 * anything else the body with link, code entry and buttons. Each button calls the model, whose
 * store then draws the dialog again.
 */
import { useModel } from "../foundation/model.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Dialog } from "../kit/dialog.tsx";
import { Field, Form } from "../kit/form.tsx";
import { SignLine } from "../kit/sign-line.tsx";
import { ErrorLine, Text } from "../kit/text.tsx";
import { TextInput } from "../kit/text-fields.tsx";
import { getLoginWaitModel, type LoginWaitModel, type LoginWaitState } from "./login-wait-model.ts";

export function LoginWaitHost({ bridge }: { readonly bridge: PageBridge }) {
  // The model is looked up for the given bridge, while the dialog below takes any model handed to
  // it.
  const model = useModel(() => getLoginWaitModel(bridge), [bridge]);
  return <LoginWaitDialog model={model} />;
}

interface LoginWaitProps {
  readonly model: LoginWaitModel;
}

/** Says what to do in the browser while an AI tool's own sign-in waits for it. */
export function LoginWaitDialog({ model }: LoginWaitProps) {
  const t = useT();
  const state = useStore(model.store);
  const { item, phase, failKey } = state;
  // The hooks above must stay before this return, since React needs the same hooks on every
  // render.
  if (!item) return null;
  // The sign-in is over here, so closing only closes. In the dialog further down, closing cancels
  // the sign-in that still waits.
  if (phase === "failed")
    return (
      <Dialog open onClose={model.close} titleKey="setup.loginWait.title">
        <Text textKey={failKey ?? "setup.fix.login.error"} />
        <div className="dialog-actions">
          <Button autoFocus onClick={model.close}>
            {t("setup.loginWait.close")}
          </Button>
        </div>
      </Dialog>
    );
  return (
    <Dialog open steady onClose={() => void model.cancel()} titleKey="setup.loginWait.title">
      <LoginWaitBody model={model} state={state} />
    </Dialog>
  );
}

function LoginWaitBody({ model, state }: LoginWaitProps & { readonly state: LoginWaitState }) {
  const t = useT();
  const { item, phase, codeBox, deviceCode, deviceAsked, url, codeSent, errorKey } = state;
  // The code form and the button to reopen the page appear only in this phase; any other phase
  // that gets here reads as opening.
  const waits = phase === "waiting";
  // The device code is offered for Codex alone, and only until it has been asked for or has
  // arrived. Cancelling is possible in each phase shown here.
  return (
    <div className="stack" data-login-wait={item}>
      <SignLine sign="busy" live>
        {t(`setup.loginWait.${phase === "waiting" ? "waiting" : "opening"}`)}
      </SignLine>
      {deviceCode && (
        <p className="label">{t("setup.loginWait.deviceCode", { code: deviceCode })}</p>
      )}
      {url && (
        <div className="stack-close">
          <Text textKey="setup.loginWait.openFailed" />
          <p className="login-url" data-login-url>
            {url}
          </p>
        </div>
      )}
      {waits && codeBox && <CodeForm model={model} item={item} sent={!!codeSent} />}
      {codeSent && <Text textKey="setup.loginWait.codeSent" />}
      <ErrorLine errorKey={errorKey} />
      <div className="dialog-actions">
        {item === "login_codex" && !deviceCode && !deviceAsked && (
          <Button onClick={() => void model.device()}>{t("setup.loginWait.device")}</Button>
        )}
        {waits && (
          <Button icon="external" onClick={() => void model.reopen()}>
            {t("setup.loginWait.reopen")}
          </Button>
        )}
        <Button kind="danger" onClick={() => void model.cancel()}>
          {t("setup.loginWait.cancel")}
        </Button>
      </div>
    </div>
  );
}

interface CodeFormProps extends LoginWaitProps {
  readonly item: LoginWaitState["item"];
  /**
   * Locks the field and its button once a code has gone out, so it isn't sent twice.
   */
  readonly sent: boolean;
}

function CodeForm({ model, item, sent }: CodeFormProps) {
  const t = useT();
  const submit = async (form: HTMLFormElement) => {
    // The field keeps its own value and is found by name, so "loginCode" must match the TextInput
    // below.
    const { value } = form.elements.namedItem("loginCode") as HTMLInputElement;
    // Emptied only when the model reports success; otherwise the typed code stays to be corrected.
    if (await model.sendCode(value)) form.reset();
  };
  // Every item but Claude's gets the Antigravity label. Whether a code is asked for at all is
  // decided by `codeBox` in the body.
  const tool = item === "login_claude" ? "claude" : "antigravity";
  return (
    <Form name="loginCode" className="field-row" onSubmit={(form) => void submit(form)}>
      <Field labelKey={`setup.loginWait.codeLabel.${tool}`} className="grow">
        <TextInput name="loginCode" autoComplete="off" spellCheck={false} disabled={sent} />
      </Field>
      <Button submit disabled={sent}>
        {t("setup.loginWait.codeSend")}
      </Button>
    </Form>
  );
}
