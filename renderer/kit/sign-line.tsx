import type { ReactNode } from "react";
import { Icon, type IconName } from "./icon.tsx";

const SIGNS = { ok: "ok", warn: "warn", bad: "error", info: "info" } as const satisfies Readonly<
  Record<string, IconName>
>;

export interface SignLineProps {
  /** How it stands; "busy" while work goes on of which nobody knows how long it takes. */
  readonly sign: keyof typeof SIGNS | "busy";
  /** Read out when it comes or changes. */
  readonly live?: boolean;
  readonly children: ReactNode;
}

/** One sentence with the sign of how it stands. The words say it too: the sign is for the quick eye. */
export function SignLine({ sign, live, children }: SignLineProps) {
  return (
    <p className="sign-line" data-sign={sign} role={live ? "status" : undefined}>
      {sign === "busy" ? (
        <span className="spinner" aria-hidden />
      ) : (
        <Icon name={SIGNS[sign]} size={18} />
      )}
      <span className="grow">{children}</span>
    </p>
  );
}
