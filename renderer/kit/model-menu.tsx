/*
 * Draws a list of model choices with up to two submenus, each in a panel beside the list or, when
 * narrow, in its place. The host holds which submenu is open: changes go out through onSubChange
 * and come back as props. The component itself keeps only the intent that tells a newly mounted
 * row to take the focus. Opening by click, hover or key runs through one function, and elements
 * are looked up by data attributes, so the attributes and the selectors must change together.
 */
import { useState, type KeyboardEvent, type MouseEvent, type PointerEvent } from "react";
import { useControlProbe, type ProbeDescriptor } from "./control-probe.ts";
import { triggerHolderOf } from "./focus-return.ts";
import { Icon } from "./icon.tsx";
import { MenuRow } from "./menu-row.tsx";

export interface MenuChoice {
  readonly value: string;
  readonly label: string;
  readonly hint?: string;
}

export type ModelSubmenu = "effort" | "older";

export interface ModelMenuProps {
  readonly value: string;
  readonly models: readonly MenuChoice[];
  readonly older: readonly MenuChoice[];
  /** Absent when the current model offers no choice of effort. */
  readonly effort?: {
    readonly value: string;
    readonly options: readonly MenuChoice[];
    readonly onChange: (value: string) => void;
  };
  readonly onChange: (value: string) => void;
  /** Which submenu is open, and whether it takes the main list's place: the host keeps both. */
  readonly sub?: ModelSubmenu;
  readonly narrow: boolean;
  /**
   * Called without arguments to close; on opening, narrow is true when the panel does not fit
   * beside the menu.
   */
  readonly onSubChange: (sub?: ModelSubmenu, narrow?: boolean) => void;
  readonly labels: {
    readonly models: string;
    readonly effort: string;
    readonly older: string;
    readonly olderHint?: string;
    readonly back: string;
    readonly hint: string;
  };
}

/** Where the focus goes when a row comes on screen: into a submenu, or back to what opened it. */
interface FocusIntent {
  /**
   * Read through autoFocus, so it acts on rows that mount afterwards.
   */
  readonly kind: "in" | "back";
  readonly sub: ModelSubmenu;
}

/** A panel beside the menu takes its own width and the gap. */
const PANEL_ROOM = 224 + 20;

/** The submenu that can be shown: one whose list has gone counts as closed. */
export function openSubmenu(
  sub: ModelSubmenu | undefined,
  hasEffort: boolean,
  hasOlder: boolean,
): ModelSubmenu | undefined {
  // With "older" asked for and an empty older list this gives undefined, so the main list is drawn
  // even if the host still says narrow.
  return (sub === "effort" && hasEffort) || (sub === "older" && hasOlder) ? sub : undefined;
}

/** Puts the focus on the main list's row in the tab order; false when there is none. */
export function focusModelMenu(root: ParentNode): boolean {
  const row = root.querySelector<HTMLElement>(
    '[data-ui-model-menu] [data-menu-list="main"] [data-menu-row][tabindex="0"]',
  );
  row?.focus();
  return row !== null;
}

/** For the popover around the menu: Escape in a submenu closes only that. */
export function keepOpenOnPanelEscape(event: Event): void {
  if (event.target instanceof Element && event.target.closest("[data-menu-panel]"))
    event.preventDefault();
}

/**
 * A menu whose right edge is at 700 needs room up to 944. A window 1000 wide allows that; an area
 * that ends at 900 does not, since the smaller of the two limits counts.
 */
function fitsBeside(from: Element): boolean {
  const menu = from.closest("[data-ui-model-menu]");
  if (!menu) return true;
  // A popover is drawn at the page's end; what bounds it stands around its trigger.
  const area = (triggerHolderOf(menu) ?? menu).closest("[data-ai-bounds]");
  const bounds = area?.getBoundingClientRect().right ?? Infinity;
  const right = Math.min(bounds, document.documentElement.clientWidth);
  return menu.getBoundingClientRect().right + PANEL_ROOM <= right;
}

function openerOf(from: Element, sub: ModelSubmenu): HTMLElement | null | undefined {
  return from.closest("[data-ui-model-menu]")?.querySelector(`[data-menu-sub="${sub}"]`);
}

function radioProbe(
  options: readonly MenuChoice[],
  value: string,
  onChange?: (value: string) => void,
): ProbeDescriptor {
  return {
    kind: "radio",
    options,
    value,
    choose(next) {
      // A value that is not among the options is dropped, so a probe can't pick what the menu does
      // not offer.
      if (options.some((option) => option.value === next)) onChange?.(next);
    },
  };
}

export function ModelMenu({
  value,
  models,
  older,
  effort,
  onChange,
  sub: asked,
  narrow,
  onSubChange,
  labels,
}: ModelMenuProps) {
  const effortOptions = effort?.options ?? [];
  // Hooks must run in the same order on each render, so a missing effort or an empty older list is
  // passed as disabled instead of skipping the call.
  useControlProbe(labels.models, () => {}, false, radioProbe(models, value, onChange));
  useControlProbe(
    labels.effort,
    () => {},
    !effort,
    radioProbe(effortOptions, effort?.value ?? "", effort?.onChange),
  );
  useControlProbe(labels.older, () => {}, older.length === 0, radioProbe(older, value, onChange));

  const [intent, setIntent] = useState<FocusIntent>();
  const sub = openSubmenu(asked, !!effort, older.length > 0);

  const open = (next: ModelSubmenu, from: Element, kind?: FocusIntent["kind"]) => {
    // Without a kind the intent is cleared, so a panel opened by hover or mouse does not pull the
    // focus into it.
    setIntent(kind && { kind, sub: next });
    onSubChange(next, !fitsBeside(from));
  };

  // Two ways back are prepared. Beside the list, the opener exists and gets the focus before the
  // panel goes. In the narrow layout the lookup finds nothing, and the stored intent lets the
  // opener take the focus when the main list mounts again.
  const closeBack = (from: Element) => {
    if (!sub) return;
    openerOf(from, sub)?.focus(); // not there while the panel stands in the list's place
    setIntent({ kind: "back", sub });
    onSubChange();
  };

  // A pick in a panel goes back to the opener, while a pick in the main list only closes the
  // submenu. The test needs currentTarget, which is set only while the event is being handled.
  const choose = (pick: () => void) => (event: MouseEvent<HTMLButtonElement>) => {
    pick();
    if (event.currentTarget.closest("[data-menu-panel]")) return closeBack(event.currentTarget);
    setIntent(undefined);
    onSubChange();
  };

  const opener = (name: ModelSubmenu) => ({
    role: "menuitem" as const,
    sub: name,
    expanded: sub === name,
    autoFocus: intent?.kind === "back" && intent.sub === name,
    // A click made from the keyboard has detail 0 and takes the focus into the panel; a mouse
    // click has 1 or more and leaves it where it is.
    onClick: (event: MouseEvent<HTMLButtonElement>) => {
      if (sub === name) {
        setIntent(undefined);
        onSubChange();
      } else open(name, event.currentTarget, event.detail === 0 ? "in" : undefined);
    },
    onPointerEnter: (event: PointerEvent<HTMLButtonElement>) => {
      if (sub !== name) open(name, event.currentTarget);
    },
  });

  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    const row = (event.target as Element).closest<HTMLElement>("[data-menu-row]");
    const list = row?.closest<HTMLElement>("[data-menu-list]");
    if (!row || !list) return;
    // Rows must stay direct children of their list to be reached by the arrow keys. The back
    // button takes part because it carries the same attribute.
    const rows = [...list.querySelectorAll<HTMLElement>(":scope > [data-menu-row]")];
    const next = rowAfter(event.key, rows.indexOf(row), rows.length);
    // Compared with undefined because place 0 is a valid target.
    if (next !== undefined) {
      event.preventDefault();
      rows[next]?.focus();
    } else if (event.key === "ArrowRight" && row.dataset.menuSub) {
      event.preventDefault();
      open(row.dataset.menuSub as ModelSubmenu, event.currentTarget, "in");
    } else if (
      (event.key === "ArrowLeft" || event.key === "Escape") &&
      sub &&
      list.dataset.menuList !== "main"
    ) {
      event.preventDefault();
      closeBack(event.currentTarget);
    }
  };

  // When the chosen model is in the older list, no main row matches, and the first model becomes
  // the Tab stop.
  const inTabOrder = models.some((model) => model.value === value) ? value : models[0]?.value;
  const effortLabel = effortOptions.find((option) => option.value === effort?.value)?.label;

  const mainList = (
    <div className="menu" role="menu" aria-label={labels.models} data-menu-list="main">
      {models.map((model) => (
        <MenuRow
          key={model.value}
          role="menuitemradio"
          label={model.label}
          hint={model.hint}
          value={model.value}
          checked={model.value === value}
          tab={model.value === inTabOrder}
          onClick={choose(() => onChange(model.value))}
          onPointerEnter={() => sub && onSubChange()}
        />
      ))}
      {(effort || older.length > 0) && <hr className="menu-line" />}
      {effort && (
        <MenuRow
          {...opener("effort")}
          label={labels.effort}
          end={
            <>
              {effortLabel}
              <Icon name="chevronRight" />
            </>
          }
        />
      )}
      {effort && older.length > 0 && <hr className="menu-line" />}
      {older.length > 0 && (
        <MenuRow
          {...opener("older")}
          label={labels.older}
          hint={labels.olderHint}
          end={<Icon name="chevronRight" />}
        />
      )}
    </div>
  );

  // A pick among the older models goes out through the same onChange as one in the main list;
  // effort has its own value and callback.
  const panelOf = (name: ModelSubmenu) => {
    const options = name === "effort" ? effortOptions : older;
    const current = name === "effort" ? effort?.value : value;
    const pick = name === "effort" ? effort?.onChange : onChange;
    return (
      <div key={name} className={narrow ? undefined : "popover menu-panel"} data-menu-panel={name}>
        {name === "effort" && <p className="menu-heading">{labels.hint}</p>}
        <div className="menu" role="menu" aria-label={labels[name]} data-menu-list={name}>
          {narrow && (
            <button
              type="button"
              role="menuitem"
              className="menu-row"
              tabIndex={-1}
              data-menu-row
              data-menu-back
              onClick={(event) => closeBack(event.currentTarget)}
            >
              <Icon name="back" />
              {labels.back}
            </button>
          )}
          {narrow && <hr className="menu-line" />}
          {options.map((option, place) => (
            <MenuRow
              key={option.value}
              role="menuitemradio"
              label={option.label}
              value={option.value}
              checked={option.value === current}
              autoFocus={place === 0 && intent?.kind === "in" && intent.sub === name}
              onClick={choose(() => pick?.(option.value))}
            />
          ))}
        </div>
      </div>
    );
  };

  return (
    // The rows take the focus; their keys are handled together here.
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions
    <div className="model-menu" data-ui-model-menu onKeyDown={onKeyDown}>
      {!(sub && narrow) && mainList}
      {sub && panelOf(sub)}
    </div>
  );
}

/** The place of the row that a key goes to, round the ends; nothing for other keys. */
function rowAfter(key: string, place: number, count: number): number | undefined {
  // With 3 rows, ArrowDown from place 2 gives 3 % 3 = 0, and ArrowUp from place 0 gives (0 - 1 +
  // 3) % 3 = 2. Adding count matters, since -1 % 3 is -1 in JavaScript.
  switch (key) {
    case "ArrowDown":
      return (place + 1) % count;
    case "ArrowUp":
      return (place - 1 + count) % count;
    case "Home":
      return 0;
    case "End":
      return count - 1;
    default:
      return undefined;
  }
}
