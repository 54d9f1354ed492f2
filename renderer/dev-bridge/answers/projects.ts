/*
 * Answers the project calls from the projects map of the world, where add stores a project and
 * hands it back. Opening or creating a folder takes two calls: pickFolder remembers the choice in
 * picked or parent, and openFolder or createFolder then uses and clears it. The two choices are
 * separate, so picking a parent does not disturb a picked project folder.
 */
import type { Handlers, IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { ProjectView, TemplateView } from "@app/shared/ipc/projects";
import { FakeBridgeError } from "../fake-bridge-error.ts";
import type { World } from "../world.ts";

const FAKE_TEMPLATE: TemplateView = {
  id: "landing-vietqr",
  titleKey: "templates.landing-vietqr.title",
  descriptionKey: "templates.landing-vietqr.description",
  fields: ["title", "shopName", "product", "price", "bankBin", "accountNumber", "accountName"],
};

export function projectsAnswers(world: World): Handlers<"projects"> {
  const { seed, projects, now, freshId } = world;
  let picked: IpcData<"projects.pickFolder"> | undefined;
  let parent: string | undefined;

  function add(project: ProjectView): ProjectView {
    projects.set(project.id, project);
    return project;
  }

  // Serves both renaming and promoting, each with its own seeded refusals, which come before the
  // title check. The title is trimmed first, so blanks alone are refused and 80 characters are
  // still allowed.
  function retitle(
    { projectId, title }: IpcRequest<"projects.rename">,
    refusals: Readonly<Record<string, string>> = {},
  ): ProjectView {
    const refusal = refusals[projectId];
    if (refusal) throw new FakeBridgeError("failed", refusal);
    const trimmed = title.trim();
    if (trimmed.length < 1 || trimmed.length > 80)
      throw new FakeBridgeError("failed", "projects.error.bad_title");
    const known = projects.get(projectId);
    if (known) return add({ ...known, title: trimmed });
    // A project that is not in the map still gets an answer, but is not stored.
    const path = `${world.workspaceDir}\\${projectId}`;
    return { id: projectId, title: trimmed, path, createdAt: now() };
  }

  // Takes the lowest free name among the loose projects: viec, then viec-2, viec-3. A name that
  // has become free is used again.
  function looseTitle(): string {
    const taken = new Set([...projects.values()].filter((p) => p.loose).map((p) => p.title));
    if (!taken.has("viec")) return "viec";
    let n = 2;
    while (taken.has(`viec-${n}`)) n += 1;
    return `viec-${n}`;
  }

  return {
    "projects.list": () => ({ projects: [...projects.values()] }),
    "projects.templates": () => ({ templates: seed.templates ?? [FAKE_TEMPLATE] }),
    "projects.templateNeeds": () => ({ python: seed.templateNeeds ?? "ok" }),
    "projects.createFromTemplate"({ title, templateId }) {
      const id = freshId("project");
      const path = `${world.workspaceDir}\\${id}`;
      return { project: add({ id, title, path, createdAt: now(), templateId }) };
    },
    "projects.pickFolder"({ purpose }) {
      if (purpose === "parent") {
        parent = seed.pickParent ?? world.workspaceDir;
        return { path: parent, repo: "none", big: false };
      }
      // The seed's values come last and win over the defaults. The answer is a copy, so a caller
      // that changes it does not change what openFolder will use.
      picked = { path: `${world.workspaceDir}\\picked`, repo: "own", big: false, ...seed.pick };
      return { ...picked };
    },
    "projects.openFolder"({ savePoints }) {
      // This refusal comes before picked is cleared, so the same choice can be tried again with
      // savePoints.
      if (picked?.repo === "none" && !savePoints)
        throw new FakeBridgeError("failed", "projects.error.save_points_needed");
      const id = freshId("project");
      const path = picked?.path ?? `${world.workspaceDir}\\${id}`;
      // The title is the last part of the picked path: C:\Work\shop gives shop. The id steps in
      // when nothing was picked or when the path ends in a backslash.
      const title = (picked && path.split("\\").at(-1)) || id;
      picked = undefined;
      return {
        project: add({ id, title, path, createdAt: now() }),
        envNames: [...(seed.envNames ?? [])],
      };
    },
    "projects.createFolder"({ name }) {
      const title = name.trim();
      const path = `${parent ?? world.workspaceDir}\\${title}`;
      // Cleared after use, so the next folder goes into the workspace unless a parent is picked
      // again.
      parent = undefined;
      return { project: add({ id: freshId("project"), title, path, createdAt: now() }) };
    },
    "projects.createLoose"() {
      const title = looseTitle();
      const path = `${world.workspaceDir}\\viec-le\\${title}`;
      const id = freshId("project");
      return { project: add({ id, title, path, createdAt: now(), loose: true }) };
    },
    "projects.importEnv": () => ({ moved: [] }),
    "projects.reveal": () => ({}),
    "projects.rename": (request) => ({ project: retitle(request, seed.renameRefusal) }),
    "projects.promote"(request) {
      // retitle has already stored a known project with its loose mark, so it is stored once more
      // without it. The check keeps an unknown project out of the map.
      const { loose: _loose, ...project } = retitle(request, seed.promoteRefusal);
      if (projects.has(project.id)) add(project);
      return { project };
    },
    "projects.remove"({ projectId }) {
      // A refused removal leaves the project in place and passes on the seeded blockers, if there
      // are any.
      const refusal = seed.removeRefusal?.[projectId];
      if (refusal) throw new FakeBridgeError("failed", refusal, seed.removeBlockers?.[projectId]);
      projects.delete(projectId);
      return {};
    },
  };
}
