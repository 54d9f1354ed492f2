import { empty, isIsoUtc } from "./fields.ts";
import { object } from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";

export const homeRequestValidators = { "home.get": empty };

/** The app's first start has no earlier one to name. */
export const isHomeView = object({}, { previousStartAt: isIsoUtc });
export type HomeView = Guarded<typeof isHomeView>;

export const homeResponses = { "home.get": isHomeView };
