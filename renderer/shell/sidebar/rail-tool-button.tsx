import { useT } from "../../foundation/text.tsx";
import { IconButton, type ControlSize } from "../../kit/button.tsx";
import type { RailItem, Route } from "../../navigation/routes.ts";

export interface RailToolButtonProps {
  readonly item: RailItem;
  /** The route on the screen. */
  readonly current: Route;
  readonly onRoute: (route: Route) => void;
  readonly size?: ControlSize;
}

/** A way to a screen for which there is no room for words. */
export function RailToolButton({ item, current, onRoute, size }: RailToolButtonProps) {
  const t = useT();
  const { route, icon } = item;
  const here = route === current;
  return (
    <IconButton
      icon={icon}
      size={size}
      aria-label={t(`nav.${route}`)}
      aria-current={here ? "page" : undefined}
      pressed={here}
      data-rail-item={route}
      onClick={() => onRoute(route)}
    />
  );
}
