/*
 * Draws the controls that go with the message: files, model, run mode, readings, stop and send. It
 * takes the chat's state from the model's store itself, so that its parent needn't pass it down.
 * The memo comparison at the end names three props and leaves out onSend, which is a new function
 * in each render of the message box; comparing it would redraw the bar with each keystroke.
 */
import { memo } from "react";
import { useFields } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { Button, IconButton } from "../../../kit/button.tsx";
import { FileButton } from "../../../kit/file-button.tsx";
import type { ChatModel } from "../chat-model.ts";
import { ContextCells } from "./context-cells.tsx";
import { ModelPicker } from "./model-picker.tsx";
import { RunModePicker } from "./run-mode-picker.tsx";

export interface ComposerToolbarProps {
  readonly model: ChatModel;
  readonly locale: string;
  readonly needsConsent: boolean;
  /**
   * The bar may keep this function from an earlier render of its parent. It must therefore look up
   * the current text when it is called, as the message box does from its draft store; a text
   * captured during rendering would be out of date.
   */
  readonly onSend: () => Promise<void>;
}

/** What goes with the message, and the way to send it. Typing leaves it as it is. */
export const ComposerToolbar = memo(
  function ComposerToolbar({ model, locale, needsConsent, onSend }: ComposerToolbarProps) {
    const t = useT();
    const { profiles, profileId, activeRunId, waiting, planner, meter } = useFields(
      model.store,
      "profiles",
      "profileId",
      "activeRunId",
      "waiting",
      "planner",
      "meter",
    );
    // Undefined when no account is chosen or the chosen one isn't in the list: compacting and the
    // run mode are then missing, and send is disabled.
    const provider = profiles.find(({ id }) => id === profileId)?.provider;
    // A run in progress doesn't disable send; the button is then labelled as adding to the queue,
    // and stop stands beside it.
    const active = activeRunId !== undefined;
    return (
      <div className="message-bar">
        <FileButton
          label={t("ui.chat.attach")}
          icon="attach"
          iconOnly
          accept="image/*,application/pdf"
          multiple
          onFiles={(files) => void model.attachFiles(files)}
        />
        <ModelPicker model={model} locale={locale} />
        {!needsConsent && (
          <>
            {(provider === "claude" || provider === "antigravity") && (
              <Button
                kind="ghost"
                size="sm"
                className="is-plain"
                disabled={active || waiting !== undefined || planner !== undefined}
                onClick={() => void model.compact()}
              >
                {t("ui.chat.compact")}
              </Button>
            )}
            {provider && <RunModePicker model={model} provider={provider} />}
            <div className="message-bar-end">
              <ContextCells meter={meter} active={active} locale={locale} />
              {active && (
                <IconButton
                  kind="danger"
                  icon="stop"
                  aria-label={t("ui.chat.stop")}
                  onClick={() => void model.stop()}
                />
              )}
              <IconButton
                kind="primary"
                icon="send"
                aria-label={t(active ? "ui.chat.queueAdd" : "ui.chat.send")}
                disabled={!provider}
                onClick={() => void onSend()}
              />
            </div>
          </>
        )}
      </div>
    );
  },
  // The action reads what it needs when it is called.
  (before, after) =>
    before.model === after.model &&
    before.locale === after.locale &&
    before.needsConsent === after.needsConsent,
);
