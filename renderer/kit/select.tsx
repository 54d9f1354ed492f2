/*
 * Draws a drop-down list on the Base UI select, with option objects as its items and plain strings
 * towards the host. The value is looked up among the options for the primitive, and a picked
 * option is turned back into its value for onChange. Neighbouring options with the same heading
 * are gathered into one group under it. The same options and callback also go to the control
 * probe.
 */
import { Select as Primitive } from "@base-ui/react/select";
import { classNames } from "./class-names.ts";
import { useControlProbe } from "./control-probe.ts";
import { Icon } from "./icon.tsx";

export interface SelectOption {
  /**
   * Identifies the option: it is the React key and what items are compared by, so two options must
   * not share one.
   */
  readonly value: string;
  readonly label: string;
  /** Stands above the first of the options that share it. */
  readonly heading?: string;
}

export interface SelectProps {
  readonly name: string;
  readonly label: string;
  readonly options: readonly SelectOption[];
  readonly value: string;
  readonly onChange: (value: string) => void;
  readonly disabled?: boolean;
  readonly title?: string;
  readonly defaultOpen?: boolean;
  readonly className?: string;
}

/** The options in runs of one heading. */
function byHeading(options: readonly SelectOption[]): SelectOption[][] {
  // Only neighbours are joined, which keeps the order of the options. Headings A, A, B, A give
  // three runs of 2, 1 and 1, with A shown twice; options without a heading form runs too, drawn
  // without a label.
  const runs: SelectOption[][] = [];
  for (const option of options) {
    const run = runs.at(-1);
    // A run is created with its first option and never empty, so run[0]! holds here and in the
    // markup.
    if (run && run[0]!.heading === option.heading) run.push(option);
    else runs.push([option]);
  }
  return runs;
}

export function Select({
  name,
  label,
  options,
  value,
  onChange,
  disabled,
  title,
  defaultOpen,
  className,
}: SelectProps) {
  useControlProbe(label, () => {}, disabled, {
    kind: "select",
    options,
    value,
    choose: onChange,
    ...(title !== undefined && { title }),
  });
  // Null means that nothing is chosen, and the trigger then shows no text. Options rebuilt on a
  // later render still match, because items are compared by value, not by identity.
  const chosen = options.find((option) => option.value === value) ?? null;
  return (
    // The items are the options themselves: any text can be a value, the empty one too.
    <Primitive.Root<SelectOption>
      name={name}
      value={chosen}
      onValueChange={(option) => option && onChange(option.value)}
      isItemEqualToValue={(item, current) => item.value === current.value}
      itemToStringValue={(option) => option.value}
      itemToStringLabel={(option) => option.label}
      disabled={disabled}
      defaultOpen={defaultOpen}
    >
      <Primitive.Trigger
        className={classNames("select", className)}
        aria-label={label}
        title={title}
        data-ui-select={name}
      >
        <span className="one-line">{chosen?.label}</span>
        <Icon name="chevronDown" />
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Positioner
          className="layer"
          side="bottom"
          align="start"
          sideOffset={4}
          alignItemWithTrigger={false}
        >
          <Primitive.Popup className="popover select-list">
            <Primitive.List className="menu">
              {byHeading(options).map((run, place) => (
                // oxlint-disable-next-line react/no-array-index-key
                <Primitive.Group key={place} className="menu">
                  {run[0]!.heading && (
                    <Primitive.GroupLabel className="menu-heading">
                      {run[0]!.heading}
                    </Primitive.GroupLabel>
                  )}
                  {run.map((option) => (
                    <Primitive.Item key={option.value} value={option} className="menu-row">
                      <Primitive.ItemIndicator className="menu-check">
                        <Icon name="check" />
                      </Primitive.ItemIndicator>
                      <Primitive.ItemText>{option.label}</Primitive.ItemText>
                    </Primitive.Item>
                  ))}
                </Primitive.Group>
              ))}
            </Primitive.List>
          </Primitive.Popup>
        </Primitive.Positioner>
      </Primitive.Portal>
    </Primitive.Root>
  );
}
