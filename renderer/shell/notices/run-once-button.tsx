import { useState } from "react";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";

export interface RunOnceButtonProps {
  readonly labelKey: string;
  readonly run: () => Promise<unknown>;
}

/** Takes no further press until what it started has ended, well or not. */
export function RunOnceButton({ labelKey, run }: RunOnceButtonProps) {
  const t = useT();
  const [busy, setBusy] = useState(false);
  const start = async () => {
    setBusy(true);
    try {
      await run();
    } finally {
      setBusy(false);
    }
  };
  return (
    <Button size="sm" busy={busy} onClick={() => void start()}>
      {t(labelKey)}
    </Button>
  );
}
