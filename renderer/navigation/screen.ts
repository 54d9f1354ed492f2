import type { ComponentType } from "react";
import type { Navigate } from "./route-handoff.ts";
import type { Route } from "./routes.ts";
import type { BrandInfo } from "@app/shared/ipc/app";
import type { PageBridge } from "../foundation/page-bridge.ts";

/** What the shell gives every screen. */
export interface ScreenProps {
  readonly bridge: PageBridge;
  readonly brand: BrandInfo;
  readonly navigate: Navigate;
  /** How the person is called, when the shell knows a name. */
  readonly accountName?: string;
}

/** Route to screen. A route without one is not offered. */
export type Screens = Readonly<Partial<Record<Route, ComponentType<ScreenProps>>>>;
