import { classNames } from "./class-names.ts";

export interface StateDotProps {
  readonly tone?: "warn" | "primary";
  readonly pulse?: boolean;
  readonly small?: boolean;
  readonly title: string;
  readonly slot?: string;
}

/** The state of a row in one glance, and in words for whoever asks. */
export function StateDot({ tone = "primary", pulse, small, title, slot }: StateDotProps) {
  return (
    <span
      role="img"
      aria-label={title}
      title={title}
      className={classNames(
        "dot",
        tone === "warn" && "dot-warn",
        small && "dot-small",
        pulse && "dot-pulse",
      )}
      data-slot={slot}
    />
  );
}
