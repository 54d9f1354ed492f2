import type { Blocker } from "@app/shared/ipc/errors";
import type { ProjectView, TemplateView } from "@app/shared/ipc/projects";
import type { IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { Translator } from "../../foundation/translator.ts";
import type { NoticeRecord } from "../../notices/notice-record.ts";

export type TemplateCreateRequest = IpcRequest<"projects.createFromTemplate">;

export type FirstRunStep = "welcome" | "health" | "form";

/** Renaming and removing on the project cards; what concerns one card stands under its project's id. */
export interface ManageState {
  readonly errors: Readonly<Record<string, string>>;
  readonly blockers?: Readonly<Record<string, readonly Blocker[]>>;
  readonly pending: boolean;
  /** The project whose title is being edited. */
  readonly renaming?: string;
  /** The project whose removal is being asked about. */
  readonly confirm?: string;
}

export type WorkFolderStep = "choose" | "have" | "new";
export type PickedFolder = IpcData<"projects.pickFolder">;

export interface WorkFolderState {
  readonly step: WorkFolderStep;
  /** The user agreed to turn on save points in the picked folder. */
  readonly agreed: boolean;
  readonly name: string;
  readonly nameError: boolean;
  readonly pending: boolean;
  readonly picked?: PickedFolder;
  readonly errorKey?: string;
  /** Where new folders go unless another place is chosen. */
  readonly workspaceDir?: string;
}

export const newWorkFolderState = (step: WorkFolderStep): WorkFolderState => ({
  step,
  agreed: false,
  name: "",
  nameError: false,
  pending: false,
});

/** The question whether to install Python, which the chosen template needs. */
export interface PythonConsent {
  readonly request: TemplateCreateRequest;
  readonly templateTitleKey: string;
  /** The command that will run. */
  readonly display: string;
  readonly installing: boolean;
}

/** Names found in a project's `.env` files: to be moved, or moved. */
export interface EnvOffer {
  readonly projectId: string;
  readonly names: readonly string[];
}

export interface ProjectsState {
  /** The first list has been answered, well or not. */
  readonly loaded: boolean;
  /** Quick tasks included. */
  readonly projects: readonly ProjectView[];
  readonly templates: readonly TemplateView[];
  readonly formOpen: boolean;
  /** A project is being made from the form. */
  readonly creating: boolean;
  readonly manage: ManageState;
  readonly firstRunStep: FirstRunStep;
  /** The first run leads to a folder of the user's own, not to the templates. */
  readonly ownWork: boolean;
  /** The first run was left at its health step: on a ready machine it goes straight on to the form. */
  readonly staleHealth?: true;
  readonly fieldErrors: Readonly<Record<string, string>>;
  readonly errorKey?: string;
  readonly notice?: NoticeRecord;
  /** A plain note under the form. */
  readonly noticeKey?: string;
  readonly installedVersion?: string;
  readonly pythonConsent?: PythonConsent;
  readonly openId?: string;
  /** The tab that was asked for when the project was opened. */
  readonly openTab?: "chat";
  readonly workFolder?: WorkFolderState;
  /** The folder that will hold the new one. */
  readonly parent?: string;
  readonly envOffer?: EnvOffer;
  readonly envMoved?: EnvOffer;
}

export const INITIAL_PROJECTS_STATE: ProjectsState = {
  loaded: false,
  projects: [],
  templates: [],
  formOpen: false,
  creating: false,
  manage: { errors: {}, pending: false },
  firstRunStep: "welcome",
  ownWork: false,
  fieldErrors: {},
};

/** What a user calls projects, apart from the quick tasks, which are kept as projects too. */
export function splitLooseProjects(projects: readonly ProjectView[]): {
  readonly projects: readonly ProjectView[];
  readonly loose: readonly ProjectView[];
} {
  return {
    projects: projects.filter((project) => !project.loose),
    loose: projects.filter((project) => project.loose),
  };
}

export function projectHeading(project: ProjectView, t: Translator): string {
  return project.loose ? t("ui.loose.heading") : project.title;
}

/** The open project's own, or nothing: an answer given here must never reach another project's files. */
export function ofOpenProject(
  env: EnvOffer | undefined,
  openId: string | undefined,
): EnvOffer | undefined {
  return env && env.projectId === openId ? env : undefined;
}
