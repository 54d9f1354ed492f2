import type { BrandInfo } from "@app/shared/ipc/app";
import type { IpcChannel } from "@app/shared/ipc/channels";
import { useT } from "../foundation/text.tsx";
import { Pill } from "./card.tsx";
import { Text } from "./text.tsx";

/** Whether this brand offers what the channel does only later. */
export function isComingSoon(brand: Pick<BrandInfo, "comingSoon">, channel: IpcChannel): boolean {
  return brand.comingSoon?.includes(channel) ?? false;
}

/** Stands in place of a feature that is not offered yet. */
export function ComingSoon() {
  const t = useT();
  return (
    <div className="stack-tight" data-coming-soon>
      <Pill tone="neutral">{t("ui.comingSoon.label")}</Pill>
      <Text textKey="ui.comingSoon.line1" muted />
      <Text textKey="ui.comingSoon.line2" muted caption />
    </div>
  );
}
