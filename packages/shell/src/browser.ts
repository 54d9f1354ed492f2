import { spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { connect, type Client } from "./cdp.ts";
import { escapeHtml } from "./escape-html.ts";

export interface BrowserOptions {
  readonly file: string;
  /** The folder of its own that the browser keeps its files in. */
  readonly profile: string;
  readonly headless: boolean;
  readonly title: string;
  readonly background: string;
  readonly locale: string;
  readonly width: number;
  readonly height: number;
}

export interface Browser {
  readonly client: Client;
  readonly pid: number | undefined;
  readonly headless: boolean;
  /** The page that the window shows. */
  readonly pageId: string;
  /** Whether the browser ended in order, once it has ended. */
  readonly ended: Promise<boolean>;
  /** Ends the browser, by force when it does not obey. */
  end(): Promise<void>;
  kill(): void;
}

const END_LIMIT_MS = 3_000;
const START_TRIES = 10;
/** However slow the computer: a browser that says nothing for so long is forbidden to be steered. */
const SILENT_MS = 30_000;

export async function startBrowser(
  options: BrowserOptions,
  silentMs = SILENT_MS,
): Promise<Browser> {
  preparePreferences(options.profile);
  for (let attempt = 1; ; attempt++) {
    const browser = launch(options);
    let silent = false;
    const limit = setTimeout(() => {
      silent = true;
      browser.kill();
    }, silentMs);
    try {
      // Before anything is shown: requests made earlier would go to the network.
      const page = await firstPage(browser.client);
      return { ...browser, pageId: page };
    } catch (error) {
      browser.kill();
      // A browser that is just ending holds its folder for a moment, and the new one gives up.
      if (silent || attempt === START_TRIES) throw error;
      await pause(300);
    } finally {
      clearTimeout(limit);
    }
  }
}

function launch(options: BrowserOptions) {
  const page = `<title>${escapeHtml(options.title)}</title><body style="background:${escapeHtml(options.background)}">`;
  const process_ = spawn(
    options.file,
    [
      ...flags(options),
      ...(options.headless
        ? ["--headless", "about:blank"]
        : [`--app=data:text/html;charset=utf-8,${encodeURIComponent(page)}`]),
    ],
    {
      stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
      env: { ...process.env, LANGUAGE: options.locale },
    },
  );
  const client = connect(process_);
  const ended = new Promise<boolean>((resolve) => {
    process_.on("exit", (code) => resolve(code === 0));
    process_.on("error", () => resolve(false));
  });
  return {
    client,
    pid: process_.pid,
    headless: options.headless,
    ended,
    kill: () => void process_.kill("SIGKILL"),
    async end() {
      client.send("Browser.close").catch(() => {}); // it may be gone already
      const force = setTimeout(() => process_.kill("SIGKILL"), END_LIMIT_MS);
      await ended;
      clearTimeout(force);
    },
  };
}

function flags(options: BrowserOptions): string[] {
  const root = process.getuid?.() === 0;
  return [
    "--remote-debugging-pipe",
    `--user-data-dir=${options.profile}`,
    `--window-size=${options.width},${options.height}`,
    `--lang=${options.locale}`,
    `--class=${options.title}`, // by which Linux desktops group windows
    "--site-per-process", // each frame its own process and its own session
    "--no-first-run",
    "--no-default-browser-check",
    "--hide-crash-restore-bubble",
    "--disable-quic",
    "--disable-gpu",
    "--disable-sync",
    "--disable-extensions",
    "--disable-background-mode",
    "--disable-background-networking",
    "--disable-component-update",
    "--disable-domain-reliability",
    "--disable-backgrounding-occluded-windows",
    "--disable-features=Translate,MediaRouter,AutofillServerCommunication,OptimizationHints",
    // A browser run by root refuses its sandbox; the second flag hides the warning about it.
    ...(root ? ["--no-sandbox", "--test-type"] : []),
  ];
}

/** Keeps the browser from offering passwords, translations and the like, before its first start. */
function preparePreferences(profile: string): void {
  const folder = path.join(profile, "Default");
  const preferences = {
    autofill: { credit_card_enabled: false, profile_enabled: false },
    browser: { enable_spellchecking: false, has_seen_welcome_page: true },
    credentials_enable_service: false,
    profile: { password_manager_enabled: false },
    translate: { enabled: false },
  };
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  try {
    writeFileSync(path.join(folder, "Preferences"), JSON.stringify(preferences), { flag: "wx" });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error; // started before
  }
}

interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
}

async function firstPage(client: Client): Promise<string> {
  for (;;) {
    const { targetInfos } = await client.send<{ targetInfos: readonly TargetInfo[] }>(
      "Target.getTargets",
    );
    const page = targetInfos.find((target) => target.type === "page");
    if (page) return page.targetId;
    await pause(5);
  }
}

function pause(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
