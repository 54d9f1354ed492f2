import type { Scenario } from "./tools-folder.ts";

export type Installable = "git" | "node" | "python" | "claude" | "codex" | "agy";

export interface Machine {
  readonly home: string;
  /** Where the scripted tools keep what they know. */
  readonly state: string;
  readonly env: NodeJS.ProcessEnv;
  install(name: Installable): void;
  /** Where the stand-in for a web page is found. */
  placeOf(url: string): string;
  /** What `xdg-open` was called with, a line each. */
  readonly openedFile: string;
  opened(): readonly string[];
  stop(): Promise<unknown>;
}

export function startMachine(
  folder: string,
  options?: {
    /** Also shows the opened pages in the user's own browser. */
    readonly openReally?: boolean;
    readonly scenarios?: Readonly<Record<string, Scenario>>;
  },
): Promise<Machine>;
