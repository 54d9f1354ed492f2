/*
 * Turns a template and the user's answers into a registered project. The template, Python, the
 * answers, the target path and git are checked first, so a refusal there leaves nothing on disk.
 * Then the files are copied with their values filled in, the repository is prepared and the first
 * commit made. Registration comes last, so a project whose making failed earlier does not enter
 * the list.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { appFolderName } from "@app/platform/brand";
import type { IpcRequest } from "@app/shared/ipc/channels";
import type { ProjectView } from "@app/shared/ipc/projects";
import { gitIn } from "../../headless/git/run-git.ts";
import { jsonText, writeTextAtomic } from "../../headless/files/atomic-write.ts";
import { freeFolder } from "./folder-name.ts";
import type { ProjectsDeps } from "./ports.ts";
import type { ProjectRepo } from "../../headless/git/project-repo.ts";
import { refusal, unsafeRoot } from "./refusal.ts";
import type { ProjectRegistry } from "./project-list.ts";
import { validAnswers } from "./template-answers.ts";
import type { TemplateAnswers } from "./template-answers.ts";
import { projectValues, readTemplateContent, shopValues } from "./template-content.ts";
import type { ShopSite } from "./template-content.ts";
import { copyTemplate } from "./template-files.ts";
import { SHOP_FIELDS, readTemplates } from "./template-list.ts";
import type { TemplateEntry } from "./template-list.ts";

const GIT_TIMEOUT_MS = 60_000;
/**
 * The id becomes part of a path, so dots and separators are kept out: ".." does not match and
 * can't lead out of the templates folder.
 */
const TEMPLATE_ID = /^[a-z0-9-]{1,60}$/;

const entryOf = async (brandDir: string, templateId: string) =>
  (await readTemplates(brandDir)).find(({ view }) => view.id === templateId);

/** Whether the computer has what the template's files need to run. */
export async function templateNeeds(
  deps: Pick<ProjectsDeps, "brandDir" | "pythonOk">,
  templateId: string,
): Promise<{ readonly python: "ok" | "missing" }> {
  return { python: await pythonFor(deps, await entryOf(deps.brandDir, templateId)) };
}

async function pythonFor(
  deps: Pick<ProjectsDeps, "pythonOk">,
  entry: TemplateEntry | undefined,
): Promise<"ok" | "missing"> {
  // A template without an entry counts as needing nothing, and Python is looked for only where an
  // entry asks for it.
  if (!entry?.needsPython) return "ok";
  return (await deps.pythonOk()) ? "ok" : "missing";
}

/** Makes a project that can be worked in at once: its files, its repository and a first save point. */
export async function createFromTemplate(
  deps: ProjectsDeps,
  registry: ProjectRegistry,
  repo: ProjectRepo,
  { templateId, title, ...answers }: IpcRequest<"projects.createFromTemplate">,
): Promise<ProjectView> {
  const { platform, brandDir, locale, log } = deps;
  const source = join(deps.templatesDir, templateId);
  // The pattern is tested first, so the disk is never asked about an id that fails it.
  if (!TEMPLATE_ID.test(templateId) || !existsSync(source))
    throw refusal("projects.error.template_missing");
  const entry = await entryOf(brandDir, templateId);
  if ((await pythonFor(deps, entry)) === "missing")
    throw refusal("setup.fix.python.missing", "unsupported");
  // A template folder without an entry in the list is treated as a shop and must answer the shop's
  // fields.
  const fields = entry?.view.fields ?? SHOP_FIELDS;
  if (!validAnswers(answers, fields)) throw refusal("projects.error.bad_answer");

  const content = await readTemplateContent(brandDir, templateId, locale);
  // This only finds a free name and makes nothing. The pick holds until `copyTemplate` runs only
  // if no other work takes the name meanwhile, which is what `inFolderQueue` is for.
  const folder = freeFolder(await deps.workspaceDir(), title);
  if (!platform.paths.isSafeProjectRoot(folder)) throw unsafeRoot();
  if (platform.resolveCli("git") === null) throw refusal("setup.fix.git.missing", "unsupported");

  // The fields decide the kind of project, not the id: with "shopName" among them the values come
  // from the shop's details and `site.config.json` is written, otherwise from title, answers and
  // date.
  const site = fields.includes("shopName") ? shopSite(answers) : null;
  const today = new Date(deps.now?.() ?? Date.now());
  const values = site ? shopValues(content, site) : projectValues(content, title, answers, today);
  await copyTemplate(source, folder, values);
  if (site) await writeTextAtomic(join(folder, "site.config.json"), jsonText(site));
  // Must be there before `git add -A`, or the first commit would take in whatever it is meant to
  // keep out.
  await writeTextAtomic(join(folder, ".gitignore"), ignored(appFolderName(deps.brand.productName)));

  const { state } = await repo.ensure(folder);
  if (state === "failed") throw refusal("errors.unknown");
  // With "outer_repo" nothing is staged or committed, but the project is still registered.
  if (state !== "outer_repo") {
    const git = gitIn(platform, folder, GIT_TIMEOUT_MS);
    await git(["add", "-A"]);
    await git(["commit", "-q", "-m", content.firstCommit]);
  }

  const record = registry.newRecord({ title, path: folder, templateId });
  await registry.register(record);
  log.info("project_created", { projectId: record.id, templateId });
  return record;
}

/**
 * The empty last item ends the file with a line break. The pattern `.env*` also covers names such
 * as `.env.local`.
 */
const ignored = (appFolder: string): string =>
  [".env*", ".team/", `${appFolder}/`, ".project-lock.json", "node_modules/", ""].join("\n");

/**
 * Fills gaps with empty text or 0, so the site's values are never undefined; whether an answer may
 * be missing was settled by `validAnswers` before.
 */
const shopSite = (answers: TemplateAnswers): ShopSite => ({
  shopName: answers.shopName ?? "",
  product: answers.product ?? "",
  price: answers.price ?? 0,
  bankBin: answers.bankBin ?? "",
  accountNumber: answers.accountNumber ?? "",
  accountName: answers.accountName ?? "",
});
