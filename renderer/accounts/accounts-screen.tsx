/*
 * Draws the accounts page from the model's store. AccountsScreen builds the model on the bridge
 * and settles the locale; AccountsPage reads the state and hands it, together with the model, to
 * one section per provider. The page keeps no state of its own, so whatever a section changes has
 * to go through the model.
 */
import type { BrandInfo } from "@app/shared/ipc/app";
import { useModel } from "../foundation/model.ts";
import type { ScreenProps } from "../navigation/screen.ts";
import { useStore } from "../foundation/store.ts";
import { useT } from "../foundation/text.tsx";
import { PageError } from "../kit/page-error.tsx";
import { LoadingLine, PageTitle, Text } from "../kit/text.tsx";
import { createAccountsModel, type AccountsModel } from "./accounts-model.ts";
import { BlockedByNote } from "./blocked-by-note.tsx";
import { AI_PROVIDERS, firstBlocker, railLeadProvider } from "./profile-facts.ts";
import { ProviderSection } from "./provider-section.tsx";

export function AccountsScreen({ bridge, brand }: ScreenProps) {
  const model = useModel(() => createAccountsModel(bridge), [bridge]);
  // The lang property is an empty string when the attribute is absent, so || is needed here; ??
  // would keep the empty string.
  const locale = document.documentElement.lang || brand.defaultLocale;
  return <AccountsPage model={model} locale={locale} logos={brand.providerLogos} />;
}

export interface AccountsPageProps {
  readonly model: AccountsModel;
  /** In which times are written. */
  readonly locale: string;
  readonly logos?: BrandInfo["providerLogos"];
}

/** The accounts that the AIs work with, provider by provider. */
export function AccountsPage({ model, locale, logos }: AccountsPageProps) {
  const t = useT();
  const state = useStore(model.store);
  // The loading line needs both loaded and errorKey: it goes when the first list arrives, but also
  // when that load fails, as no list is on its way then.
  const { loaded, profiles, lead, errorKey, errorProfile } = state;
  const leading = railLeadProvider(profiles, lead);
  return (
    <div className="page">
      <header className="stack-close">
        <PageTitle textKey="ui.accounts.title" />
        <Text textKey="ui.accounts.intro" muted />
        {!loaded && !errorKey && <LoadingLine />}
      </header>
      <PageError errorKey={errorKey}>
        {errorKey === "accounts.error.duplicate" && errorProfile !== undefined && (
          <BlockedByNote profiles={profiles} by={firstBlocker(profiles, [errorProfile])} />
        )}
      </PageError>
      {AI_PROVIDERS.map((provider) => (
        <ProviderSection
          key={provider}
          model={model}
          state={state}
          provider={provider}
          lead={provider === leading}
          logo={logos?.[provider]}
          text={{ t, locale }}
        />
      ))}
    </div>
  );
}
