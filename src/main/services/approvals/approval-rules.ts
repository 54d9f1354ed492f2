/*
 * Stores the approvals a user has given for good, grouped under a normalized project folder, and
 * serves them to the settings screen. Reads and changes open the persisted file anew, and changes
 * pass through a step that computes the next document from the current one. The two sides treat an
 * unreadable file differently: reading goes on as if there were no rules, so nothing counts as
 * allowed, while a change is refused. Refusals thrown inside a step reach the caller with their
 * own message key.
 */
import { randomUUID } from "node:crypto";
import path from "node:path";
import { cutUnits } from "@app/shared/text-length";
import type { ApprovalRuleProject } from "@app/shared/ipc/approvals";
import type { Handlers } from "@app/shared/ipc/channels";
import { IpcHandlerError } from "@app/shared/ipc/errors";
import type { EventLog } from "@app/shared/log";
import type { ApprovalRule, ApprovalRulesFile } from "@app/shared/persisted/files/approval-rules";
import { PersistedError } from "@app/shared/persisted/row";
import { APPROVAL_REMEMBER_KINDS } from "@app/shared/runs/approval-classes";
import type { NewApprovalRule } from "../../approval/bridge.ts";
import { normalizeRoot } from "../../approval/rule-folders.ts";
import { openPersisted } from "../../persisted/open-persisted.ts";

export const APPROVAL_RULES_FILE = "approval-rules.json";

/** The rules as the settings screen lists them. */
export interface ApprovalRulesView {
  readonly projects: readonly ApprovalRuleProject[];
}

/** What the user has allowed for good, by project. */
export interface ApprovalRules {
  /**
   * Matches the project's own folder only; rules of a parent folder are not included.
   */
  rulesFor(project: string): Promise<readonly ApprovalRule[]>;
  /** Answers the rule that is there already when it is the same. */
  add(project: string, rule: NewApprovalRule): Promise<ApprovalRule>;
  /**
   * Rejects with "errors.stale" when no project holds the id.
   */
  remove(id: string): Promise<void>;
  list(): Promise<ApprovalRulesView>;
}

const RULES_MAX = 200;
const VALUE_MAX = 300;
const NAME_MAX = 200;

const EMPTY: ApprovalRulesFile = { version: 1, projects: {} };

/**
 * Looks at own keys only, so a name inherited from Object.prototype can't be taken for a project.
 */
const rulesOf = (document: ApprovalRulesFile, key: string): readonly ApprovalRule[] =>
  Object.hasOwn(document.projects, key) ? document.projects[key]! : [];

const withRules = (
  document: ApprovalRulesFile,
  key: string,
  rules: readonly ApprovalRule[],
): ApprovalRulesFile => ({ ...document, projects: { ...document.projects, [key]: rules } });

/**
 * The Windows variant splits at both kinds of slash: "c:\work\shop" gives "shop". For "c:\" it
 * gives nothing, and the posix variant then returns the whole text; for "/" both are empty and the
 * root itself is used.
 */
const nameOf = (root: string): string =>
  cutUnits(path.win32.basename(root) || path.posix.basename(root) || root, NAME_MAX);

export function createApprovalRules(deps: {
  readonly file: string;
  readonly log: EventLog;
  readonly now?: () => number;
  readonly newId?: () => string;
}): ApprovalRules {
  const { file, log, now = Date.now, newId = randomUUID } = deps;
  const open = () => openPersisted("P8", file, { log });
  // Also writes the warning, which is why change calls it without using its answer.
  const isUnreadable = (error: unknown): boolean => {
    const unreadable = error instanceof PersistedError && error.code === "unreadable";
    if (unreadable) log.warn("approval_rules_unreadable");
    return unreadable;
  };

  async function read(): Promise<ApprovalRulesFile> {
    try {
      return (await open().read()).value ?? EMPTY;
    } catch (error) {
      if (isUnreadable(error)) return EMPTY;
      throw error;
    }
  }

  async function change(step: (document: ApprovalRulesFile) => ApprovalRulesFile): Promise<void> {
    try {
      await open().update((current) => step(current ?? EMPTY));
    } catch (error) {
      // Anything but a storage error passes unchanged, which lets the refusals thrown by the steps
      // keep their keys.
      if (!(error instanceof PersistedError)) throw error;
      isUnreadable(error);
      throw new IpcHandlerError("failed", "errors.unknown");
    }
  }

  return {
    rulesFor: async (project) => rulesOf(await read(), normalizeRoot(project)),

    async add(project, { kind, value }) {
      // The length counts UTF-16 units, so a character outside the basic plane counts as two.
      if (!APPROVAL_REMEMBER_KINDS.includes(kind) || value === "" || value.length > VALUE_MAX)
        throw new IpcHandlerError("failed", "ui.error.invalid_request");
      const key = normalizeRoot(project);
      const added: ApprovalRule = { id: newId(), kind, value, at: new Date(now()).toISOString() };
      // Settled inside the step, since only there is the current document known.
      let kept = added;
      await change((document) => {
        const rules = rulesOf(document, key);
        // Looking for the same rule comes before the limit, so a full project still answers a rule
        // it already has.
        const same = rules.find((rule) => rule.kind === kind && rule.value === value);
        if (!same && rules.length >= RULES_MAX)
          throw new IpcHandlerError("failed", "approvals.error.too_many");
        kept = same ?? added;
        return same ? document : withRules(document, key, [...rules, added]);
      });
      // Compares identity, not content: kept is still the new object only if no equal rule was
      // found, so a repeated add isn't logged.
      if (kept === added) log.info("approval_rule_added", { kind });
      return kept;
    },

    async remove(id) {
      await change((document) => {
        // The caller knows only the id, so all projects are searched for the one that holds it.
        const holder = Object.entries(document.projects).find(([, rules]) =>
          rules.some((rule) => rule.id === id),
        );
        if (!holder) throw new IpcHandlerError("failed", "errors.stale");
        const [key, rules] = holder;
        // The project's key stays even when its last rule goes; list leaves out such empty
        // projects.
        return withRules(
          document,
          key,
          rules.filter((rule) => rule.id !== id),
        );
      });
      log.info("approval_rule_removed");
    },

    async list() {
      const { projects } = await read();
      return {
        projects: Object.entries(projects)
          .filter(([, rules]) => rules.length > 0)
          .map(([root, rules]) => ({
            root,
            name: nameOf(root),
            rules: rules.map(({ id, kind, value }) => ({ id, kind, value })),
          })),
      };
    },
  };
}

/**
 * Only listing and removing are offered here; rules are added through the add method directly.
 */
export const createApprovalsHandlers = (rules: ApprovalRules): Handlers<"approvals"> => ({
  "approvals.rules.list": () => rules.list(),
  "approvals.rules.remove": async ({ id }) => {
    await rules.remove(id);
    return {};
  },
});
