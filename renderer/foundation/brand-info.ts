/**
 * Describes what a brand brings to the app: names, colours, links, languages, pictures and the AI
 * models on offer. These are types only, read-only throughout, with the models listed under string
 * keys.
 */
export interface ModelChoice {
  readonly id: string;
  readonly label: string;
  readonly group?: "current" | "older";
  readonly defaultEffort: string;
  readonly efforts: readonly string[];
}

export interface BrandInfo {
  readonly id: string;
  readonly productName: string;
  readonly companyName: string;
  readonly colors: Readonly<Record<string, string>>;
  readonly urls: Readonly<Record<string, string>>;
  readonly support: {
    readonly testerGroup?: string;
    readonly testerGroupName?: string;
    readonly website?: string;
  };
  readonly defaultLocale: string;
  readonly locales: readonly string[];
  /**
   * The key must be there, with null for no logo, while markDataUrl may be missing altogether.
   */
  readonly logoDataUrl: string | null;
  readonly markDataUrl?: string;
  readonly providerLogos?: Readonly<Record<string, string>>;
  readonly networkLogos?: Readonly<Record<string, string>>;
  readonly comingSoon?: readonly string[];
  readonly models?: Readonly<Record<string, readonly ModelChoice[]>>;
  /**
   * The values are unknown, so a reader has to check their type before use.
   */
  readonly modelDefaults?: Readonly<Record<string, unknown>>;
}
