import type { Guard } from "../ipc/guard-kit.ts";

/** How far a stage is proven: a guess, words, an artifact, money. */
export const EVIDENCE_LEVELS = [0, 1, 2, 3] as const;
export type EvidenceLevel = (typeof EVIDENCE_LEVELS)[number];

export const isEvidenceLevel: Guard<EvidenceLevel> = (value): value is EvidenceLevel =>
  EVIDENCE_LEVELS.some((level) => level === value);
