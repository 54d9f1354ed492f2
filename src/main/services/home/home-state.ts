/*
 * Defines the stored start record and the guard that checks it; only `previousStartAt` may be left
 * out.
 */
import { isIsoUtc } from "@app/shared/ipc/fields";
import { literal, object } from "@app/shared/ipc/guard-kit";
import type { Guarded } from "@app/shared/ipc/guard-kit";

export const HOME_FILE = "home.json";

export const isHomeState = object(
  { v: literal(1), startAt: isIsoUtc },
  { previousStartAt: isIsoUtc },
);
export type HomeState = Guarded<typeof isHomeState>;
