/*
 * Shows a card with a row for each AI provider: the plan's name, how to get it and the tool it
 * belongs to. A row also gets a button when the health store holds a plan entry for that provider,
 * and a press goes through the health model. Below the list come lines on the price and for those
 * who have a plan, and then, if that screen is offered, the way to laBan.
 */
import { AI_PROVIDERS } from "../accounts/profile-facts.ts";
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Card } from "../kit/card.tsx";
import { SectionTitle, Text } from "../kit/text.tsx";
import { useIsOffered } from "../navigation/screen.ts";
import { go } from "../navigation/go.ts";
import type { HealthModel } from "./health-model.ts";

export interface NoPlanNoticeProps {
  readonly model: HealthModel;
}

/** The AI plans to choose from, for somebody who has none yet. */
export function NoPlanNotice({ model }: NoPlanNoticeProps) {
  const t = useT();
  // Looked up by provider. Without a truthy entry a row keeps its three texts and loses its
  // button, so nobody presses towards a plan that can't be opened.
  const { plans } = useStore(model.store);
  // Asked for up here, whatever the answer, because React needs the same hooks in the same order
  // at each render.
  const hasCompass = useIsOffered("laBan");
  return (
    <div data-noplan>
      <Card className="stack">
        <div className="stack-tight">
          <SectionTitle textKey="ui.noplan.title" />
          <Text textKey="ui.noplan.body" />
        </div>
        <ul className="list flat">
          {AI_PROVIDERS.map((provider) => (
            <li key={provider} className="list-row" data-noplan-plan={provider}>
              <div className="grow">
                <p className="label">{t(`ui.noplan.plan.${provider}.name`)}</p>
                <p className="caption soft">{t(`ui.noplan.plan.${provider}.how`)}</p>
                <p className="caption muted">{t(`ui.noplan.plan.${provider}.tool`)}</p>
              </div>
              {plans[provider] && (
                <Button size="sm" icon="external" onClick={() => void model.openPlan(provider)}>
                  {t("ui.noplan.openPlan")}
                </Button>
              )}
            </li>
          ))}
        </ul>
        <Text textKey="ui.noplan.price" caption muted />
        <Text textKey="ui.noplan.havePlan" />
        {hasCompass && (
          <div className="row row-wrap">
            <p className="caption muted grow">{t("ui.noplan.laban")}</p>
            <Button kind="ghost" size="sm" iconAfter="next" onClick={() => go({ to: "laBan" })}>
              {t("ui.noplan.openLaban")}
            </Button>
          </div>
        )}
      </Card>
    </div>
  );
}
