import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

export type ToolName = "claude" | "codex" | "agy";
export type Scenario = readonly Readonly<Record<string, unknown>>[];

export interface ToolSettings {
  /** Scenarios of this folder; they win over the common ones. */
  readonly scenarios?: Readonly<Record<string, Scenario>>;
  readonly accounts?: Readonly<Partial<Record<ToolName, Readonly<Record<string, unknown>>>>>;
}

/** One line of the record: a call has `call`, a permission prompt `asked`, a child left behind `left`. */
export interface ToolNote {
  readonly tool: ToolName;
  readonly pid: number;
  readonly call?: readonly string[];
  readonly cwd?: string;
  readonly env?: Readonly<Record<string, string>>;
  readonly variables?: readonly string[];
  readonly stdin?: string;
  readonly asked?: string;
  readonly input?: unknown;
  readonly answer?: unknown;
  readonly heard?: string;
  readonly params?: unknown;
  readonly left?: number;
}

/** Makes a folder with the three scripted tools, their own settings and their own record. */
export function toolsFolder(folder: string, settings: ToolSettings = {}) {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "stand-in.json"), JSON.stringify({ ...settings, state: "state" }));
  for (const tool of ["claude", "codex", "agy"] as const) {
    const script = pathToFileURL(join(import.meta.dirname, "play", `${tool}.mjs`)).href;
    const program = join(folder, tool);
    writeFileSync(
      program,
      `#!/usr/bin/env node\nvoid import(${JSON.stringify(script)}).then(({ play }) => play(__dirname));\n`,
    );
    chmodSync(program, 0o755);
  }
  const record = join(folder, "state", "calls.jsonl");
  return {
    programs: {
      claude: join(folder, "claude"),
      codex: join(folder, "codex"),
      agy: join(folder, "agy"),
    },
    /** What the tools have written down so far. */
    notes: (): readonly ToolNote[] =>
      existsSync(record)
        ? readFileSync(record, "utf8")
            .split("\n")
            .filter(Boolean)
            .map((line) => JSON.parse(line) as ToolNote)
        : [],
  };
}
