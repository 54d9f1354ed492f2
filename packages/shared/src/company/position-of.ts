import { bool, object, oneOf } from "../ipc/guard-kit.ts";
import type { Guarded } from "../ipc/guard-kit.ts";
import { POSITION_Q1 } from "./position.ts";
import type { PositionQ1, PositionReason } from "./position.ts";

const isPositionAnswers = object({ q1: oneOf(POSITION_Q1), q2: bool }, { q3: bool });
export type PositionAnswers = Guarded<typeof isPositionAnswers>;

export interface Position {
  readonly stage: number;
  readonly reason: PositionReason;
}

/** Stages after a no, after a yes, and after two; where no third stage stands, no third question is asked. */
const LEAVES: Readonly<Record<PositionQ1, readonly [no: number, yes: number, bothYes?: number]>> = {
  none: [0, 1],
  untested: [0, 2, 3],
  tried: [0, 2, 3],
  paid: [4, 5, 6],
  recurring: [6, 7, 8],
};

/** Where the answers place the business; null for answers that no way through the questions gives. */
export function positionOf(answers: unknown): Position | null {
  if (!isPositionAnswers(answers)) return null;
  const { q1, q2, q3 } = answers;
  const [no, yes, bothYes] = LEAVES[q1];
  const asksThird = q2 && bothYes !== undefined;
  if (asksThird !== (q3 !== undefined)) return null;
  if (!q2) return { stage: no, reason: `${q1}.no` };
  if (q1 === "none" || bothYes === undefined) return { stage: yes, reason: "none.yes" };
  return q3 ? { stage: bothYes, reason: `${q1}.yes.yes` } : { stage: yes, reason: `${q1}.yes.no` };
}
