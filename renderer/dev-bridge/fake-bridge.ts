/*
 * Builds an in-memory bridge whose `invoke` takes a request through validation, an armed failure,
 * the handler and a check of the answer, in that order. The handlers share one world, and which
 * set is used depends on whether the seed has `live`. Events go the other way: handlers and
 * background work call `emit`, which numbers each event and hands it to the listeners. Work that
 * needs an audience can wait for `heard`, which settles when the first listener subscribes.
 */
import {
  checkResponse,
  isIpcChannel,
  requestValidators,
  type Handlers,
  type IpcChannel,
  type IpcData,
  type IpcHandler,
  type IpcRequest,
} from "@app/shared/ipc/channels";
import type { IpcAnswer, IpcError, IpcErrorCode } from "@app/shared/ipc/errors";
import type { AppEvent, EventEnvelope } from "@app/shared/ipc/events";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { accountsAnswers } from "./answers/accounts.ts";
import { appAnswers } from "./answers/app.ts";
import { approvalsAnswers } from "./answers/approvals.ts";
import { chatAnswers } from "./answers/chat.ts";
import { filesAnswers } from "./answers/files.ts";
import { previewAnswers } from "./answers/preview.ts";
import { projectsAnswers } from "./answers/projects.ts";
import { settingsAnswers } from "./answers/settings.ts";
import { setupAnswers } from "./answers/setup.ts";
import { tasksAnswers } from "./answers/tasks.ts";
import { teamAnswers } from "./answers/team.ts";
import { refusalOf } from "./fake-bridge-error.ts";
import { liveAccounts } from "./live/live-accounts.ts";
import { createLiveRuns } from "./live/live-runs.ts";
import { liveSetup } from "./live/live-setup.ts";
import { liveSummary } from "./live/live-summary.ts";
import { createLiveTeam } from "./live/live-team.ts";
import { pauseOf } from "./live/pause.ts";
import { echoRuns, type Runs } from "./runs.ts";
import type { FakeBridgeSeed } from "./seed.ts";
import { createWorld, type World } from "./world.ts";

export interface FakeBridge extends PageBridge {
  /** Every call so far, refused ones too, with the caller's own request. */
  readonly calls: readonly { readonly channel: string; readonly request: unknown }[];
  readonly emit: (event: AppEvent) => void;
  /** Makes the channel's next valid call fail, once. */
  readonly failNext: (channel: string, code: IpcErrorCode, key?: string, reason?: string) => void;
}

/**
 * Tasks and chat get the same `runs`, so both see the same work in progress.
 */
function worldAnswers(world: World, runs: Runs): Partial<Handlers> {
  return {
    ...appAnswers(world),
    ...setupAnswers(world),
    ...accountsAnswers(world),
    ...settingsAnswers(world),
    ...approvalsAnswers(world),
    ...projectsAnswers(world),
    ...tasksAnswers(world, runs),
    ...chatAnswers(world, runs),
    ...teamAnswers(world),
    ...previewAnswers(world),
    ...filesAnswers(world),
  };
}

/**
 * Later spreads win: live answers replace the usual ones of the same channel, and answers from the
 * seed replace both.
 */
function answersOf(world: World): Partial<Handlers> {
  const { live, answers } = world.seed;
  if (!live) return { ...worldAnswers(world, echoRuns(world)), ...answers };
  const pause = pauseOf(live);
  const team = createLiveTeam(world, pause);
  const runs = createLiveRuns(world, live, pause, team);
  return {
    ...worldAnswers(world, runs),
    ...liveAccounts(world, pause, accountsAnswers(world)),
    ...liveSummary(world, runs),
    ...liveSetup(world, pause),
    ...team.answers,
    ...answers,
  };
}

/**
 * A main process in the page's memory. It is as strict as the real one: a request that would be
 * refused there is refused here, and an answer that breaks its promise never reaches a screen.
 */
export function createFakeBridge(seed: FakeBridgeSeed = {}): FakeBridge {
  const calls: { readonly channel: string; readonly request: unknown }[] = [];
  const listeners = new Set<(envelope: EventEnvelope) => void>();
  const armed = new Map<string, IpcError>();
  let seq = 0;

  // Numbers start at 1 and rise even when nobody listens. Such an event is not stored, so a later
  // listener never gets it.
  function emit(event: AppEvent): void {
    seq += 1;
    const envelope: EventEnvelope = { v: 1, seq, at: world.now(), event };
    for (const listener of listeners) listener(envelope);
  }

  // A promise's executor runs at once, so `listened` is the real resolver before `onEvent` can be
  // called. Further calls do nothing, as a promise settles once.
  let listened = () => {};
  const heard = new Promise<void>((done) => (listened = done));
  const world = createWorld(seed, emit, heard);
  const handlers = answersOf(world);

  return {
    contractVersion: 1,
    calls,
    emit,
    // Holds one failure per channel; arming again before the call replaces the earlier one.
    failNext(channel, code, key, reason) {
      armed.set(channel, { code, ...(key && { key }), ...(reason && { reason }) });
    },
    async invoke<C extends IpcChannel>(
      channel: C,
      request: IpcRequest<C>,
    ): Promise<IpcAnswer<IpcData<C>>> {
      calls.push({ channel, request });
      // The channel is checked first because the validator is looked up by its name. Returning
      // here leaves an armed failure in place for the next valid call.
      if (!isIpcChannel(channel) || !requestValidators[channel](request))
        return { ok: false, error: { code: "invalid_request" } };

      const failure = armed.get(channel);
      // Spent before the handler runs, so the world stays as it was and the next call goes
      // through.
      if (failure) {
        armed.delete(channel);
        return { ok: false, error: failure };
      }

      const handler = handlers[channel] as IpcHandler<C> | undefined;
      if (!handler) return { ok: false, error: { code: "not_implemented" } };
      let data: IpcData<C>;
      try {
        // Inside the `try`, so that a throw and a rejected promise both become a refusal. A plain
        // answer is not awaited, which would put an extra turn before the reply.
        const answer = handler(request);
        data = answer instanceof Promise ? await answer : answer;
      } catch (error) {
        return { ok: false, error: refusalOf(error) };
      }

      // Outside the `try`, so a misshapen answer rejects the call and is not told as `failed`.
      // `setup.install` is exempt when the seed has `setupAttempts`.
      const check = checkResponse(channel, data);
      if (!check.ok && !(channel === "setup.install" && seed.setupAttempts))
        throw new Error(`ipc_response_invalid: ${channel} ${check.path}`);
      return { ok: true, data };
    },
    onEvent(listener) {
      listeners.add(listener);
      listened();
      return () => void listeners.delete(listener);
    },
  };
}
