import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { RULES_FILE, applyRuleChange, userRuleLines } from "@app/core/rules/user-rules";
import type { RuleChange, RuleRefusal } from "@app/core/rules/user-rules";
import type { Logger } from "@app/shared/log";
import { readUtf8 } from "../../headless/files/read-utf8.ts";
import { errorCode } from "../../log/error-code.ts";
import { writeTextAtomic } from "../../headless/files/atomic-write.ts";
import { serialized } from "../../headless/files/serialized.ts";

export type RuleChangeAnswer =
  | { readonly ok: true; readonly line: string; readonly count: number }
  | { readonly ok: false; readonly code: RuleRefusal | "RULE_NO_FOLDER" | "RULE_WRITE_FAILED" };

/** The user's own rules for the AI, a short list in each project. */
export interface RulesStore {
  /** Null when there are none, or none that can be read. */
  read(projectRoot: string): Promise<string | null>;
  change(projectRoot: string, change: RuleChange): Promise<RuleChangeAnswer>;
}

/** With any other name the file could lie outside the project. */
const PLAIN_NAME = /^\.?[A-Za-z0-9][A-Za-z0-9._-]*$/;

export function createRulesStore({
  appFolder,
  log,
}: {
  readonly appFolder: string;
  readonly log: Logger;
}): RulesStore {
  const fileIn = (root: string) =>
    PLAIN_NAME.test(appFolder) ? join(root, appFolder, RULES_FILE) : null;

  return {
    async read(projectRoot) {
      const file = fileIn(projectRoot);
      return file === null ? null : readFile(file, "utf8").catch(() => null);
    },
    async change(projectRoot, change) {
      const file = fileIn(projectRoot);
      if (file === null) return { ok: false, code: "RULE_NO_FOLDER" };
      try {
        return await serialized(file, async () => {
          // A file that can't be read as it stands fails the change: else it would be replaced.
          const result = applyRuleChange(await readUtf8(file), change);
          if (!result.ok) return result;
          await writeTextAtomic(file, result.text);
          const count = userRuleLines(result.text).length;
          log.info("rules_changed", { op: change.op, count });
          return { ok: true, line: result.line, count };
        });
      } catch (error) {
        log.warn("rules_write_failed", { code: errorCode(error) });
        return { ok: false, code: "RULE_WRITE_FAILED" };
      }
    },
  };
}
