/*
 * Turns facts about the app, its command-line tools, a team run and the setup into lines of plain
 * text. `diagnosticsBlock` passes each named value through `safe`, which puts "-" in place of
 * whatever does not fit the pattern, and then adds the lines of `setupLines`.
 */
import type { ProviderId } from "@app/shared/runs/run-events";
import type { InstallResult } from "../setup/installs.ts";

export interface RunSummary {
  readonly runId: string;
  readonly state: string;
  readonly lastErrorCategory?: string;
}

export interface DiagnosticsFacts {
  readonly version: string;
  readonly buildId: string;
  readonly systemVersion: string;
  readonly cliVersions: Readonly<Record<ProviderId, string | null>>;
  readonly run: RunSummary | null;
  readonly installs: readonly InstallResult[];
}

/** Nothing with a blank, a slash or an "@": no path, no address, nothing the user typed. */
const SAFE_VALUE = /^[A-Za-z0-9._+-]{1,80}$/;
/**
 * Only times written with the offset +07:00 match; the same moment written with "Z" does not.
 */
const SETUP_AT = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}\+07:00$/;

/**
 * Null, a value with a blank and one of 81 characters all give "-", so the line stays and shows
 * that something was withheld.
 */
const safe = (value: unknown): string =>
  typeof value === "string" && SAFE_VALUE.test(value) ? value : "-";

/**
 * A result whose time does not match is left out whole, not shown with a gap.
 */
function setupLines(installs: readonly InstallResult[]): string[] {
  return installs
    .filter(({ at }) => SETUP_AT.test(at))
    .map(
      ({ item, code = "none", missing, at }) =>
        `setup_${item}: exit=${code} missing=${missing ? "yes" : "no"} at=${at}`,
    );
}

/** A short text that helps the testers' group and tells nothing about the user. */
export function diagnosticsBlock(facts: DiagnosticsFacts): string {
  const { cliVersions, run } = facts;
  // Without a run its three lines are absent. With one, a missing error category reads "none",
  // while one that fails the pattern reads "-".
  const values: readonly (readonly [string, unknown])[] = [
    ["app_version", facts.version],
    ["build_id", facts.buildId],
    ["windows", facts.systemVersion],
    ["cli_claude", cliVersions.claude],
    ["cli_codex", cliVersions.codex],
    ["cli_antigravity", cliVersions.antigravity],
    ...(run
      ? ([
          ["run_id", run.runId],
          ["run_state", run.state],
          ["last_error", run.lastErrorCategory ?? "none"],
        ] as const)
      : []),
  ];
  return [
    ...values.map(([key, value]) => `${key}: ${safe(value)}`),
    ...setupLines(facts.installs),
  ].join("\n");
}
