/*
 * Shows what an account has left: UsageBlock draws the usage figures and QuotaLine the notice that
 * the quota is used up. Wording, warnings and age come ready from usageLines, so the block itself
 * decides just which parts to draw.
 */
import type { ProfileView } from "@app/shared/ipc/accounts";
import { Bar } from "../kit/bar.tsx";
import { formatDateTime } from "../kit/date-time.ts";
import { usageLines, type LocalText } from "./usage-lines.ts";

export interface UsageBlockProps {
  readonly profile: ProfileView;
  readonly text: LocalText;
}

/** What an account has left, as its provider counts it. */
export function UsageBlock({ profile: { usage, provider }, text }: UsageBlockProps) {
  // The three results are independent, and each part appears when it has something to say. A line
  // gets its bar when barPct is defined, so 0 still draws one.
  const { lines, none, asOf } = usageLines(usage, text, provider);
  return (
    <div className="usage caption soft">
      {lines.map(({ window, text: line, barPct, warn }) => (
        <div key={window} data-usage-line={window}>
          {line}
          {barPct !== undefined && (
            <div data-usage-bar>
              <Bar thin label={line} percent={barPct} warn={warn} />
            </div>
          )}
        </div>
      ))}
      {none && (
        <p className="muted" data-usage-none>
          {none}
        </p>
      )}
      {asOf && (
        <p className="muted" data-usage-asof>
          {asOf}
        </p>
      )}
    </div>
  );
}

/** That an account has nothing left, and until when. */
export function QuotaLine({ profile: { quota }, text: { t, locale } }: UsageBlockProps) {
  // No quota entry means that the account is not used up, so there is no line at all.
  if (!quota) return null;
  return (
    <p className="caption attention" data-profile-quota>
      {quota.until === undefined
        ? t("ui.accounts.quota.unknown")
        : t("ui.accounts.quota.until", { time: formatDateTime(quota.until, locale) })}
    </p>
  );
}
