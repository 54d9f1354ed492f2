/*
 * Chooses what a failure notice offers as the way on. A base way, such as an entry of the table,
 * is weighed together with the error's class and a count, and the result is a tagged action that
 * carries its callback where there is one. Nothing is run here: the caller receives the action and
 * acts on its kind.
 */
import type { ErrorClass } from "./error-signature.ts";

type Run = () => Promise<unknown>;

export type RecoveryBase = "retry" | "reload" | "dismiss" | "openAccounts" | "openHealth";

/** What helps against a failure, by the key of its text. Any other: try again. */
export const RECOVERY_TABLE: Readonly<Partial<Record<string, RecoveryBase>>> = {
  "errors.stale": "reload",
  "projects.error.not_found": "reload",
  "tasks.error.notFound": "reload",
  "profiles.error.notFound": "openAccounts",
  "projects.error.repo_failed": "openHealth",
  "preview.error.node_missing": "openHealth",
  "setup.fix.login.cli_missing": "openHealth",
  "errors.closing": "dismiss",
  "approvals.error.too_many": "dismiss",
  "setup.error.no_login": "dismiss",
};

/** What is said beside the way to us. */
export const ESCALATION_KEYS: Readonly<Record<ErrorClass, string>> = {
  no_retry: "ui.notice.escalatedFirst",
  transient: "ui.notice.escalatedTransient",
  other: "ui.notice.escalated",
};

export type RecoveryAction =
  | { readonly kind: "retry" | "reload"; readonly run: Run }
  | { readonly kind: "dismiss"; readonly run: () => void }
  | { readonly kind: "openAccounts" | "openHealth" }
  | { readonly kind: "escalate"; readonly projectId?: string }
  | {
      readonly kind: "retryEscalate";
      readonly again: "retry" | "reload";
      readonly run: Run;
      readonly transient: boolean;
      readonly projectId?: string;
    };

export interface RecoveryWays {
  readonly retry: Run;
  readonly reload: Run;
  readonly dismiss: () => void;
}

/** One way on; and the way to us, once trying again has failed or can't help. */
export function recoveryDecision(
  base: RecoveryBase,
  errorClass: ErrorClass,
  count: number,
  projectId: string | undefined,
  ways: RecoveryWays,
): RecoveryAction {
  // Spread into the result, so that without a project the key is left out altogether and is not
  // there with the value undefined.
  const project = projectId === undefined ? {} : { projectId };
  // Stands before the switch, so this class wins over every base: a "reload" failure of class
  // no_retry still gives escalate, whatever the count.
  if (errorClass === "no_retry") return { kind: "escalate", ...project };
  switch (base) {
    case "retry":
    case "reload": {
      const run = ways[base];
      // Counts 0 and 1 get the plain way. From 2 on the same `run` comes with the way to us: base
      // "reload", class "transient" and count 2 give retryEscalate with again "reload" and
      // transient true.
      if (count < 2) return { kind: base, run };
      const transient = errorClass === "transient";
      return { kind: "retryEscalate", again: base, run, transient, ...project };
    }
    case "dismiss":
      return { kind: "dismiss", run: ways.dismiss };
    case "openAccounts":
    case "openHealth":
      // Carries no `run`, as `ways` has none for these two; whoever handles the action must do the
      // opening.
      return { kind: base };
  }
}
