/*
 * Draws the feedback page and connects it to its model. The outer component makes the model from
 * the bridge and takes the support details from the brand; the inner one only draws and passes
 * clicks on. Results come back through the model's store, which redraws the page, so the click
 * handlers ignore the promises they get.
 */
import type { BrandInfo } from "@app/shared/ipc/app";
import { useModel } from "../foundation/model.ts";
import type { ScreenProps } from "../navigation/screen.ts";
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Card } from "../kit/card.tsx";
import { ErrorLine, PageTitle, Text } from "../kit/text.tsx";
import { createFeedbackModel, type FeedbackModel } from "./feedback-model.ts";

export function FeedbackScreen({ bridge, brand }: ScreenProps) {
  // The bridge is the dependency: another bridge gets another model, with a fresh state.
  const model = useModel(() => createFeedbackModel(bridge), [bridge]);
  return <FeedbackPage model={model} support={brand.support} />;
}

export interface FeedbackPageProps {
  /**
   * Handed in ready-made, so the page itself needs no bridge.
   */
  readonly model: FeedbackModel;
  /** The ways to us that the brand names. */
  readonly support: BrandInfo["support"];
}

/** How to tell us what happened, with what we need to know of it. */
export function FeedbackPage({ model, support }: FeedbackPageProps) {
  const t = useT();
  // Both can be set at once: an error after a successful copy shows along with the copied line.
  const { copied, errorKey } = useStore(model.store);
  // Missing, empty or only spaces all count as no group, which hides the button and the line with
  // its name. The value itself is not passed on, as openGroup sends an empty request.
  const hasTesterGroup = !!support["testerGroup"]?.trim();
  // The trimmed text is also what gets opened. Blank text trims to an empty string, which hides
  // the button.
  const website = support["website"]?.trim();
  const name = support["testerGroupName"];
  return (
    <div className="page narrow-page">
      <PageTitle textKey="ui.feedback.title" />
      <Card className="stack">
        <Text textKey="ui.feedback.body" />
        <Text textKey="ui.feedback.privacy" muted />
        <div className="row row-wrap">
          <Button kind="primary" icon="copy" onClick={() => void model.copyDiagnostics()}>
            {t("ui.feedback.copy")}
          </Button>
          {hasTesterGroup && (
            <Button icon="external" onClick={() => void model.openGroup()}>
              {t("ui.feedback.openGroup")}
            </Button>
          )}
          {website && (
            <Button icon="external" onClick={() => void model.openSupport(website)}>
              {t("ui.feedback.openSupport")}
            </Button>
          )}
          <Button icon="folderOpen" onClick={() => void model.openLogFolder()}>
            {t("ui.common.openLogFolder")}
          </Button>
        </div>
        {hasTesterGroup && name && <Text textKey="ui.feedback.groupName" vars={{ name }} muted />}
        {copied && <p role="status">{t("ui.feedback.copied")}</p>}
        <ErrorLine errorKey={errorKey} />
      </Card>
    </div>
  );
}
