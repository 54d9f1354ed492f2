import { createContext, useContext } from "react";
import type { Screens } from "./screen.ts";
import type { Route } from "./routes.ts";

/** The screens that there are. Empty outside the shell. */
export const ScreensContext = createContext<Screens>({});

/** Whether a way to this screen may be shown: nobody is sent to an empty page. */
export const useIsOffered = (route: Route): boolean => !!useContext(ScreensContext)[route];
