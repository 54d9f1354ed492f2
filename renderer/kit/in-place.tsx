import { useEffect, useInsertionEffect, useRef, type ReactNode } from "react";
import { classNames } from "./class-names.ts";

export interface InPlaceProps {
  readonly className?: string;
  readonly children: ReactNode;
}

/**
 * A form or question that opens where it was asked for. It takes the focus, in its first field if it
 * has one, and gives it back when it goes.
 */
export function InPlace({ className, children }: InPlaceProps) {
  const box = useRef<HTMLDivElement>(null);
  const before = useRef<Element | null>(null);
  // Before a field inside takes the focus itself.
  useInsertionEffect(() => {
    before.current = document.activeElement;
  }, []);
  useEffect(() => {
    const field = box.current?.querySelector<HTMLElement>("input, textarea, [role=combobox]");
    (field ?? box.current)?.focus();
    return () => {
      const isLost = document.activeElement === document.body;
      if (isLost && before.current instanceof HTMLElement) before.current.focus();
    };
  }, []);
  return (
    <div ref={box} tabIndex={-1} className={classNames("in-place", className)}>
      {children}
    </div>
  );
}
