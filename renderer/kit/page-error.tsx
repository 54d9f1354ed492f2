import type { ReactNode } from "react";
import { ErrorLine } from "./text.tsx";

export interface PageErrorProps {
  readonly errorKey?: string;
  readonly children?: ReactNode;
}

/** What went wrong on a long page: it stays in sight wherever the press was. */
export function PageError({ errorKey, children }: PageErrorProps) {
  if (!errorKey) return null;
  return (
    <div className="page-error">
      <ErrorLine errorKey={errorKey} />
      {children}
    </div>
  );
}
