/*
 * Reads one Markdown file per pillar synchronously and parses them together, so a single missing
 * or malformed file fails the whole load.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { PILLARS, parseRulePack } from "@app/core/rules/rule-pack";
import type { RulePack } from "@app/core/rules/rule-pack";
import type { Logger } from "@app/shared/log";
import { scrubErrorText } from "../../log/scrub.ts";

/** Reads the program's own rules. Without them nothing starts: the AI would work unguided. */
export function loadRulePack(dir: string, log: Pick<Logger, "error">): RulePack {
  try {
    return parseRulePack(
      Object.fromEntries(
        PILLARS.map((pillar) => [pillar, readFileSync(join(dir, `${pillar}.md`), "utf8")]),
      ),
    );
  } catch (error) {
    // Anything thrown that is not an Error is logged as "unknown", but rethrown as it was.
    const { name, message } = error instanceof Error ? error : new Error("unknown");
    // Scrubbing comes before the cut to 80 characters; the other way round, a path cut in half
    // might no longer be recognised.
    log.error("rules_pack_failed", { name, message: scrubErrorText(message).slice(0, 80) });
    throw error;
  }
}
