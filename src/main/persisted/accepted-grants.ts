import { PersistedError } from "@app/shared/persisted/row";
import { isHeldGrant } from "./writer-lock.ts";
import type { WriterGrant } from "./writer-lock.ts";

/** The grants that turned writing on. One that was given back stays listed, but opens nothing. */
const accepted = new Set<WriterGrant>();
export const acceptedGrants: ReadonlySet<WriterGrant> = accepted;

/** Turns writing on for the files that the grant covers. */
export function persistedWriter(grant: unknown): void {
  if (!isHeldGrant(grant)) throw new PersistedError("read_only", "-");
  accepted.add(grant);
}
