import type { Route } from "./routes.ts";

type RouteHook = (route: Route) => void;

const hooks: RouteHook[] = [];

/** Called by every navigation before the new screen is drawn: what lies over the page must go first. */
export const routeHooks = {
  add(hook: RouteHook): () => void {
    const own: RouteHook = (route) => hook(route);
    hooks.push(own);
    return () => {
      const at = hooks.indexOf(own);
      if (at >= 0) hooks.splice(at, 1);
    };
  },
  emit(route: Route): void {
    for (const hook of hooks.slice()) {
      try {
        hook(route);
      } catch (error) {
        console.error("route_hook_failed", error);
      }
    }
  },
};
