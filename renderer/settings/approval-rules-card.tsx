/*
 * Lists the standing approvals project by project and hands a rule's id to the caller when its
 * button is pressed. The card keeps no state of its own, so a removed rule leaves the list only
 * when the caller passes new projects.
 */
import type { ApprovalRuleProject, ApprovalRuleView } from "@app/shared/ipc/approvals";
import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { Card } from "../kit/card.tsx";
import { SectionTitle, Text } from "../kit/text.tsx";
import { shortFolder } from "../workspace/approvals/approval-words.ts";
import { textWithCode } from "../workspace/approvals/text-with-code.tsx";

export interface ApprovalRulesCardProps {
  readonly projects: readonly ApprovalRuleProject[];
  readonly onRemove: (id: string) => void;
}

/** What the user has allowed for good, and the way to be asked again. */
export function ApprovalRulesCard({ projects, onRemove }: ApprovalRulesCardProps) {
  const t = useT();
  // Projects without rules are dropped first, so that no bare heading appears, and the empty text
  // shows both for no projects and for projects that have no rule left.
  const known = projects.filter(({ rules }) => rules.length > 0);
  return (
    <Card className="stack">
      <div className="stack-tight">
        <SectionTitle className="card-title" textKey="ui.approvalRules.title" />
        <Text textKey="ui.approvalRules.intro" muted />
      </div>
      {known.length === 0 && <Text textKey="ui.approvalRules.empty" />}
      {known.map(({ root, name, rules }) => (
        <div key={root} className="stack-close" data-approval-rules-project={root}>
          <p className="label strong">{t("ui.approvalRules.project", { name })}</p>
          <ul className="list flat">
            {rules.map((rule) => (
              <RuleRow key={rule.id} rule={rule} onRemove={onRemove} />
            ))}
          </ul>
        </div>
      ))}
    </Card>
  );
}

interface RuleRowProps extends Pick<ApprovalRulesCardProps, "onRemove"> {
  readonly rule: ApprovalRuleView;
}

/**
 * A "prefix" value is shown as it stands. The value of any other kind is treated as a folder and
 * shortened, and its text key is built from the kind, so a new kind needs a text of its own with a
 * "folder" slot.
 */
function RuleRow({ rule: { id, kind, value }, onRemove }: RuleRowProps) {
  const t = useT();
  // `content` fills the row and `text` the button's tooltip, which tells apart buttons that all
  // bear the same word. The unshortened value stays in the row's own tooltip.
  const { text, content } =
    kind === "prefix"
      ? textWithCode(t, "ui.approvalRules.prefix", "prefix", value)
      : textWithCode(t, `ui.approvalRules.${kind}`, "folder", shortFolder(value));
  return (
    <li className="list-row" data-approval-rule={id}>
      <span className="grow" title={value}>
        {content}
      </span>
      <Button size="sm" title={text} onClick={() => onRemove(id)}>
        {t("ui.approvalRules.remove")}
      </Button>
    </li>
  );
}
