import type { InstallableItem } from "@app/shared/ipc/setup";

/** How an item gets onto this computer. */
export type InstallPlan =
  | {
      readonly method: "command";
      readonly exe: string;
      readonly args: readonly string[];
      /** The command as the user sees it before saying yes. */
      readonly display: string;
    }
  | { readonly method: "download_page"; readonly url: string; readonly display: string };

const PAGES: Readonly<Record<InstallableItem, string>> = {
  git: "https://git-scm.com/downloads",
  node: "https://nodejs.org/en/download",
  python: "https://www.python.org/downloads/",
  cli_claude: "https://code.claude.com/docs/en/setup",
  cli_codex: "https://developers.openai.com/codex/cli",
  cli_antigravity: "https://antigravity.google/download",
};

/** The only hosts whose pages an install may open. */
export const DOWNLOAD_HOSTS: ReadonlySet<string> = new Set(
  Object.values(PAGES).map((page) => new URL(page).hostname),
);

/**
 * What winget installs and checks against its own list. The AI tools are not among them: their makers
 * publish install scripts, but nothing to check such a script against, so people get them from the page.
 */
const PACKAGES: Readonly<Partial<Record<InstallableItem, readonly string[]>>> = {
  git: ["Git.Git", "-e"],
  node: ["OpenJS.NodeJS.LTS", "-e"],
  python: ["Python.Python.3.13", "-e", "--scope", "user", "--silent"],
};
const AGREEMENTS = ["--accept-package-agreements", "--accept-source-agreements"];

export function planInstall(item: InstallableItem, winget: string | null): InstallPlan {
  const wanted = PACKAGES[item];
  if (winget === null || !wanted) {
    const url = PAGES[item];
    return { method: "download_page", url, display: url };
  }
  const args = ["install", "--id", ...wanted, ...AGREEMENTS];
  return { method: "command", exe: winget, args, display: shownCommand(winget, args) };
}

export const quotedWhenSpaced = (text: string): string => (/\s/.test(text) ? `"${text}"` : text);

export const shownCommand = (exe: string, args: readonly string[]): string =>
  [exe.split(/[\\/]/).at(-1)!, ...args.map(quotedWhenSpaced)].join(" ");
