/*
 * Keeps the requests that wait for the user's decision, in one store for each bridge. Approval
 * events from the bridge add items; an answer, a timeout or the end of the run takes them out, and
 * their question picks go with them. Allowing, refusing and sending answers all pass through one
 * function, which removes the item first and only then calls the bridge. Views read the store and
 * change it through the returned methods.
 */
import type { IpcRequest } from "@app/shared/ipc/channels";
import { APPROVAL_TIMEOUT_MS } from "@app/shared/runs/approval-classes";
import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { createStore } from "../../foundation/store.ts";
import type { Route } from "../../navigation/routes.ts";
import {
  approvalRows,
  keptQuestionPicks,
  panelStateOf,
  type ApprovalItem,
  type ApprovalRow,
  type ApprovalsState,
  type PanelState,
} from "./approvals-state.ts";
import { questionAnswering } from "./question-answering.ts";

const DENY_TEXT_MAX = 500;

type AnswerExtras = Omit<IpcRequest<"chat.answerApproval">, "requestId" | "allow">;
type AnsweredListener = (item: ApprovalItem, allow: boolean) => void;

export type ApprovalsModel = ReturnType<typeof createApprovals>;

/**
 * Keyed by the bridge object, so the event subscription in createApprovals is made once for a
 * bridge, however many views ask for its model.
 */
const models = new WeakMap<PageBridge, ApprovalsModel>();

/** The page's one record of what its AIs wait for. */
export function getApprovals(bridge: PageBridge): ApprovalsModel {
  let model = models.get(bridge);
  if (!model) models.set(bridge, (model = createApprovals(bridge)));
  return model;
}

function listeners<A extends readonly unknown[]>() {
  const known = new Set<(...args: A) => void>();
  return {
    tell(...args: A) {
      // Runs over a copy: a listener added during a round waits for the next one instead of
      // joining this one.
      for (const listener of Array.from(known)) listener(...args);
    },
    on(listener: (...args: A) => void) {
      known.add(listener);
      return () => void known.delete(listener);
    },
  };
}

function createApprovals(bridge: PageBridge) {
  const store = createStore<ApprovalsState>({ items: [] });
  const routes = new Map<string, Route>();
  const settingsRequests = listeners<[]>();
  const answered = listeners<Parameters<AnsweredListener>>();

  const itemOf = (requestId: string) =>
    store.get().items.find((item) => item.requestId === requestId);

  /** Lets go of requests that nobody waits for any more. */
  function drop(gone: (item: ApprovalItem) => boolean): void {
    const state = store.get();
    const items = state.items.filter((item) => !gone(item));
    // With nothing gone the store stays untouched, as when the timer of an already answered
    // request fires.
    if (items.length < state.items.length)
      store.set({ ...state, items, questions: keptQuestionPicks(state, items) });
  }

  function receive(item: ApprovalItem): void {
    // A repeated event for a waiting id is ignored; otherwise the request would be listed twice
    // and get a second timer.
    if (itemOf(item.requestId)) return;
    store.set((state) => ({ ...state, items: [...state.items, item] }));
    setTimeout(() => drop(({ requestId }) => requestId === item.requestId), APPROVAL_TIMEOUT_MS);
  }

  bridge.onEvent(({ event }) => {
    if (event.kind === "approval") {
      const { kind: _kind, ...item } = event;
      receive(item);
    }
    if (event.kind === "run" && event.event.type === "run_finished")
      drop(({ runId }) => runId === event.runId);
  });

  async function answer(
    requestId: string,
    allow: boolean,
    { remember, message, answers }: AnswerExtras = {},
  ): Promise<void> {
    const item = itemOf(requestId);
    if (!item) return;
    // Gone before the answer arrives: the next key press is meant for the next request.
    store.set((state) => {
      const items = state.items.filter((other) => other !== item);
      // Leaves out panel and errorKey, so a half-written refusal and the error of an earlier
      // answer go together with the item.
      return { items, questions: keptQuestionPicks(state, items) };
    });
    const result = await bridge.invoke("chat.answerApproval", {
      requestId,
      allow,
      ...(remember && { remember }),
      ...(message && { message }),
      ...(answers && { answers }),
    });
    // The item was looked up before its removal, so listeners still get it whole. A failed answer
    // sets errorKey but does not put the request back in the list.
    if (result.ok) answered.tell(item, allow);
    else store.set((state) => ({ ...state, errorKey: ipcErrorKey(result.error) }));
  }

  // The store holds one panel at a time. A change for a second request starts from that request's
  // defaults and replaces the row and text kept for the first.
  function changePanel(requestId: string, part: Partial<PanelState>): void {
    const item = itemOf(requestId);
    if (!item) return;
    store.set((state) => ({
      ...state,
      panel: { ...panelStateOf(state, requestId, item.class), ...part },
    }));
  }

  return {
    store,
    answer,
    deny: (requestId: string) => answer(requestId, false),
    /** Declining opens the field for the AI's new orders first. */
    choose(requestId: string, row: ApprovalRow): void {
      const item = itemOf(requestId);
      // A row that the item does not offer is ignored, such as remember when item.remember is
      // missing.
      if (!item || !approvalRows(item).includes(row)) return;
      if (row === "deny") changePanel(requestId, { row, denyOpen: true });
      else void answer(requestId, true, row === "remember" ? { remember: true } : {});
    },
    focusRow: (requestId: string, row: ApprovalRow) => changePanel(requestId, { row }),
    setDenyText: (requestId: string, text: string) =>
      changePanel(requestId, { denyText: text.slice(0, DENY_TEXT_MAX) }),
    submitDeny(requestId: string): void {
      const item = itemOf(requestId);
      if (!item) return;
      // Blank text trims to an empty string, which answer leaves out, so the refusal then goes
      // without a message.
      const message = panelStateOf(store.get(), requestId, item.class).denyText.trim();
      void answer(requestId, false, { message });
    },
    ...questionAnswering(store, answer),
    /** A team run's requests go when it is seen stopped. */
    dropRun: (runId: string) => drop((item) => item.runId === runId),

    /** The screen that shows the run's requests, where that is not its project's chat. */
    holdRun: (runId: string, route: Route) => void routes.set(runId, route),
    routeOf: (runId: string): Route => routes.get(runId) ?? "projects",

    requestSettings: settingsRequests.tell,
    onSettingsRequest: settingsRequests.on,
    onAnswered: answered.on,
  };
}
