/*
 * Lists a project's save points and lets the user go back to one. Pressing restore on a card only
 * asks the model to confirm; the model then marks that point in the store, its card opens the
 * confirm box, and the restore starts from there. The outcome returns through the same store, as a
 * branch name or an error key shown above the list.
 */
import type { SavePoint } from "@app/shared/ipc/team";
import { useStore } from "../../foundation/store.ts";
import { useT } from "../../foundation/text.tsx";
import type { Translator } from "../../foundation/translator.ts";
import { Button } from "../../kit/button.tsx";
import { Card } from "../../kit/card.tsx";
import { ConfirmBox } from "../../kit/confirm-box.tsx";
import { formatDateTime } from "../../kit/date-time.ts";
import { Details } from "../../kit/details.tsx";
import { InPlace } from "../../kit/in-place.tsx";
import { useNewsInSight } from "../../kit/news-in-sight.ts";
import { ErrorLine, Text } from "../../kit/text.tsx";
import type { SavePointsModel } from "./save-points-model.ts";

export interface SavePointsTabProps {
  readonly model: SavePointsModel;
  readonly locale: string;
}

export function SavePointsTab({ model, locale }: SavePointsTabProps) {
  const state = useStore(model.store);
  const { loaded, savePoints, repo, errorKey, restoredBranch } = state;
  // Adds a notice but does not hide the list. Each of the two values needs its own
  // `ui.savePoints.off.` text.
  const off = repo === "outer_repo" || repo === "failed";
  // Both can be set when the restore worked but loading the list afterwards failed; the branch
  // then counts first.
  const top = useNewsInSight<HTMLDivElement>(restoredBranch ?? errorKey);
  return (
    <div className="save-points stack">
      <div ref={top}>
        <Text textKey="ui.savePoints.intro" muted />
      </div>
      {restoredBranch && (
        <Card compact className="stack-close">
          <Text textKey="ui.savePoints.restored" />
          <Details>{restoredBranch}</Details>
        </Card>
      )}
      {off && (
        <div data-save-points-off={repo}>
          <Card tone="notice" compact>
            <Text textKey={`ui.savePoints.off.${repo}`} />
          </Card>
        </div>
      )}
      <ErrorLine errorKey={errorKey} />
      {loaded && !errorKey && savePoints.length === 0 && (
        <Text textKey="ui.savePoints.none" muted />
      )}
      <ol className="stack-close">
        {savePoints.map((point) => (
          <SavePointCard
            key={point.id}
            model={model}
            point={point}
            locale={locale}
            confirming={state.confirming === point.id}
            restoring={state.restoring}
          />
        ))}
      </ol>
    </div>
  );
}

/** What the team's own save points are called in the project's history. */
const TEAM_SUBJECT = /^sandrel: (?:(before|after) build round (\d+)|before restore)$/;

/**
 * Turns the team's fixed subjects into translated text and leaves any other summary as it was
 * written.
 */
function summaryOf({ summary }: SavePoint, t: Translator): string {
  const subject = TEAM_SUBJECT.exec(summary);
  if (!subject) return summary;
  // "before build round 3" gives "before" and "3", so the key is `ui.savePoints.beforeRound`.
  // "before restore" matches without filling either group, which leads to the last text.
  const [, when, round] = subject;
  return when && round
    ? t(`ui.savePoints.${when}Round`, { round })
    : t("ui.savePoints.beforeRestore");
}

interface SavePointCardProps extends SavePointsTabProps {
  readonly point: SavePoint;
  readonly confirming: boolean;
  /** The save point that is being restored, this one or another. */
  readonly restoring?: string;
}

/**
 * `restoring` is an id and not a flag, so a card can tell its own restore from another's: its own
 * shows the button as busy, another's disables it.
 */
function SavePointCard({ model, point, locale, confirming, restoring }: SavePointCardProps) {
  const t = useT();
  const { id, at, role } = point;
  // The role is optional; without one the line is the date alone, with no separator.
  const when = [formatDateTime(at, locale), ...(role ? [t(`ui.team.role.${role}`)] : [])];
  return (
    <li className="card card-compact stack-close">
      <div className="row">
        <div className="grow">
          <p className="caption muted">{when.join(" · ")}</p>
          <p className="label save-point-summary">{summaryOf(point, t)}</p>
          <Details>{id}</Details>
        </div>
        <Button
          icon="savePoints"
          busy={restoring === id}
          disabled={restoring !== undefined && restoring !== id}
          onClick={() => model.askRestore(id)}
        >
          {t("ui.savePoints.restore")}
        </Button>
      </div>
      {confirming && (
        <InPlace>
          <ConfirmBox
            bodyKey="ui.savePoints.confirmBody"
            confirmKey="ui.savePoints.confirm"
            onConfirm={() => void model.confirmRestore()}
            onCancel={model.cancelRestore}
          />
        </InPlace>
      )}
    </li>
  );
}
