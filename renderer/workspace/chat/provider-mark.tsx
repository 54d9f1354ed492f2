/*
 * Draws a provider's logo, with the first letter of its translated name as the fallback when there
 * is no logo for it.
 */
import type { ProviderId } from "@app/shared/runs/run-events";
import { useT } from "../../foundation/text.tsx";
import { Mark } from "../../kit/mark.tsx";
import type { ChatState } from "./chat-state.ts";

export interface ProviderMarkProps {
  readonly provider: ProviderId;
  readonly logos: ChatState["providerLogos"];
}

export function ProviderMark({ provider, logos }: ProviderMarkProps) {
  const name = useT()(`ui.provider.${provider}`);
  return <Mark sm src={logos?.[provider]} fallback={name.slice(0, 1)} />;
}
