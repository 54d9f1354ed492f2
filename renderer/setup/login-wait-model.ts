import type { LoginWaitEvent, SetupEvent } from "@app/shared/ipc/events";
import type { LoginItem } from "@app/shared/ipc/setup";
import { attachOnce, modelFor } from "../foundation/model.ts";
import type { PageBridge } from "../foundation/page-bridge.ts";
import { createStore } from "../foundation/store.ts";
import { isLoginItem } from "./setup-facts.ts";

export interface LoginWaitState {
  /** The sign-in that is followed. Without one, nothing is open. */
  readonly item?: LoginItem;
  readonly attempt?: string;
  readonly phase: "opening" | "waiting" | "failed";
  /** The tool waits for a code that the sign-in page gives the user. */
  readonly codeBox: boolean;
  /** The code that the sign-in page asks for. */
  readonly deviceCode?: string;
  /** The page's address, when it could not be opened. */
  readonly url?: string;
  readonly codeSent?: true;
  readonly deviceAsked?: true;
  readonly errorKey?: string;
  readonly failKey?: string;
}

const CLOSED: LoginWaitState = { phase: "opening", codeBox: false };

/** Endings that say what to do next; any other shows in the checks. */
const LOGIN_FAIL_KEYS: readonly (string | undefined)[] = [
  "setup.fix.login.no_url",
  "setup.fix.login.timeout",
];

export type LoginWaitModel = ReturnType<typeof createLoginWaitModel>;

export const getLoginWaitModel = (bridge: PageBridge): LoginWaitModel =>
  modelFor(bridge, "login-wait", () => createLoginWaitModel(bridge));

/** Follows the one sign-in that runs, from whichever screen it was started. */
export function createLoginWaitModel(bridge: PageBridge) {
  const store = createStore<LoginWaitState>(CLOSED);
  /** How often the cancel of one attempt has failed. */
  let stuck: { readonly attempt?: string; readonly count: number } = { count: 0 };

  /** Changes the dialog only while it is still that of this attempt. */
  function tied(attempt: string | undefined, next: (state: LoginWaitState) => LoginWaitState) {
    store.set((state) => (state.attempt === attempt ? next(state) : state));
  }

  async function step(action: "reopen" | "cancel" | "device" | "code", code?: string) {
    const { item, attempt } = store.get();
    if (!item || attempt === undefined) return { attempt, done: false };
    const request = { item, attempt, action, ...(code !== undefined && { code }) };
    const answer = await bridge.invoke("setup.loginStep", request);
    return { attempt, done: answer.ok && answer.data.done };
  }

  function onSetup({ item, attempt, phase, check }: SetupEvent): void {
    if (!isLoginItem(item) || attempt === undefined) return;
    if (phase === "started") {
      if (store.get().attempt !== attempt) store.set({ ...CLOSED, item, attempt });
      return;
    }
    const failKey = check?.fixKey;
    const isExplained = phase === "finished" && LOGIN_FAIL_KEYS.includes(failKey);
    tied(attempt, (state) => (isExplained ? { ...state, phase: "failed", failKey } : CLOSED));
  }

  function onWait({ kind: _kind, ...news }: LoginWaitEvent): void {
    tied(news.attempt, ({ codeSent, deviceAsked, errorKey }) => ({
      ...news,
      phase: "waiting",
      codeSent,
      deviceAsked,
      errorKey,
    }));
  }

  return {
    store,
    load: () => Promise.resolve(),
    attach: attachOnce(() =>
      bridge.onEvent(({ event }) => {
        if (event.kind === "setup") onSetup(event);
        if (event.kind === "loginWait") onWait(event);
      }),
    ),

    async reopen(): Promise<void> {
      const { attempt, done } = await step("reopen");
      const errorKey = done ? undefined : "setup.loginWait.reopenFailed";
      tied(attempt, (state) => ({ ...state, errorKey }));
    },
    async cancel(): Promise<void> {
      const { attempt, done } = await step("cancel");
      if (done) {
        stuck = { count: 0 };
        return tied(attempt, () => CLOSED);
      }
      stuck = { attempt, count: stuck.attempt === attempt ? stuck.count + 1 : 1 };
      const errorKey = `setup.loginWait.${stuck.count > 1 ? "cancelStuck" : "cancelFailed"}`;
      tied(attempt, (state) => ({ ...state, errorKey }));
    },
    /** Signs in by a code that is typed into the page, where the browser can't answer the tool itself. */
    async device(): Promise<void> {
      const { attempt, done } = await step("device");
      tied(attempt, (state) =>
        done
          ? { ...CLOSED, item: state.item, attempt, deviceAsked: true }
          : { ...state, errorKey: "setup.loginWait.deviceFailed" },
      );
    },
    async sendCode(text: string): Promise<boolean> {
      const code = text.trim();
      if (code === "" || store.get().codeSent) return false;
      const { attempt, done } = await step("code", code);
      tied(attempt, (state) =>
        done
          ? { ...state, codeSent: true, errorKey: undefined }
          : { ...state, errorKey: "setup.loginWait.codeFailed" },
      );
      return done;
    },
    close: () => store.set(CLOSED),
  };
}
