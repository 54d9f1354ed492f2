import { isAt, type Destination, type RouteHandoff } from "./destination.ts";
import type { Route } from "./routes.ts";
import { requestSectionReveal } from "./section-reveal.ts";

type Follower = (destination: Destination) => void;

/** One page, one pair of hands: there is one of each. */
const followers: Follower[] = [];
let left: Destination | undefined;

/** Goes somewhere, from any view or model. What the destination holds waits there until it is taken. */
export function go(destination: Destination): void {
  if (destination.to !== "guide") {
    // A post is for the same task until the person leaves the screen.
    const stays = destination.to === "posting" && left?.to === "posting";
    left = stays ? { ...left, ...destination } : destination;
  }
  if ("reveal" in destination && destination.reveal) requestSectionReveal(destination.reveal);
  for (const follow of followers.slice()) {
    try {
      follow(destination);
    } catch (error) {
      console.error("route_hook_failed", error);
    }
  }
}

/** Told of every step before the new screen is drawn. Answers how to stop. */
export function onGo(follower: Follower): () => void {
  const own: Follower = (destination) => follower(destination);
  followers.push(own);
  return () => {
    const at = followers.indexOf(own);
    if (at >= 0) followers.splice(at, 1);
  };
}

/** What was left for this screen; it stays there. */
export const leftFor = <R extends Route>(route: R): RouteHandoff<R> | undefined =>
  isAt(left, route) ? left : undefined;

/** Takes one thing that was left for this screen: the second time it is gone. */
export function take<R extends Route, K extends keyof RouteHandoff<R>>(
  route: R,
  what: K,
): RouteHandoff<R>[K] | undefined {
  const handoff = leftFor(route);
  if (handoff) left = { ...left!, [what]: undefined };
  return handoff?.[what];
}

/** The same way, as screens get it with their props. */
export type Navigate = <R extends Route>(route: R, handoff?: RouteHandoff<R>) => void;

export const navigate: Navigate = (route, handoff) => go({ ...handoff, to: route } as Destination);
