import { classNames } from "./class-names.ts";

export interface BarProps {
  readonly label: string;
  /** 0 to 100. */
  readonly percent: number;
  readonly warn?: boolean;
  readonly thin?: boolean;
}

/** How far something is. Where nobody knows how long it takes, a spinner stands instead. */
export function Bar({ label, percent, warn, thin }: BarProps) {
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(percent)}
      className={classNames("bar", warn && "bar-warn", thin && "bar-thin")}
    >
      <i style={{ width: `${percent}%` }} />
    </div>
  );
}
