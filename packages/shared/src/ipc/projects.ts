/*
 * Checks what may be asked about projects and templates and what is answered, with one request
 * guard and one answer guard under each channel name. The template groups and the text answer keys
 * feed both a type and a guard, so adding a key widens the type and the create request together.
 * The view types are derived from their guards, and a project passes the same view guard in every
 * answer that carries one.
 */
import { empty, id, label, time } from "./fields.ts";
import { arrayOf, bool, literal, num, object, oneOf, recordOf, str } from "./guard-kit.ts";
import type { Guard, Guarded } from "./guard-kit.ts";

/** The template picker's groups, in display order. */
export const TEMPLATE_GROUPS = ["start", "sell", "content", "launch_money", "operations"] as const;
export type TemplateGroup = (typeof TEMPLATE_GROUPS)[number];

/** The free answers that a project template may ask for. */
export const TEXT_ANSWER_KEYS = [
  "service",
  "targetClient",
  "hourlyRate",
  "customer",
  "learn",
  "hoursPerWeek",
  "savingsMonths",
  "concept",
  "area",
  "budget",
  "openingMonth",
  "cuisine",
  "seats",
  "offer",
  "audience",
  "channels",
  "postsPerWeek",
  "launchDate",
  "amount",
  "useOfFunds",
  "trade",
  "showcase1",
  "showcase2",
  "showcase3",
  "incomeSources",
  "fixedCosts",
  "monthlyTarget",
] as const;
export type TextAnswerKey = (typeof TEXT_ANSWER_KEYS)[number];

/**
 * Not the words of the projects.pickFolder answer: that guard takes own, outer and none, so
 * outer_repo would be refused there.
 */
export const REPO_STATES = ["own", "created", "outer_repo", "failed"] as const;
export type RepoState = (typeof REPO_STATES)[number];

const project = object({ projectId: id });
/** As the user typed it; the projects service cleans and judges it. */
const typedTitle = str(0, 1_000);

/**
 * Object.fromEntries loses the exact keys, so the cast restores them; it holds because the map
 * runs over the same list that TextAnswerKey comes from. An answer that is sent needs at least one
 * character, so a blank one has to be left out.
 */
const textAnswers = Object.fromEntries(
  TEXT_ANSWER_KEYS.map((key) => [key, str(1, 1_000)]),
) as Readonly<Record<TextAnswerKey, Guard<string>>>;

/**
 * Rename and promote take a title that may be empty, while createFromTemplate wants a label. In
 * openFolder, savePoints is true or absent; false is refused.
 */
export const projectsRequestValidators = {
  "projects.list": empty,
  "projects.templates": empty,
  "projects.templateNeeds": object({ templateId: id }),
  /** Outer bounds only: each template has its own fields and rules. */
  "projects.createFromTemplate": object(
    { templateId: id, title: label },
    {
      idea: str(1, 2_000),
      shopName: label,
      product: label,
      accountName: label,
      companyName: label,
      price: num,
      bankBin: str(1, 20),
      accountNumber: str(1, 40),
      ...textAnswers,
    },
  ),
  "projects.pickFolder": object({ purpose: oneOf(["open", "parent"]) }),
  "projects.openFolder": object({}, { savePoints: literal(true) }),
  "projects.createFolder": object({ name: str(0, 1_000) }),
  "projects.createLoose": empty,
  "projects.importEnv": object({ projectId: id, accept: bool }),
  "projects.rename": object({ projectId: id, title: typedTitle }),
  "projects.promote": object({ projectId: id, title: typedTitle }),
  "projects.remove": project,
  "projects.reveal": project,
};

/**
 * As with savePoints, loose is either true or left out, so a sender must drop the key instead of
 * setting it to false.
 */
export const isProjectView = object(
  { id, title: str(0, 1_000), path: str(0, 4_096), createdAt: time },
  { templateId: id, loose: literal(true) },
);
export type ProjectView = Guarded<typeof isProjectView>;

/** A template of the new-project picker. */
export const isTemplateView = object(
  { id, titleKey: str(1, 300), descriptionKey: str(1, 300), fields: arrayOf(str(), 50) },
  { group: oneOf(TEMPLATE_GROUPS), labels: recordOf(str(1, 300), 50) },
);
export type TemplateView = Guarded<typeof isTemplateView>;

const oneProject = object({ project: isProjectView });
const envNames = arrayOf(str(), 1_000);

/**
 * A list over its cap is refused whole, not cut: 501 templates make the entire projects.templates
 * answer invalid.
 */
export const projectsResponses = {
  "projects.list": object({ projects: arrayOf(isProjectView, 10_000) }),
  "projects.templates": object({ templates: arrayOf(isTemplateView, 500) }),
  "projects.templateNeeds": object({ python: oneOf(["ok", "missing"]) }),
  "projects.createFromTemplate": oneProject,
  "projects.pickFolder": object({
    path: str(0, 4_096),
    repo: oneOf(["own", "outer", "none"]),
    big: bool,
  }),
  "projects.openFolder": object({ project: isProjectView, envNames }),
  "projects.createFolder": oneProject,
  "projects.createLoose": oneProject,
  "projects.importEnv": object({ moved: envNames }),
  "projects.rename": oneProject,
  "projects.promote": oneProject,
  "projects.remove": empty,
  "projects.reveal": empty,
};
