import { useState } from "react";

/** Runs one action at a time: a second press must not add a second account. */
export function usePending(): readonly [boolean, (action: () => Promise<unknown>) => void] {
  const [pending, setPending] = useState(false);
  const run = (action: () => Promise<unknown>) => {
    if (pending) return;
    setPending(true);
    void action().finally(() => setPending(false));
  };
  return [pending, run];
}
