/**
 * Every request that the main window's page can make of the main process: what it may send, and
 * what it is answered. A channel's types follow from its guards, so a page that asks, and the
 * service that answers, cannot drift apart.
 */
import { accountsRequestValidators, accountsResponses } from "./accounts.ts";
import { appRequestValidators, appResponses } from "./app.ts";
import { approvalsRequestValidators, approvalsResponses } from "./approvals.ts";
import { chatRequestValidators, chatResponses } from "./chat.ts";
import { companyRequestValidators, companyResponses } from "./company.ts";
import { IPC_ERROR_CODES } from "./errors.ts";
import { feedbackRequestValidators, feedbackResponses } from "./feedback.ts";
import { filesRequestValidators, filesResponses } from "./files.ts";
import { refusedAt } from "./guard-kit.ts";
import type { Guard, Guarded } from "./guard-kit.ts";
import { homeRequestValidators, homeResponses } from "./home.ts";
import { postingRequestValidators, postingResponses } from "./posting.ts";
import { previewRequestValidators, previewResponses } from "./preview.ts";
import { projectsRequestValidators, projectsResponses } from "./projects.ts";
import { publishRequestValidators, publishResponses } from "./publish.ts";
import { settingsRequestValidators, settingsResponses } from "./settings.ts";
import { setupRequestValidators, setupResponses } from "./setup.ts";
import { signalsRequestValidators, signalsResponses } from "./signals.ts";
import { siteRequestValidators, siteResponses } from "./site.ts";
import { tasksRequestValidators, tasksResponses } from "./tasks.ts";
import { teamRequestValidators, teamResponses } from "./team.ts";

export const requestValidators = {
  ...postingRequestValidators,
  ...publishRequestValidators,
  ...companyRequestValidators,
  ...signalsRequestValidators,
  ...homeRequestValidators,
  ...siteRequestValidators,
  ...appRequestValidators,
  ...setupRequestValidators,
  ...accountsRequestValidators,
  ...projectsRequestValidators,
  ...chatRequestValidators,
  ...approvalsRequestValidators,
  ...tasksRequestValidators,
  ...teamRequestValidators,
  ...previewRequestValidators,
  ...filesRequestValidators,
  ...settingsRequestValidators,
  ...feedbackRequestValidators,
};

export type IpcChannel = keyof typeof requestValidators;

export const IPC_CHANNELS = Object.keys(requestValidators) as readonly IpcChannel[];

export const isIpcChannel: Guard<IpcChannel> = (value): value is IpcChannel =>
  typeof value === "string" && Object.hasOwn(requestValidators, value);

export const responseValidators = {
  ...appResponses,
  ...setupResponses,
  ...accountsResponses,
  ...settingsResponses,
  ...feedbackResponses,
  ...approvalsResponses,
  ...signalsResponses,
  ...homeResponses,
  ...projectsResponses,
  ...tasksResponses,
  ...previewResponses,
  ...filesResponses,
  ...chatResponses,
  ...teamResponses,
  ...postingResponses,
  ...companyResponses,
  ...publishResponses,
  ...siteResponses,
};

type Requests = typeof requestValidators;
type Responses = typeof responseValidators;

/** What a page sends on a channel. */
export type IpcRequest<C extends IpcChannel> = Guarded<Requests[C]>;

/** What the channel's handler answers, and the page receives. */
export type IpcData<C extends IpcChannel> = Guarded<Responses[C]>;

export type IpcHandler<C extends IpcChannel> = (
  request: IpcRequest<C>,
) => IpcData<C> | Promise<IpcData<C>>;

/** The first word of a channel's name. */
export type IpcArea = IpcChannel extends infer C
  ? C extends `${infer Area}.${string}`
    ? Area
    : never
  : never;

type Named<N extends IpcArea | IpcChannel> = Extract<IpcChannel, N | `${N}.${string}`>;

/**
 * The handlers of some areas or channels, `Handlers<"projects" | "chat.answerApproval">`; all 168
 * when none is named. A table that lacks one, or answers something else, does not compile.
 */
export type Handlers<N extends IpcArea | IpcChannel = IpcChannel> = {
  readonly [C in Named<N>]: IpcHandler<C>;
};

export type ResponseCheck = { readonly ok: true } | { readonly ok: false; readonly path: string };

/** Whether a handler's answer is what its channel promises, else where it first is not. */
export function checkResponse(channel: IpcChannel, data: unknown): ResponseCheck {
  const path = refusedAt(responseValidators[channel], data);
  return path === null ? { ok: true } : { ok: false, path };
}

/** What a usage signal about a refused request may name. */
export const SIGNAL_IPC_LISTS = { channels: IPC_CHANNELS, codes: IPC_ERROR_CODES } as const;
