import { useEffect, useLayoutEffect, useMemo, useRef, useState, type CSSProperties } from "react";
import type { BrandInfo } from "@app/shared/ipc/app";
import type { PageBridge } from "../foundation/page-bridge.ts";
import type { RouteHandoff } from "../navigation/destination.ts";
import { go, navigate, onGo } from "../navigation/go.ts";
import { ScreensContext, type Screens } from "../navigation/screen.ts";
import { openFeedback } from "../navigation/ways.ts";
import { useStore } from "../foundation/store.ts";
import { TextProvider } from "../foundation/text.tsx";
import type { Translator } from "../foundation/translator.ts";
import { classNames } from "../kit/class-names.ts";
import { PageTitle } from "../kit/text.tsx";
import { LoginWaitHost } from "../setup/login-wait-dialog.tsx";
import { routeApprovalFocus } from "../workspace/approval-routing.ts";
import { getProjectsModel } from "../workspace/projects/projects-model.ts";
import { getTasksModel } from "../workspace/tasks/tasks-model.ts";
import { AppErrorDialog } from "./app-error-dialog.tsx";
import { AppRail } from "./app-rail.tsx";
import { UnreadableBannerContainer } from "./banners/unreadable-banner.tsx";
import { UpdateBannerContainer } from "./banners/update-banner.tsx";
import { brandTokenStyle, useBrandTokens } from "./brand-tokens.ts";
import { CrashBoundary } from "./crash-boundary.tsx";
import { feedbackActions, FeedbackActionsContext } from "../notices/diagnostics-actions.tsx";
import { HeldPostsNote } from "./held-posts-note.tsx";
import { QuitConfirmContainer } from "./quit/quit-confirm-dialog.tsx";
import type { Route } from "../navigation/routes.ts";
import { getSidebarLayout, railWidthPx } from "./sidebar/sidebar-layout.ts";

/** The room around a screen. The projects screen draws to the edges. */
export const PAGE_PADDING_CLASS = "main-padded";

export interface AppShellProps {
  readonly bridge: PageBridge;
  readonly brand: BrandInfo;
  readonly t: Translator;
  readonly screens: Screens;
}

export function AppShell({ bridge, brand, t, screens }: AppShellProps) {
  const first: Route = screens.home ? "home" : "projects";
  const [route, setRoute] = useState<Route>(first);
  const [errorCategory, setErrorCategory] = useState<string>();
  const [heldSent, setHeldSent] = useState<number>();
  const { collapsed } = useStore(getSidebarLayout(bridge).store);

  const main = useRef<HTMLElement>(null);
  // A screen begins at its top, however far the one before was scrolled.
  useLayoutEffect(() => {
    main.current!.scrollTop = 0;
  }, [route]);

  useBrandTokens(brand.colors);
  useDestinations(bridge, brand, setRoute);
  useShellEvents(bridge, setErrorCategory, setHeldSent);
  useEffect(() => routeApprovalFocus(bridge), [bridge]);

  const actions = useMemo(() => feedbackActions(bridge), [bridge]);
  const style = useMemo(
    () =>
      ({
        ...brandTokenStyle(brand.colors),
        "--rail-width": `${railWidthPx(collapsed)}px`,
      }) as CSSProperties,
    [brand.colors, collapsed],
  );
  const Screen = screens[route];

  return (
    <TextProvider t={t}>
      <FeedbackActionsContext value={actions}>
        <div className="app" style={style}>
          <AppRail bridge={bridge} brand={brand} screens={screens} route={route} />
          <div className="stage">
            <div className="strip" data-drag-area="top" aria-hidden />
            <main
              ref={main}
              className={classNames(
                "main",
                route === "projects" ? "main-full" : PAGE_PADDING_CLASS,
              )}
              data-route={route}
            >
              <div className="banners">
                <UpdateBannerContainer bridge={bridge} />
                <UnreadableBannerContainer bridge={bridge} onFeedback={openFeedback} />
              </div>
              <CrashBoundary key={route} route={route} first={first}>
                <ScreensContext value={screens}>
                  {Screen ? (
                    <Screen bridge={bridge} brand={brand} navigate={navigate} />
                  ) : (
                    <PageTitle textKey={`nav.${route}`} />
                  )}
                </ScreensContext>
              </CrashBoundary>
            </main>
          </div>
        </div>
        <AppErrorDialog category={errorCategory} onClose={() => setErrorCategory(undefined)} />
        {heldSent !== undefined && (
          <HeldPostsNote count={heldSent} onClose={() => setHeldSent(undefined)} />
        )}
        <QuitConfirmContainer bridge={bridge} />
        <LoginWaitHost bridge={bridge} />
      </FeedbackActionsContext>
    </TextProvider>
  );
}

function useShellEvents(
  bridge: PageBridge,
  showError: (category: string) => void,
  showHeldSent: (count: number) => void,
): void {
  useEffect(
    () =>
      bridge.onEvent(({ event }) => {
        if (event.kind === "app_error") showError(event.category);
        if (event.kind === "held_drained") showHeldSent(event.count);
        if (event.kind === "taskFocus") go({ to: "projects" });
      }),
    [bridge, showError, showHeldSent],
  );
}

/** Takes the person wherever any part of the page says. */
function useDestinations(
  bridge: PageBridge,
  brand: BrandInfo,
  showRoute: (route: Route) => void,
): void {
  const guide = brand.urls.guide;
  // Before the effects of the screens, which may lead on at once.
  useLayoutEffect(
    () =>
      onGo((destination) => {
        if (destination.to === "guide") {
          if (guide)
            void bridge.invoke("app.openExternal", { url: `${guide}/${destination.page}` });
          return;
        }
        if (destination.to === "projects") openWork(bridge, destination);
        showRoute(destination.to);
      }),
    [bridge, guide, showRoute],
  );
}

function openWork(bridge: PageBridge, { project, task }: RouteHandoff<"projects">): void {
  if (project === undefined) return;
  if (task === undefined) getProjectsModel(bridge).open(project, "chat");
  else getTasksModel(bridge).focusTask(project, task);
}
