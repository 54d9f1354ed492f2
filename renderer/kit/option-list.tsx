/*
 * Draws options as a radio group of plain buttons with one Tab stop for the whole group. A press
 * passes a filter against second presses and then goes to the host's onChoose; the host holds the
 * chosen value and hands it back as a prop. Each button also gives its choice to a control probe,
 * which calls it without that filter.
 */
import { Fragment, type ReactNode } from "react";
import { classNames } from "./class-names.ts";
import { useControlProbe } from "./control-probe.ts";
import { dataPropsOf, type DataProps } from "./data-props.ts";
import { isSecondPress } from "./second-press.ts";

export interface ListOption {
  readonly value: string;
  /** The option in plain words: its accessible name. */
  readonly text: string;
  /**
   * Shown as given, not derived from the place in the list.
   */
  readonly number: number;
  readonly content?: ReactNode;
  /** Under the option, such as a field that belongs to it. */
  readonly below?: ReactNode;
}

export interface OptionListProps extends DataProps {
  readonly label: string;
  readonly options: readonly ListOption[];
  readonly value: string;
  readonly onChoose: (value: string) => void;
  /**
   * When false, no number is drawn, and chooseByNumber, which compares the key with the drawn
   * text, finds no option.
   */
  readonly numbered?: boolean;
  readonly className?: string;
}

/** Numbered answers. Moving between them by key is the screen's, which knows what else the keys mean. */
export function OptionList({
  label,
  options,
  value,
  onChoose,
  numbered = true,
  className,
  ...data
}: OptionListProps) {
  // When value matches no option, the first one becomes the Tab stop, so the group can still be
  // reached by keyboard. An empty list has none.
  const inTabOrder = options.some((option) => option.value === value) ? value : options[0]?.value;
  return (
    <div
      {...dataPropsOf(data)}
      role="radiogroup"
      aria-label={label}
      className={classNames("options", className)}
    >
      {options.map((option) => (
        <Fragment key={option.value}>
          <OptionButton
            option={option}
            checked={option.value === value}
            tab={option.value === inTabOrder}
            numbered={numbered}
            onChoose={onChoose}
          />
          {option.below}
        </Fragment>
      ))}
    </div>
  );
}

export interface OptionButtonProps {
  readonly option: ListOption;
  readonly checked: boolean;
  /** Whether the Tab key stops here. */
  readonly tab: boolean;
  readonly numbered: boolean;
  readonly onChoose: (value: string) => void;
}

export function OptionButton({ option, checked, tab, numbered, onChoose }: OptionButtonProps) {
  const choose = () => onChoose(option.value);
  useControlProbe(option.text, choose);
  return (
    <button
      type="button"
      role="radio"
      className="option"
      aria-label={option.text}
      aria-checked={checked}
      tabIndex={tab ? 0 : -1}
      data-option={option.value}
      onClick={({ nativeEvent }) => !isSecondPress(nativeEvent) && choose()}
    >
      {numbered && (
        <span className="option-number" aria-hidden>
          {option.number}
        </span>
      )}
      <span className="grow">{option.content ?? option.text}</span>
    </button>
  );
}
