/*
 * Takes the user from the welcome through the setup checks to a first project or a folder of their
 * own. The step is kept in the projects model and the checks in the health model; firstRunView
 * joins them into the one view to draw, so the stored step and the shown view can differ. The
 * buttons change the projects model, and the screen follows because it reads both stores.
 */
import { useStore } from "../../foundation/store.ts";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { Card } from "../../kit/card.tsx";
import { LoadingLine, PageTitle, Text } from "../../kit/text.tsx";
import type { HealthModel } from "../../setup/health-model.ts";
import { HealthPanel } from "../../setup/health-panel.tsx";
import { isSetupReady } from "../../setup/setup-facts.ts";
import { NewProjectForm } from "./new-project-form.tsx";
import type { ProjectsModel } from "./projects-model.ts";
import type { FirstRunStep, ProjectsState } from "./projects-state.ts";

/** What the first run shows. With work of the user's own, it ends at a folder, never at the templates. */
export function firstRunView(
  state: Pick<ProjectsState, "firstRunStep" | "ownWork" | "staleHealth">,
  health: { readonly loaded: boolean; readonly ready: boolean },
): FirstRunStep | "loading" {
  const { firstRunStep: step, ownWork, staleHealth } = state;
  if (step === "welcome") {
    // Until the checks have loaded, readiness is unknown, and a ready user would see the welcome
    // for a moment before being moved on.
    if (!health.loaded) return "loading";
    if (!health.ready) return "welcome";
    return ownWork ? "health" : "form";
  }
  // Past the welcome, own work stays at the health view even if the stored step is "form";
  // readiness then only decides whether the button there can be pressed.
  if (ownWork) return "health";
  // Step "health" with staleHealth set gives "form" on a ready machine and "health" on one that is
  // not. The flag has to be cleared when a step is set, or Cancel on the form would lead straight
  // back to the form.
  return step === "health" && staleHealth && health.ready ? "form" : step;
}

export function useFirstRunView(model: ProjectsModel, health: HealthModel) {
  const state = useStore(model.store);
  const { loaded, checks } = useStore(health.store);
  return firstRunView(state, { loaded, ready: isSetupReady(checks) });
}

export interface FirstRunProps {
  readonly model: ProjectsModel;
  readonly health: HealthModel;
}

/** From a fresh install to the first project. */
export function FirstRun({ model, health }: FirstRunProps) {
  const t = useT();
  const { checks } = useStore(health.store);
  const view = useFirstRunView(model, health);
  switch (view) {
    case "loading":
      return <LoadingLine />;
    case "welcome":
      return (
        <>
          <PageTitle textKey="ui.firstRun.title" />
          <Card className="stack">
            <Text textKey="ui.firstRun.body" />
            <Text textKey="ui.firstRun.steps" muted />
            <div>
              <Button
                kind="primary"
                iconAfter="next"
                onClick={() => model.setFirstRunStep("health")}
              >
                {t("ui.firstRun.start")}
              </Button>
            </div>
          </Card>
        </>
      );
    case "health":
      return (
        <HealthPanel
          model={health}
          footer={<NextStep model={model} ready={isSetupReady(checks)} />}
        />
      );
    case "form":
      return (
        <>
          <PageTitle textKey="ui.firstRun.createFirst" />
          <NewProjectForm model={model} onCancel={() => model.setFirstRunStep("health")} />
        </>
      );
  }
}

/** The button on from the health step: to the templates, or to a folder of the user's own. */
function NextStep({ model, ready }: { readonly model: ProjectsModel; readonly ready: boolean }) {
  const t = useT();
  // With own work the stored step does not move from here: the button opens the work folder flow
  // instead.
  const { ownWork } = useStore(model.store);
  return (
    <div className="row row-wrap">
      <Button
        kind="primary"
        disabled={!ready}
        onClick={() => (ownWork ? model.openWorkFolder() : model.setFirstRunStep("form"))}
      >
        {t(ownWork ? "ui.firstRun.openWork" : "ui.firstRun.createFirst")}
      </Button>
      {!ready && <span className="caption muted">{t("ui.firstRun.waitReady")}</span>}
    </div>
  );
}
