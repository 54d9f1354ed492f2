/** What the AI hands back in a fenced block of its own. */
export type BlockKind =
  | "team"
  | "rule"
  | "post"
  | "stage-doc"
  | "summary"
  | "import"
  | "stage-draft"
  | "week-review";

/** The info string of such a block: the company's plain name and the kind. */
const tagOf =
  (kind: BlockKind) =>
  (companyName: string): string =>
    `${companyName.toLowerCase().replace(/[^a-z0-9]/g, "")}-${kind}`;

export const teamBlockTag = tagOf("team");
export const ruleBlockTag = tagOf("rule");
export const postBlockTag = tagOf("post");
export const stageDocTag = tagOf("stage-doc");
export const summaryTag = tagOf("summary");
export const importTag = tagOf("import");
export const stageDraftTag = tagOf("stage-draft");
export const weekReviewTag = tagOf("week-review");
