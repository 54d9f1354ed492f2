import { useModel } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { useStore } from "../../foundation/store.ts";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { Dialog } from "../../kit/dialog.tsx";
import { Text } from "../../kit/text.tsx";
import { getQuitConfirmModel, type QuitConfirmModel } from "./quit-confirm-model.ts";

export function QuitConfirmContainer({ bridge }: { readonly bridge: PageBridge }) {
  const model = useModel(() => getQuitConfirmModel(bridge), [bridge]);
  return <QuitConfirmDialog model={model} />;
}

export function QuitConfirmDialog({ model }: { readonly model: QuitConfirmModel }) {
  const t = useT();
  const { open, kind, lines } = useStore(model.store);
  if (!open) return null;
  const title = kind === "close" ? "titleClose" : "titleUpdate";
  return (
    <Dialog open onClose={model.later} titleKey={`ui.quitConfirm.${title}`}>
      <div className="stack-close" data-quit-confirm>
        <Text textKey="ui.quitConfirm.body" />
        <ul className="bullets">
          {lines.map(({ name, count }) => (
            <li key={name}>{t(`ui.quitConfirm.${name}`, { count })}</li>
          ))}
        </ul>
      </div>
      <div className="dialog-actions">
        <Button kind="danger" onClick={model.stop}>
          {t("ui.quitConfirm.stop")}
        </Button>
        <Button autoFocus onClick={model.later}>
          {t("ui.quitConfirm.later")}
        </Button>
      </div>
    </Dialog>
  );
}
