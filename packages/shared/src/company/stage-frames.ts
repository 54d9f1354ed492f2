/** How each stage is shown and backed: its first questions, its evidence, and what the AI can draft. */
import type { EvidenceLevel } from "../ipc/company.ts";

export interface Deliverable {
  /** Unique over all stages. */
  readonly id: string;
  /** Questions of the stage that must be answered before the AI may draft it. */
  readonly needs: readonly string[];
  /** Earlier stages that the AI reads for it. */
  readonly from: readonly number[];
  /** The question whose answer the draft can become. */
  readonly fills?: string;
}

export interface StageFrame {
  readonly n: number;
  readonly evidenceMax: EvidenceLevel;
  /** The questions that the stage page shows first. */
  readonly core: readonly string[];
  /** Those of them whose answers are kept as records of the business. */
  readonly records: readonly string[];
  readonly deliverables: readonly Deliverable[];
}

/** Each at the index of its stage's number. */
export const STAGE_FRAMES: readonly StageFrame[] = [
  {
    n: 0,
    evidenceMax: 2,
    core: ["savings", "capital", "spend", "hours", "direction"],
    records: ["direction"],
    deliverables: [],
  },
  {
    n: 1,
    evidenceMax: 2,
    core: ["opportunities", "kept"],
    records: [],
    deliverables: [],
  },
  {
    n: 2,
    evidenceMax: 2,
    core: ["oneLine", "customer", "problem", "riskiest", "plan30", "verdict"],
    records: [],
    deliverables: [
      {
        id: "testPlan",
        needs: ["oneLine", "customer", "problem", "riskiest"],
        from: [],
        fills: "plan30",
      },
    ],
  },
  {
    n: 3,
    evidenceMax: 3,
    core: ["who", "invite", "interviews", "pain", "pay", "reach", "offer", "decision"],
    records: [],
    deliverables: [
      { id: "script", needs: ["who"], from: [2] },
      { id: "invitation", needs: ["who"], from: [2], fills: "invite" },
      { id: "offerPage", needs: ["interviews"], from: [2], fills: "offer" },
    ],
  },
  {
    n: 4,
    evidenceMax: 3,
    core: [
      "price",
      "costPerCustomer",
      "ownPay",
      "toolCost",
      "hoursPerCustomer",
      "forecast",
      "breakEven",
    ],
    records: [],
    deliverables: [
      {
        id: "forecast12",
        needs: ["price", "costPerCustomer", "ownPay", "toolCost", "hoursPerCustomer"],
        from: [0],
        fills: "forecast",
      },
    ],
  },
  {
    n: 5,
    evidenceMax: 3,
    core: ["blockers", "aiSplit", "firstVersion", "legal", "feedback"],
    records: ["legal"],
    deliverables: [
      { id: "launchPlan", needs: ["blockers"], from: [3, 4] },
      { id: "workSplit", needs: ["blockers", "firstVersion"], from: [0], fills: "aiSplit" },
    ],
  },
  {
    n: 6,
    evidenceMax: 3,
    core: ["channels", "referrals", "dropped"],
    records: ["referrals", "dropped"],
    deliverables: [
      { id: "pitch", needs: ["channels"], from: [3] },
      { id: "channelTest", needs: ["channels"], from: [] },
    ],
  },
  {
    n: 7,
    evidenceMax: 2,
    core: ["metrics", "rhythm", "repeated", "steps"],
    records: [],
    deliverables: [
      { id: "steps", needs: ["repeated"], from: [], fills: "steps" },
      { id: "weekPlan", needs: ["metrics", "repeated"], from: [], fills: "rhythm" },
    ],
  },
  {
    n: 8,
    evidenceMax: 3,
    core: ["customers", "revenue", "paid", "hours", "gaps", "solo", "decision", "reviewDate"],
    records: ["gaps", "solo", "decision"],
    deliverables: [
      { id: "gapsTable", needs: ["customers", "revenue", "paid", "hours"], from: [2, 3, 4] },
    ],
  },
];

export const stageFrame = (n: unknown): StageFrame | null =>
  STAGE_FRAMES.find((frame) => frame.n === n) ?? null;

export const deliverableOf = (n: unknown, id: unknown): Deliverable | null =>
  stageFrame(n)?.deliverables.find((deliverable) => deliverable.id === id) ?? null;
