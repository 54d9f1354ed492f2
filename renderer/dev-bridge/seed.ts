import type { ProfileView } from "@app/shared/ipc/accounts";
import type { BrandInfo, UnreadableFileView } from "@app/shared/ipc/app";
import type { ApprovalRuleProject } from "@app/shared/ipc/approvals";
import type { Handlers, IpcData } from "@app/shared/ipc/channels";
import type { ChatRecord } from "@app/shared/ipc/chat-records";
import type { Blocker } from "@app/shared/ipc/errors";
import type { FileEntry, FileRead } from "@app/shared/ipc/files";
import type { ProjectView, TemplateView } from "@app/shared/ipc/projects";
import type { InstallableItem, SetupCheck } from "@app/shared/ipc/setup";
import type { TaskView } from "@app/shared/ipc/tasks";
import type { SavePoint, TeamRunView } from "@app/shared/ipc/team";
import type { ProviderId } from "@app/shared/runs/run-events";
import type { LiveSeed } from "./live/live-seed.ts";

type By<T> = Readonly<Record<string, T>>;

/** What a bridge's world begins with. Everything may be left out; nothing in it is changed. */
export interface FakeBridgeSeed {
  readonly now?: () => Date;
  readonly brand?: Partial<BrandInfo>;
  readonly locale?: string;
  readonly messages?: By<string>;

  readonly updateReady?: string;
  readonly busy?: Partial<IpcData<"app.busy">>;
  readonly unreadable?: readonly UnreadableFileView[];

  readonly checks?: readonly SetupCheck[];
  readonly setupMethod?: IpcData<"setup.installPlan">["method"];
  /** Taken as they are, also where the page would have to refuse them. */
  readonly setupAttempts?: readonly unknown[];
  readonly onSetupInstall?: (install: {
    readonly item: InstallableItem;
    readonly attempt: string;
  }) => void;
  readonly setupCancel?: IpcData<"setup.cancel">["result"];

  readonly profiles?: readonly (Omit<ProfileView, "inUse"> & { readonly inUse?: boolean })[];
  readonly lead?: ProviderId;
  readonly approvalRules?: readonly ApprovalRuleProject[];

  readonly projects?: readonly ProjectView[];
  readonly templates?: readonly TemplateView[];
  readonly templateNeeds?: IpcData<"projects.templateNeeds">["python"];
  readonly pick?: Partial<IpcData<"projects.pickFolder">>;
  readonly pickParent?: string;
  readonly envNames?: readonly string[];
  /** Refusals by project id: the text's key that is answered. */
  readonly renameRefusal?: By<string>;
  readonly promoteRefusal?: By<string>;
  readonly removeRefusal?: By<string>;
  readonly removeBlockers?: By<readonly Blocker[]>;
  readonly adoptRefusal?: By<{ readonly key: string; readonly reason?: string }>;

  /** By project id. */
  readonly tasks?: By<readonly TaskView[]>;
  readonly taskCannotAdd?: By<NonNullable<IpcData<"tasks.list">["reason"]>>;
  /** By `projectId/taskId`. */
  readonly taskHistory?: By<readonly ChatRecord[]>;
  /** The latest of a project is its current one. */
  readonly teams?: readonly TeamRunView[];
  readonly savePoints?: readonly SavePoint[];
  readonly files?: {
    /** By folder, the project's own being "". */
    readonly dirs?: By<readonly FileEntry[]>;
    /** A text in place of a file is the key of a refusal. */
    readonly reads?: By<FileRead | string>;
    readonly openFails?: string;
  };

  /** Handlers that stand in for the world's own; they may also take their time. */
  readonly answers?: Partial<Handlers>;
  /** With it, things take their time and end by themselves, as on a real computer. */
  readonly live?: LiveSeed;
}
