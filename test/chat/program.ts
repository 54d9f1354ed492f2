import { mkdirSync } from "node:fs";
import { delimiter, join } from "node:path";
import { createMessages } from "@app/main/brand/messages";
import { loadBrand } from "@app/main/brand/pack";
import { dispatch } from "@app/main/ipc/frame";
import { createLogger } from "@app/main/log/logger";
import { persistedWriter } from "@app/main/persisted/accepted-grants";
import { attempt } from "@app/main/persisted/writer-lock";
import { createEventBus } from "@app/main/ipc/event-bus";
import type { DesktopPorts } from "@app/main/window/desktop-ports";
import { createApp } from "@app/main/wire/app";
import type { IpcChannel, IpcData, IpcRequest } from "@app/shared/ipc/channels";
import type { AppEvent } from "@app/shared/ipc/events";
import type { LogFields } from "@app/shared/log";

/** Where tests are started; this file may lie elsewhere, built into a program of its own. */
const checkout = process.cwd();
const brand = {
  ...loadBrand(join(checkout, "brand")),
  appId: "workbench.test",
  productName: "Work Bench",
  companyName: "Acme",
};
const TEXTS = {
  "savePoints.chat.before": "Trước khi AI làm",
  "savePoints.chat.after": "AI làm: {request}",
};

/** Somebody at a computer without a screen: nothing is picked, opened or shown. */
const desktop: Partial<DesktopPorts> = {
  secrets: {
    available: () => true,
    encrypt: (text) => Buffer.from(text),
    decrypt: (bytes) => Buffer.from(bytes).toString(),
  },
  mainWindow: () => undefined,
  notification: () => false,
};

export type Program = Awaited<ReturnType<typeof startProgram>>;

/**
 * The program without its window, over the folder `data` of a root. The AI tools are those in its
 * folder `tools`.
 */
export async function startProgram(root: string) {
  const [data, workspace, home] = ["data", "workspace", "home"].map((name) => join(root, name)) as [
    string,
    string,
    string,
  ];
  for (const folder of [data, workspace, home]) mkdirSync(folder, { recursive: true });
  const lock = await attempt({ kind: "appData", holder: "app", dir: data, singleInstance: true });
  if (!lock.ok) throw new Error("another program works here");
  persistedWriter(lock.grant);

  const logged: (LogFields & { readonly event: string })[] = [];
  const log = createLogger({
    dir: join(data, "logs"),
    tap: (event, fields) => void logged.push({ event, ...fields }),
  });
  const events: AppEvent[] = [];
  const bus = createEventBus({ page: () => undefined, log: () => log, strict: true });
  bus.subscribe((event) => void events.push(event));

  const app = createApp({
    brand,
    programDir: checkout,
    appDataDir: data,
    build: { version: "0.0.0", buildId: "" },
    env: {
      ...process.env,
      PATH: [join(root, "tools"), process.env.PATH].join(delimiter),
      HOME: home,
      XDG_CONFIG_HOME: "",
    },
    desktop: desktop as DesktopPorts,
    messages: createMessages([TEXTS, brand.messages[brand.defaultLocale] ?? {}]),
    emit: bus.emit,
    log,
    // The system's temporary folders are no place for projects, except for these.
    wrapPlatform: (platform) => ({
      ...platform,
      paths: {
        ...platform.paths,
        defaultWorkspace: () => workspace,
        isSafeProjectRoot: () => true,
      },
    }),
  });

  /** Waits until one of the events that came, or come, is the one. */
  function event(isIt: (event: AppEvent) => boolean): Promise<AppEvent> {
    return new Promise((done) => {
      const look = () => {
        const found = events.find(isIt);
        if (!found) return;
        stop();
        done(found);
      };
      const stop = bus.subscribe(look);
      look();
    });
  }

  return {
    events,
    logged,
    event,
    /** What the page would get; a refusal is thrown. */
    async ask<C extends IpcChannel>(channel: C, request: IpcRequest<C>): Promise<IpcData<C>> {
      const answer = await dispatch(channel, request, app.handlers, log, true);
      if (!answer.ok) throw Object.assign(new Error(answer.error.code), answer.error);
      return answer.data as IpcData<C>;
    },
    /** The last event of a run. */
    ended: (runId: string) =>
      event(
        (each) => each.kind === "run" && each.runId === runId && each.event.type === "run_finished",
      ),
    /** Waits until all that follows the runs is done. */
    async idle() {
      while ((await app.busy()).chats > 0) await new Promise((resolve) => setTimeout(resolve, 1));
    },
    async close() {
      await app.shutdown();
      await lock.grant.release();
    },
  };
}
