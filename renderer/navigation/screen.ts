import type { BrandInfo } from "@app/shared/ipc/app";
import { createContext, useContext, type ComponentType } from "react";
import type { PageBridge } from "../foundation/page-bridge.ts";
import type { Navigate } from "./go.ts";
import type { Route } from "./routes.ts";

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

/** The screens that there are. Empty outside the shell. */
export const ScreensContext = createContext<Screens>({});

/** Whether a way to this screen may be shown: nobody is sent to an empty page. */
export const useIsOffered = (route: Route): boolean => !!useContext(ScreensContext)[route];
