/*
 * Shows the notice for an account of a Google plan: a title with the account's label, a fixed run
 * of paragraphs and a button that reports agreement through `onAgree`. It holds no state, so the
 * caller decides when it appears, when it goes and which error it shows.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Card } from "../kit/card.tsx";
import { CardTitle, ErrorLine, Text } from "../kit/text.tsx";
import { profileLabel } from "./profile-facts.ts";

/**
 * Order on screen. Each name completes a text key, "own" giving `ui.g1.own`, and doubles as the
 * React key, so it must be unique.
 */
const PARAGRAPHS = ["own", "launch", "notSupported", "risk", "fallback"] as const;

export interface GooglePlanNoticeProps {
  readonly profile: Pick<ProfileView, "label">;
  readonly onAgree: () => void;
  readonly errorKey?: string;
}

/** What to know before an account of a Google plan works here for the first time. */
export function GooglePlanNotice({ profile, onAgree, errorKey }: GooglePlanNoticeProps) {
  const t = useT();
  return (
    <div data-g1-notice>
      <Card tone="notice" compact className="stack-close">
        <CardTitle textKey="ui.g1.title" vars={{ label: profileLabel(profile, t) }} />
        {PARAGRAPHS.map((name) => (
          <Text key={name} textKey={`ui.g1.${name}`} />
        ))}
        <div className="row">
          <Button kind="primary" onClick={onAgree}>
            {t("ui.g1.agree")}
          </Button>
        </div>
        <ErrorLine errorKey={errorKey} />
      </Card>
    </div>
  );
}
