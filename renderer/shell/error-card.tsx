import type { ReactNode } from "react";
import { Icon } from "../kit/icon.tsx";

export interface ErrorCardProps {
  readonly title: ReactNode;
  readonly text: string;
  /** The ways on, the main one first. */
  readonly children: ReactNode;
}

export function ErrorCard({ title, text, children }: ErrorCardProps) {
  return (
    <section className="error-card">
      <Icon name="error" size={20} />
      <div className="stack-close">
        {title}
        <p className="text soft">{text}</p>
        <div className="row row-wrap">{children}</div>
      </div>
    </section>
  );
}
