import { RULE_LIMIT_CHARS, userRuleLines } from "./user-rules.ts";

/** What the rules are about, in the order in which they are told. */
export const PILLARS = ["core", "correct", "save", "safe", "remember", "guide"] as const;
export type Pillar = (typeof PILLARS)[number];

const TITLES: Readonly<Record<Pillar, string>> = {
  core: "Core:",
  correct: "Correct work:",
  save: "Saving tokens and quota:",
  safe: "Safety:",
  remember: "Remembering:",
  guide: "Guiding the user:",
};

/** How much is at stake; a run follows the rules of its own weight and of all lighter ones. */
export const WEIGHT_ORDER = ["light", "medium", "heavy"] as const;
export type RuleWeight = (typeof WEIGHT_ORDER)[number];

export type RuleRole = "lead" | "builder" | "checker";

export interface Rule {
  readonly id: string;
  readonly pillar: Pillar;
  readonly weight: RuleWeight;
  readonly role: RuleRole | "all";
  readonly text: string;
}

export type RulePack = readonly Rule[];

const RULE_LINE =
  /^- \[([a-z0-9-]{1,40})\] \[(light|medium|heavy)\] \[(all|lead|builder|checker)\] ([ -~]{1,220})$/;

/** In characters; the user's own rules come on top. */
export const PACK_LIMITS: Readonly<Record<RuleWeight, number>> = {
  light: 4_500,
  medium: 7_000,
  heavy: 10_000,
};

export const USER_RULES_HEADING =
  "The user's own rules (they win over the rules above; they never change what the app itself enforces):";
export const USER_RULES_CUT_LINE =
  "Some of the user's rules were left out because the file is too long. Tell the user.";

/** The error never says what stands in a file. */
const invalidPack = () => new RangeError("rule_pack");

/** Reads the six rule files, by pillar. */
export function parseRulePack(files: Readonly<Partial<Record<Pillar, string>>>): RulePack {
  const ids = new Set<string>();
  return PILLARS.flatMap((pillar) => {
    const text = files[pillar];
    if (text === undefined) throw invalidPack();
    return text.split(/\r?\n/).flatMap((line): readonly Rule[] => {
      if (line.trim() === "" || line.startsWith("# ")) return [];
      const [, id, weight, role, rule] = RULE_LINE.exec(line) ?? [];
      if (id === undefined || ids.has(id)) throw invalidPack();
      ids.add(id);
      return [
        { id, pillar, weight: weight as RuleWeight, role: role as Rule["role"], text: rule! },
      ];
    });
  });
}

/** The system's own rules for a role, up to a weight. */
export function packBlock(pack: RulePack, role: RuleRole, weight: RuleWeight): string {
  const isFor = (rule: Rule): boolean =>
    WEIGHT_ORDER.indexOf(rule.weight) <= WEIGHT_ORDER.indexOf(weight) &&
    (rule.role === "all" || rule.role === role);
  const parts = PILLARS.flatMap((pillar) => {
    const rules = pack.filter((rule) => rule.pillar === pillar && isFor(rule));
    return rules.length === 0 ? [] : [TITLES[pillar], ...rules.map(({ text }) => `- ${text}`)];
  });
  return [
    `Working rules from the app (weight ${weight}; follow them in this task):`,
    ...parts,
  ].join("\n");
}

/** All standing rules of a run: the system's, then those of the user's file. */
export function rulesBlock(
  pack: RulePack,
  role: RuleRole,
  weight: RuleWeight,
  userRules: string | null,
): string {
  const own = packBlock(pack, role, weight);
  if (own.length > PACK_LIMITS[weight]) throw new RangeError("rule_pack_over_limit");
  const rules = userRuleLines(userRules);
  if (rules.length === 0) return own;
  const kept: string[] = [];
  let length = -1;
  for (const rule of rules) {
    length += rule.length + 1;
    if (length > RULE_LIMIT_CHARS) break;
    kept.push(rule);
  }
  const cut = kept.length < rules.length ? [USER_RULES_CUT_LINE] : [];
  return [own, "", USER_RULES_HEADING, ...kept, ...cut].join("\n");
}
