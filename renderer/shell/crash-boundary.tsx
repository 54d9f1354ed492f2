import { Component, Fragment, type ReactNode } from "react";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { SectionTitle } from "../kit/text.tsx";
import { ErrorCard } from "./error-card.tsx";
import { go } from "../navigation/go.ts";
import { openFeedback } from "../navigation/ways.ts";
import type { Route } from "../navigation/routes.ts";

interface CrashViewProps {
  readonly route: Route;
  /** Where the window begins. */
  readonly first: Route;
}

export function CrashView({
  route,
  first,
  retry,
}: CrashViewProps & { readonly retry: () => void }) {
  const t = useT();
  return (
    <ErrorCard title={<SectionTitle textKey="ui.crash.title" />} text={t("ui.crash.body")}>
      <Button kind="primary" onClick={retry}>
        {t("ui.crash.retry")}
      </Button>
      {route !== first && <Button onClick={() => go({ to: first })}>{t("ui.crash.home")}</Button>}
      <Button kind="ghost" onClick={openFeedback}>
        {t("ui.crash.feedback")}
      </Button>
    </ErrorCard>
  );
}

interface CrashState {
  readonly failed: boolean;
  readonly attempt: number;
}

/** Keeps a screen that throws from taking the rest of the page along. */
export class CrashBoundary extends Component<CrashViewProps & { children: ReactNode }, CrashState> {
  override state: CrashState = { failed: false, attempt: 0 };

  static getDerivedStateFromError(): Partial<CrashState> {
    return { failed: true };
  }

  readonly retry = () => this.setState(({ attempt }) => ({ failed: false, attempt: attempt + 1 }));

  override render(): ReactNode {
    const { route, first, children } = this.props;
    if (this.state.failed) return <CrashView route={route} first={first} retry={this.retry} />;
    return <Fragment key={this.state.attempt}>{children}</Fragment>;
  }
}
