/*
 * Answers the page's basic requests about the program: its build, its brand, its texts, opening
 * things outside the window and reporting texts that are missing. Build and brand details are
 * worked out once when the handlers are made, so later requests return the same objects. The one
 * state that changes is the set of missing keys already logged.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { AppLogger } from "../log/logger.ts";
import { toBrandInfo } from "../brand/pack.ts";
import type { BrandPack } from "../brand/pack.ts";
import type { BuildInfo } from "../headless/files/program-folder.ts";

export interface AppHandlerDeps {
  readonly brand: BrandPack;
  readonly build: BuildInfo;
  readonly platform: NodeJS.Platform;
  readonly log: AppLogger;
  openExternal(url: string): Promise<boolean>;
  openPath(path: string): Promise<void>;
}

type AppChannel =
  | "app.info"
  | "app.brand"
  | "app.locale"
  | "app.openExternal"
  | "app.openLogFolder"
  | "app.reportMissingKey";

/** What the page asks first: who the program is and what its texts are. */
export function appHandlers(deps: AppHandlerDeps): Handlers<AppChannel> {
  const { brand, build, log } = deps;
  // Only "darwin" becomes "mac"; any other platform value is reported as "win".
  const info = {
    version: build.version,
    buildId: build.buildId,
    contractVersion: 1,
    os: deps.platform === "darwin" ? ("mac" as const) : ("win" as const),
  };
  const brandInfo = toBrandInfo(brand);
  const reported = new Set<string>();
  return {
    "app.info": () => info,
    "app.brand": () => brandInfo,
    "app.locale": () => ({
      locale: brand.defaultLocale,
      messages: brand.messages[brand.defaultLocale] ?? {},
    }),
    "app.openExternal": async ({ url }) => ({ opened: await deps.openExternal(url) }),
    "app.openLogFolder": async () => {
      await deps.openPath(log.dir).catch(() => {}); // the folder is a help, not a promise
      return {};
    },
    "app.reportMissingKey": ({ key }) => {
      // A key is logged on its first report only, so a text that is missing on a view drawn many
      // times gives one line per run of the program.
      if (!reported.has(key)) log.warn("locale_key_missing", { key });
      reported.add(key);
      return {};
    },
  };
}
