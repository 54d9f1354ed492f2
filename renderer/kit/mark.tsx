import { classNames } from "./class-names.ts";

export interface MarkProps {
  /** The address of an image. */
  readonly src?: string;
  /** Stands in for a missing image. */
  readonly fallback?: string;
  readonly state?: "plain" | "lead" | "dim";
  readonly sm?: boolean;
  readonly notReady?: boolean;
  readonly className?: string;
}

/** The round sign of an AI provider or network. Whoever shows it says the name. */
export function Mark({ src, fallback, state = "plain", sm, notReady, className }: MarkProps) {
  const size = sm ? 12 : 16;
  return (
    <span
      className={classNames(
        "mark",
        sm && "mark-sm",
        state !== "plain" && `mark-${state}`,
        className,
      )}
      aria-hidden
      data-ui-mark={state}
    >
      {src ? <img src={src} alt="" width={size} height={size} draggable={false} /> : fallback}
      {notReady && <span className="mark-dot" data-ui-mark-dot />}
    </span>
  );
}
