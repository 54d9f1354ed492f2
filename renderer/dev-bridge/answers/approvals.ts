/*
 * Lists the approval rules held in the world and removes one by its id, whichever project it
 * belongs to.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { World } from "../world.ts";

export function approvalsAnswers(world: World): Handlers<"approvals"> {
  return {
    "approvals.rules.list": () => ({ projects: world.rules }),
    "approvals.rules.remove"({ id }) {
      // New objects replace the old ones, so a list handed out earlier stays as it was. A project
      // whose last rule goes remains, with an empty list.
      world.rules = world.rules.map((project) => ({
        ...project,
        rules: project.rules.filter((rule) => rule.id !== id),
      }));
      return {};
    },
  };
}
