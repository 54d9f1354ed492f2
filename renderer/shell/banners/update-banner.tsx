import { useModel } from "../../foundation/model.ts";
import type { PageBridge } from "../../foundation/page-bridge.ts";
import { useStore } from "../../foundation/store.ts";
import { useT } from "../../foundation/text.tsx";
import { Button } from "../../kit/button.tsx";
import { Icon } from "../../kit/icon.tsx";
import {
  getUpdateBannerModel,
  type UpdateBannerModel,
  type UpdateBannerState,
} from "./update-banner-model.ts";

export function UpdateBannerContainer({ bridge }: { readonly bridge: PageBridge }) {
  const model = useModel(() => getUpdateBannerModel(bridge), [bridge]);
  return <UpdateBanner model={model} />;
}

interface UpdateBannerProps {
  readonly model: UpdateBannerModel;
}

export function UpdateBanner({ model }: UpdateBannerProps) {
  const t = useT();
  const state = useStore(model.store);
  const { hidden, version, blocked, cannot } = state;
  if (hidden || (version === undefined && blocked === undefined && !cannot)) return null;
  const calm = blocked === undefined && version !== undefined;
  return (
    <div
      role="status"
      className={calm ? "banner" : "banner banner-notice"}
      data-update-banner
      data-update-blocked={blocked !== undefined || undefined}
      data-update-cannot={(!calm && blocked === undefined) || undefined}
    >
      <Icon name={calm ? "info" : "warn"} size={18} />
      <UpdateWords state={state} />
      <div className="banner-actions">
        <UpdateActions model={model} state={state} />
        <Button kind="ghost" size="sm" onClick={model.later}>
          {t("ui.update.later")}
        </Button>
      </div>
    </div>
  );
}

function UpdateWords({ state }: { readonly state: UpdateBannerState }) {
  const t = useT();
  const { current, version, blocked, failed } = state;
  if (blocked === undefined && version !== undefined)
    return (
      <p className="grow">{failed ? t("ui.update.failed") : t("ui.update.ready", { version })}</p>
    );
  const about = blocked === undefined ? "cannot" : "blocked";
  return (
    <div className="grow">
      <p>
        {t(`ui.update.${about}`, { current, ...(blocked !== undefined && { version: blocked }) })}
      </p>
      <p className="caption soft">{t(`ui.update.${about}Help`)}</p>
    </div>
  );
}

function UpdateActions({
  model,
  state,
}: UpdateBannerProps & { readonly state: UpdateBannerState }) {
  const t = useT();
  const { version, blocked, downloadUrl, restarting, failed } = state;
  const isReady = blocked === undefined && version !== undefined;
  return (
    <>
      {!isReady && downloadUrl && (
        <Button size="sm" onClick={() => void model.download()}>
          {t("ui.update.download")}
        </Button>
      )}
      {version !== undefined && !(isReady && failed) && (
        <Button size="sm" busy={restarting} onClick={() => void model.restart()}>
          {t(`ui.update.${restarting ? "restarting" : isReady ? "restart" : "retry"}`)}
        </Button>
      )}
    </>
  );
}
