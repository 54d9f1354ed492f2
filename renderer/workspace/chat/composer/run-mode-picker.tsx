/*
 * Shows the run mode of the chosen account as a button and, inside a task, opens a list of its
 * provider's modes. The mode shown comes from the store, and a choice goes to the model, so the
 * button changes when the store does and not at the click.
 */
import type { ProviderId } from "@app/shared/runs/run-events";
import { findRunMode, RUN_MODES, type RunMode } from "@app/shared/runs/run-modes";
import { useFields } from "../../../foundation/store.ts";
import { useT } from "../../../foundation/text.tsx";
import { Button } from "../../../kit/button.tsx";
import { moveInOptions } from "../../../kit/option-keys.ts";
import { OptionList } from "../../../kit/option-list.tsx";
import { Popover } from "../../../kit/popover.tsx";
import type { ChatModel } from "../chat-model.ts";

export interface RunModePickerProps {
  readonly model: ChatModel;
  /**
   * Has to be the provider of the chosen account, because the stored mode id is looked up among
   * this provider's modes.
   */
  readonly provider: ProviderId;
}

/** How freely the AI works in this task. */
export function RunModePicker({ model, provider }: RunModePickerProps) {
  const t = useT();
  const { runMode, profileId, modeOpen } = useFields(
    model.store,
    "runMode",
    "profileId",
    "modeOpen",
  );
  // After a change of account the store can still hold the mode of the one before. The ids then
  // differ, and nothing is drawn rather than a mode that belongs to another account.
  const current = runMode?.profileId === profileId && findRunMode(provider, runMode?.id);
  if (!current) return null;
  const menu = t("ui.chat.mode.menu");
  const trigger = (
    <Button
      kind="ghost"
      size="sm"
      className="is-plain"
      iconAfter="chevronDown"
      title={`${menu}: ${t(current.labelKey)}`}
      disabled={model.taskId === undefined}
      data-run-mode={current.id}
    >
      <span className="sr-only">{menu}: </span>
      {t(current.labelKey)}
    </Button>
  );
  // Outside a task there is no mode to write, so the disabled button stands alone, without a
  // popover.
  if (model.taskId === undefined) return trigger;

  // A mode whose id is "default" gets no tag, even when it is the default; a default mode with
  // another id does.
  const tagOf = ({ id, default: isDefault }: RunMode) =>
    isDefault && id !== "default" ? t("ui.chat.mode.defaultTag") : undefined;
  return (
    <Popover
      open={modeOpen ?? false}
      onOpenChange={model.setModeOpen}
      titleKey="ui.chat.mode.menu"
      trigger={trigger}
    >
      {modeOpen && (
        // The options take the focus; their arrow keys are handled together here.
        // oxlint-disable-next-line jsx-a11y/no-static-element-interactions
        <div onKeyDown={moveInOptions}>
          <OptionList
            label={menu}
            numbered={false}
            className="quiet-options"
            value={current.id}
            onChoose={(id) => {
              // The menu closes at once and does not wait for the mode to be written.
              model.setModeOpen(false);
              void model.setRunMode(id);
            }}
            options={RUN_MODES[provider].map((mode, at) => {
              const label = t(mode.labelKey);
              // The tag is used twice: in parentheses within the plain `text`, and as muted markup
              // within `content`.
              const tag = tagOf(mode);
              return {
                value: mode.id,
                text: tag ? `${label} (${tag})` : label,
                number: at + 1,
                content: (
                  <>
                    <span data-run-mode-option={mode.id}>
                      {label} {tag && <span className="caption muted">{tag}</span>}
                    </span>
                    <span className="option-note" data-run-mode-hint>
                      {t(mode.hintKey)}
                    </span>
                  </>
                ),
              };
            })}
            data-run-mode-menu
          />
        </div>
      )}
    </Popover>
  );
}
