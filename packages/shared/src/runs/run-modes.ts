import type { ProviderId } from "./run-events.ts";

/** One way in which a chat can let an AI tool work. */
export interface RunMode {
  readonly id: string;
  readonly labelKey: string;
  readonly hintKey: string;
  readonly access: "edit" | "read-only";
  /** The tool's arguments that select this mode. */
  readonly flags: readonly string[];
  readonly default?: true;
  readonly plan?: true;
  /** Runs only with an approval bridge. */
  readonly guarded?: true;
  /** Turns the tool's own permission prompts off. */
  readonly skipsPermissions?: true;
  /** Antigravity: the mode of its protocol session. */
  readonly acp?: string;
}

type Row = Omit<RunMode, "labelKey" | "hintKey">;

function modes(provider: ProviderId, rows: readonly Row[]): readonly RunMode[] {
  return Object.freeze(
    rows.map(({ id, access, flags, ...marks }) =>
      Object.freeze({
        id,
        labelKey: `ui.chat.mode.${provider}.${id}.label`,
        hintKey: `ui.chat.mode.${provider}.${id}.hint`,
        access,
        flags: Object.freeze([...flags]),
        ...marks,
      }),
    ),
  );
}

const claude = (id: string): Pick<Row, "id" | "access" | "flags" | "guarded"> => ({
  id,
  access: "edit",
  flags: ["--permission-mode", id],
  guarded: true,
});

export const RUN_MODES: Readonly<Record<ProviderId, readonly RunMode[]>> = Object.freeze({
  claude: modes("claude", [
    { ...claude("auto"), default: true },
    claude("manual"),
    claude("acceptEdits"),
    { ...claude("plan"), plan: true },
    { ...claude("bypassPermissions"), skipsPermissions: true },
  ]),
  codex: modes("codex", [
    { id: "default", access: "edit", flags: ["-s", "workspace-write"], default: true },
    { id: "approveForMe", access: "edit", flags: ["--approve-for-me"] },
    {
      id: "fullAccess",
      access: "edit",
      flags: ["-s", "danger-full-access"],
      skipsPermissions: true,
    },
    { id: "readOnly", access: "read-only", flags: ["-s", "read-only"] },
    { id: "plan", access: "read-only", flags: ["-s", "read-only"], plan: true },
  ]),
  antigravity: modes("antigravity", [
    {
      id: "default",
      access: "edit",
      flags: ["--sandbox", "--settings", '{"agentMode":""}'],
      acp: "default",
      guarded: true,
    },
    {
      id: "accept-edits",
      access: "edit",
      flags: ["--mode", "accept-edits", "--sandbox"],
      acp: "accept-edits",
    },
    {
      id: "auto",
      access: "edit",
      flags: ["--mode", "auto", "--sandbox"],
      acp: "auto",
      default: true,
    },
    { id: "plan", access: "read-only", flags: ["--mode", "plan", "--sandbox"], plan: true },
  ]),
});

/** Every mode id of any provider, once, in the order of the table. */
export const RUN_MODE_IDS: readonly string[] = [
  ...new Set(Object.values(RUN_MODES).flatMap((list) => list.map((mode) => mode.id))),
];

export function findRunMode(provider: ProviderId, id: unknown): RunMode | null {
  if (!Object.hasOwn(RUN_MODES, provider)) return null;
  return RUN_MODES[provider].find((mode) => mode.id === id) ?? null;
}

/** The mode in which an approved plan goes ahead: the task's earlier one when it may edit. */
export function planGoAheadMode(provider: ProviderId, before: string): string {
  const earlier = findRunMode(provider, before);
  if (earlier && earlier.access === "edit" && !earlier.plan) return earlier.id;
  const usual = RUN_MODES[provider].find((mode) => mode.default);
  if (!usual) throw new Error(`run_modes_no_default:${provider}`);
  return usual.id;
}
