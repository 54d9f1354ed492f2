import { useT } from "../foundation/text.tsx";
import { Button } from "../kit/button.tsx";
import { usePending } from "../kit/use-pending.ts";

export interface RunOnceButtonProps {
  readonly labelKey: string;
  readonly run: () => Promise<unknown>;
}

/** Takes no further press until what it started has ended, well or not. */
export function RunOnceButton({ labelKey, run }: RunOnceButtonProps) {
  const t = useT();
  const [busy, start] = usePending();
  return (
    <Button size="sm" busy={busy} onClick={() => start(run)}>
      {t(labelKey)}
    </Button>
  );
}
