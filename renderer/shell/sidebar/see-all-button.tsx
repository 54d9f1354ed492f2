import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import type { VisibleRows } from "./task-rows.ts";

export interface SeeAllButtonProps {
  readonly rows: VisibleRows<unknown>;
  /** What is shown in full: "loose", or a project's id. */
  readonly group: string;
  readonly onClick: () => void;
}

/** Shows the rows that a long group keeps back. A short group has none. */
export function SeeAllButton({ rows, group, onClick }: SeeAllButtonProps) {
  const t = useT();
  const { more, less, count } = rows;
  if (!more && !less) return null;
  return (
    <div role="treeitem">
      <Button kind="rail" size="sm" className="btn-add" data-see-all={group} onClick={onClick}>
        {t(more ? "ui.sidebar.seeAll" : "ui.sidebar.seeLess", { count })}
      </Button>
    </div>
  );
}
