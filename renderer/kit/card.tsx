/*
 * Two stateless wrappers that turn their props into class names around the given children.
 */
import type { ReactNode } from "react";
import { classNames } from "./class-names.ts";

export interface CardProps {
  readonly tone?: "plain" | "notice" | "error";
  readonly compact?: boolean;
  readonly className?: string;
  readonly children: ReactNode;
}

/**
 * `plain` adds no tone class; `notice` gives `card card-notice`. The caller's `className` comes
 * last in the list.
 */
export function Card({ tone = "plain", compact, className, children }: CardProps) {
  return (
    <section
      className={classNames(
        "card",
        tone !== "plain" && `card-${tone}`,
        compact && "card-compact",
        className,
      )}
    >
      {children}
    </section>
  );
}

export interface PillProps {
  readonly tone: "ok" | "warn" | "bad" | "neutral" | "selected";
  readonly children: ReactNode;
}

/**
 * Here the tone is required and always becomes a class, `neutral` included.
 */
export function Pill({ tone, children }: PillProps) {
  return <span className={`pill pill-${tone}`}>{children}</span>;
}
