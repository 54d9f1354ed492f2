import { useModel } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { useStore } from "../../foundation/store.ts";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { Icon } from "../../kit/icon.tsx";
import { getUnreadableBannerModel, type UnreadableBannerModel } from "./unreadable-banner-model.ts";

export interface UnreadableBannerContainerProps {
  readonly bridge: PageBridge;
  readonly onFeedback: () => void;
}

export function UnreadableBannerContainer({ bridge, onFeedback }: UnreadableBannerContainerProps) {
  const model = useModel(() => getUnreadableBannerModel(bridge), [bridge]);
  return <UnreadableBanner model={model} onFeedback={onFeedback} />;
}

export interface UnreadableBannerProps {
  readonly model: UnreadableBannerModel;
  readonly onFeedback: () => void;
}

/** Files of ours that could not be read. They are left alone, so this stays until they are well. */
export function UnreadableBanner({ model, onFeedback }: UnreadableBannerProps) {
  const t = useT();
  const { files, details } = useStore(model.store);
  if (files.length === 0) return null;
  return (
    <div role="status" className="banner banner-notice row-wrap" data-unreadable-banner>
      <Icon name="warn" size={18} />
      <div className="grow">
        <p>{t("ui.unreadable.title", { count: files.length })}</p>
        {files.every(({ reason }) => reason === "newer") && (
          <p className="caption soft" data-unreadable-newer>
            {t("ui.unreadable.newer.note")}
          </p>
        )}
      </div>
      <div className="banner-actions">
        <Button kind="ghost" size="sm" aria-expanded={details} onClick={model.toggleDetails}>
          {t("ui.unreadable.details")}
        </Button>
        <Button size="sm" onClick={() => void model.openFolder()}>
          {t("ui.unreadable.openFolder")}
        </Button>
        <Button kind="ghost" size="sm" onClick={onFeedback}>
          {t("ui.unreadable.feedback")}
        </Button>
      </div>
      {details && (
        <div className="banner-details stack-close" data-unreadable-details>
          <ul className="stack-tight">
            {files.map(({ id, name, folder, reason }) => (
              <li key={id} className="row">
                <span className="grow">
                  {t(`ui.unreadable.${reason === "newer" ? "newer.row" : "row"}`, { name, folder })}
                </span>
                <Button size="sm" onClick={() => void model.openFolder(id)}>
                  {t("ui.unreadable.rowOpen")}
                </Button>
              </li>
            ))}
          </ul>
          <p className="caption soft">{t("ui.unreadable.help")}</p>
        </div>
      )}
    </div>
  );
}
