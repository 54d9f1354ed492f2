import type { SetupCheck } from "@app/shared/ipc/setup";
import { useStore } from "../../foundation/store.ts";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { Card, Pill } from "../../kit/card.tsx";
import { ErrorLine, PageTitle, Text } from "../../kit/text.tsx";
import { isMachineReady, type MachineHealthModel } from "./machine-health.ts";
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
    if (!health.loaded) return "loading";
    if (!health.ready) return "welcome";
    return ownWork ? "health" : "form";
  }
  if (ownWork) return "health";
  return step === "health" && staleHealth && health.ready ? "form" : step;
}

export interface FirstRunProps {
  readonly model: ProjectsModel;
  readonly health: MachineHealthModel;
}

/** From a fresh install to the first project. */
export function FirstRun({ model, health }: FirstRunProps) {
  const t = useT();
  const state = useStore(model.store);
  const { loaded, checks } = useStore(health.store);
  switch (firstRunView(state, { loaded, ready: isMachineReady(checks) })) {
    case "loading":
      return <Text textKey="ui.common.loading" muted />;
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
      return <HealthStep model={model} health={health} ownWork={state.ownWork} />;
    case "form":
      return (
        <>
          <PageTitle textKey="ui.firstRun.createFirst" />
          <NewProjectForm model={model} onCancel={() => model.setFirstRunStep("health")} />
        </>
      );
  }
}

function HealthStep({ model, health, ownWork }: FirstRunProps & { readonly ownWork: boolean }) {
  const t = useT();
  const { loaded, checks, errorKey } = useStore(health.store);
  const ready = isMachineReady(checks);
  const missing = checks.filter(({ state, optional }) => state !== "ok" && !optional);
  return (
    <>
      <PageTitle textKey="ui.health.title" />
      <Card className="stack">
        <div className="row">
          <p className="grow label">
            {t(!loaded ? "ui.common.loading" : ready ? "ui.health.ready" : "ui.health.notReady")}
          </p>
          <Button icon="refresh" onClick={() => void health.load()}>
            {t("ui.health.recheck")}
          </Button>
        </div>
        <ErrorLine errorKey={errorKey} />
        {!ready && missing.length > 0 && (
          <ul className="list flat">
            {missing.map((check) => (
              <MissingRow key={check.item} check={check} />
            ))}
          </ul>
        )}
      </Card>
      <div className="row row-wrap">
        {ownWork ? (
          <Button kind="primary" disabled={!ready} onClick={() => model.openWorkFolder()}>
            {t("ui.firstRun.openWork")}
          </Button>
        ) : (
          <Button kind="primary" disabled={!ready} onClick={() => model.setFirstRunStep("form")}>
            {t("ui.firstRun.createFirst")}
          </Button>
        )}
        {!ready && <span className="caption muted">{t("ui.firstRun.waitReady")}</span>}
      </div>
    </>
  );
}

function MissingRow({ check: { item, state, fixKey } }: { readonly check: SetupCheck }) {
  const t = useT();
  return (
    <li className="list-row">
      <div className="grow">
        <p className="label">{t(`ui.health.item.${item}`)}</p>
        <p className="caption muted">{t(fixKey ?? `ui.health.fix.${item}`)}</p>
      </div>
      <span className="push">
        <Pill tone="warn">{t(`ui.health.state.${state}`)}</Pill>
      </span>
    </li>
  );
}
