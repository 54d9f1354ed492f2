import type { Profile } from "@app/shared/persisted/files/profiles";
import type { ProviderId } from "@app/shared/runs/run-events";
import { quotedWhenSpaced, shownCommand } from "./install-plan.ts";

/** The login command of one account. */
export interface LoginRequest {
  readonly exe: string;
  readonly args: readonly string[];
  readonly cwd: string;
  readonly env: Readonly<Record<string, string>>;
}

/** Null for an account that has nothing to log in to. */
export function loginRequest(profile: Profile, exe: string, cwd: string): LoginRequest | null {
  const { provider, mode, folder = "" } = profile;
  const inFolder = (name: string) => (folder.trim() === "" ? {} : { [name]: folder });
  switch (provider) {
    case "claude":
      return { exe, args: ["auth", "login"], cwd, env: inFolder("CLAUDE_CONFIG_DIR") };
    case "codex":
      return { exe, args: ["login"], cwd, env: inFolder("CODEX_HOME") };
    case "antigravity":
      return mode === "apiKey" ? null : { exe, args: ["acp", "--login"], cwd, env: {} };
  }
}

export const shownRequest = ({ exe, args, env }: LoginRequest): string =>
  [
    ...Object.entries(env).map(([name, value]) => `${name}=${quotedWhenSpaced(value)}`),
    shownCommand(exe, args),
  ].join(" ");

/** One way to log in, played by one run of the tool. */
export interface LoginMode {
  readonly args: readonly string[];
  /** The tool opens the sign-in page itself. */
  readonly opensBrowser: boolean;
  /** The sign-in page gives a code to type in here. */
  readonly codeBox: boolean;
  /** The tool gives a code to type in on the sign-in page. */
  readonly deviceCode: boolean;
  readonly limit: "browserMs" | "codeMs";
}

const browser: LoginMode = {
  args: [],
  opensBrowser: true,
  codeBox: false,
  deviceCode: false,
  limit: "browserMs",
};

/** The first one is tried at once, a second one when the user asks for it. */
export const loginModes: Readonly<Record<ProviderId, readonly [LoginMode, LoginMode?]>> = {
  claude: [{ ...browser, codeBox: true }],
  codex: [
    browser,
    {
      args: ["--device-auth"],
      opensBrowser: false,
      codeBox: false,
      deviceCode: true,
      limit: "codeMs",
    },
  ],
  antigravity: [{ ...browser, opensBrowser: false, codeBox: true, limit: "codeMs" }],
};
