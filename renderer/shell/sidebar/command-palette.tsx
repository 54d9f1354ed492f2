/*
 * Draws the search dialog and turns typing, keys and clicks into calls on the model. The query and
 * the active place live in the sidebar state, and the results are worked out again on each render,
 * so they cannot lag behind the query. Keys are handled at the text field, while the rows just
 * show which place is active.
 */
import type { ProjectView } from "@app/shared/ipc/projects";
import { useEffect, useRef } from "react";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { Dialog } from "../../kit/dialog.tsx";
import { TextInput } from "../../kit/text-fields.tsx";
import { Text } from "../../kit/text.tsx";
import { taskTitle, type TasksState } from "../../workspace/tasks/tasks-state.ts";
import { paletteKeyOf, paletteSearch, type PaletteResult } from "./palette-search.ts";
import type { SidebarModel } from "./sidebar-model.ts";
import type { SidebarState } from "./sidebar-state.ts";

/**
 * This is only the text for the search button's tooltip; it binds no key.
 */
export const PALETTE_SHORTCUT_LABEL = "Ctrl+K";

export interface CommandPaletteProps {
  readonly model: SidebarModel;
  /**
   * The closed state is ruled out by the type, so the caller mounts the palette only while it is
   * open.
   */
  readonly palette: NonNullable<SidebarState["palette"]>;
  readonly tasks: TasksState;
  readonly projects: readonly ProjectView[];
}

/**
 * The prefix keeps projects and tasks apart: project 7 gives "p:7", and its task 3 gives "t:7:3".
 */
const keyOf = (result: PaletteResult): string =>
  result.kind === "project" ? `p:${result.projectId}` : `t:${result.projectId}:${result.taskId}`;

/** Finds a project or a task by a few letters. The keys stay in the field; the list follows. */
export function CommandPalette({ model, palette, tasks, projects }: CommandPaletteProps) {
  const t = useT();
  const label = t("ui.sidebar.search");
  // The search runs on the titles made here, so an untitled quick task is found by the placeholder
  // title that the user sees.
  const results = paletteSearch(projects, tasks, palette.query, (task, { loose }) =>
    loose && !task.title ? t("ui.loose.newTitle") : taskTitle(task, t),
  );
  // The list can shrink under the stored place: 5 with three results becomes 2. With no results it
  // becomes 0, and Enter then hands undefined to model.pick.
  const active = Math.max(0, Math.min(palette.active, results.length - 1));
  return (
    <Dialog open onClose={model.closePalette} titleKey="ui.sidebar.search" wide>
      <div className="stack-close">
        <TextInput
          name="query"
          value={palette.query}
          placeholder={t("ui.sidebar.searchPlaceholder")}
          aria-label={label}
          autoComplete="off"
          data-palette-input
          onChange={(event) => model.setQuery(event.target.value)}
          onKeyDown={(event) => {
            const key = paletteKeyOf(event.nativeEvent);
            if (!key) return;
            // Without this, the arrow keys would also move the caret in the field.
            event.preventDefault();
            if (key === "enter") model.pick(results[active]);
            else model.moveActive(key === "down" ? 1 : -1, results.length);
          }}
        />
        {results.length === 0 ? (
          <div data-palette-empty>
            <Text textKey="ui.sidebar.searchEmpty" muted />
          </div>
        ) : (
          <div role="listbox" aria-label={label} className="menu palette-list" data-palette-list>
            {results.map((result, place) => (
              <PaletteRow
                key={keyOf(result)}
                result={result}
                active={place === active}
                onPick={model.pick}
              />
            ))}
          </div>
        )}
      </div>
    </Dialog>
  );
}

interface PaletteRowProps {
  readonly result: PaletteResult;
  readonly active: boolean;
  readonly onPick: (result: PaletteResult) => void;
}

function PaletteRow({ result, active, onPick }: PaletteRowProps) {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // "nearest" scrolls just far enough, so a row already in view does not jump.
    if (active) row.current?.scrollIntoView({ block: "nearest" });
  }, [active]);
  return (
    <div role="none" ref={row}>
      <Button
        kind="rail"
        size="sm"
        role="option"
        icon={result.kind === "project" ? "projects" : "chat"}
        selected={active}
        aria-selected={active}
        data-palette-row={result.kind}
        onClick={() => onPick(result)}
      >
        {result.label}
      </Button>
    </div>
  );
}
