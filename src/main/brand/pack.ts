/*
 * Loads a brand folder into one BrandPack and derives from it what the page, the window and the
 * channel table need. loadBrand checks the required fields of brand.json first and throws
 * BrandLoadError when one is unfit; only then does it read texts, images and models. Locales have
 * to pass that check before readMessages uses them as file names. Optional fields that fail their
 * check are left out instead of ending the load.
 */
import { existsSync, readFileSync } from "node:fs";
import path from "node:path";
import { isIpcChannel } from "@app/shared/ipc/channels";
import type { IpcChannel } from "@app/shared/ipc/channels";
import { isRecord } from "@app/shared/ipc/guard-kit";
import type { BrandInfo, BrandModel } from "@app/shared/ipc/app";
import type { ProviderId } from "@app/shared/runs/run-events";
import type { Logger } from "@app/shared/log";
import { readMarkDataUrl, readLogoDataUrl, readNetworkLogos, readProviderLogos } from "./logos.ts";
import { readBrandDefaults, readBrandModels } from "./models.ts";
import type { BrandModelDefault } from "./models.ts";

type Texts = Readonly<Record<string, string>>;

/** Every name, colour, link, text and model list that the product shows. */
export interface BrandPack {
  readonly id: string;
  readonly productName: string;
  readonly companyName: string;
  readonly appId: string;
  readonly colors: Texts;
  readonly urls: Texts;
  readonly support: Texts;
  readonly defaultLocale: string;
  readonly locales: readonly string[];
  readonly logoDataUrl: string | null;
  /**
   * Absent when the icon can't be read, whereas logoDataUrl is null in that case.
   */
  readonly markDataUrl?: string;
  readonly providerLogos: Texts;
  readonly models: Readonly<Record<ProviderId, readonly BrandModel[]>>;
  readonly modelDefaults: Readonly<Partial<Record<ProviderId, BrandModelDefault>>>;
  readonly networkLogos?: Texts;
  readonly loginHosts?: Texts;
  readonly telemetryEndpoint?: string;
  readonly comingSoon?: readonly IpcChannel[];
  /** Texts by locale, for each listed locale that has a file. */
  readonly messages: Readonly<Record<string, Texts>>;
}

export type BrandLoadCode =
  | "brand_missing"
  | "brand_unreadable"
  | "brand_invalid"
  | "locale_missing";

/**
 * The code doubles as the message, so it also shows where only the error's text is printed.
 */
export class BrandLoadError extends Error {
  override readonly name = "BrandLoadError";
  readonly code: BrandLoadCode;

  constructor(code: BrandLoadCode) {
    super(code);
    this.code = code;
  }
}

/**
 * "vi" and "pt-BR" pass, "VI" and "pt-br" don't. As neither a dot nor a slash can pass, a locale
 * used as a file name stays inside the locales folder.
 */
const LOCALE = /^[a-z]{2}(?:-[A-Z]{2})?$/;

/**
 * An empty record passes, so a pack may have no links at all. A single value that isn't a string
 * fails the whole record.
 */
function isStringMap(value: unknown): value is Texts {
  return isRecord(value) && Object.values(value).every((text) => typeof text === "string");
}

const isFilled = (value: unknown): value is string => typeof value === "string" && value !== "";

/**
 * The caller names the code for a missing file. One that exists but can't be read or parsed gives
 * "brand_unreadable", for locale files too.
 */
function readJson(file: string, whenMissing: BrandLoadCode): unknown {
  if (!existsSync(file)) throw new BrandLoadError(whenMissing);
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    throw new BrandLoadError("brand_unreadable");
  }
}

/** Reads the brand folder once, at the start; a pack that can't be used ends the program. */
export function loadBrand(brandDir: string, log?: Logger): BrandPack {
  const document = readJson(path.join(brandDir, "brand.json"), "brand_missing");
  if (!isRecord(document)) throw new BrandLoadError("brand_invalid");
  const { id, productName, companyName, appId, defaultLocale, locales } = document;
  // These last three are optional: they are judged one by one when the pack is put together.
  const { colors, urls, support, loginHosts, telemetryEndpoint, comingSoon } = document;
  // Besides refusing bad packs, these tests narrow the unknown values to the types that BrandPack
  // needs. The default has to be among the locales, or readMessages would never ask for its file:
  // "fr" with ["vi", "en"] is refused.
  if (
    !isFilled(id) ||
    !isFilled(productName) ||
    !isFilled(companyName) ||
    !isFilled(appId) ||
    !isFilled(defaultLocale) ||
    !Array.isArray(locales) ||
    locales.length === 0 ||
    !locales.every((locale) => typeof locale === "string" && LOCALE.test(locale)) ||
    !isStringMap(colors) ||
    !isStringMap(urls) ||
    !isStringMap(support) ||
    !locales.includes(defaultLocale)
  )
    throw new BrandLoadError("brand_invalid");

  const networkLogos = readNetworkLogos(brandDir, log);
  const messages = readMessages(brandDir, locales, defaultLocale);
  const markDataUrl = readMarkDataUrl(brandDir);
  // Unknown channel names drop out singly: of "site.publish" and "site.dance" only the first
  // stays.
  const soon = Array.isArray(comingSoon) ? comingSoon.filter(isIpcChannel) : [];
  // Spreading false or undefined adds no key, so an optional field that isn't usable is absent
  // from the pack.
  return {
    id,
    productName,
    companyName,
    appId,
    colors,
    urls,
    support,
    defaultLocale,
    locales,
    logoDataUrl: readLogoDataUrl(brandDir),
    ...(markDataUrl !== null && { markDataUrl }),
    providerLogos: readProviderLogos(brandDir, log),
    models: readBrandModels(brandDir),
    modelDefaults: readBrandDefaults(brandDir),
    ...(networkLogos && { networkLogos }),
    ...(isStringMap(loginHosts) && { loginHosts }),
    ...(typeof telemetryEndpoint === "string" &&
      telemetryEndpoint.startsWith("https://") && { telemetryEndpoint }),
    ...(soon.length > 0 && { comingSoon: soon }),
    messages,
  };
}

function readMessages(
  brandDir: string,
  locales: readonly string[],
  defaultLocale: string,
): Record<string, Texts> {
  const messages: Record<string, Texts> = {};
  for (const locale of locales) {
    const file = path.join(brandDir, "locales", `${locale}.json`);
    // Only the default locale must have a file; for it, readJson throws "locale_missing". Another
    // locale without a file is skipped, but a file that exists has to be sound, or the whole load
    // fails.
    if (locale !== defaultLocale && !existsSync(file)) continue;
    const texts = readJson(file, "locale_missing");
    if (!isStringMap(texts)) throw new BrandLoadError("brand_invalid");
    messages[locale] = texts;
  }
  return messages;
}

/** What the page may know of the brand: no folder name, no texts, no addresses of our own use. */
export function toBrandInfo(brand: BrandPack): BrandInfo {
  // Fields are copied by name, so a new field of BrandPack stays hidden from the page until it is
  // added here. appId, loginHosts, telemetryEndpoint and messages are held back.
  return {
    id: brand.id,
    productName: brand.productName,
    companyName: brand.companyName,
    colors: brand.colors,
    urls: brand.urls,
    support: brand.support,
    defaultLocale: brand.defaultLocale,
    locales: brand.locales,
    logoDataUrl: brand.logoDataUrl,
    ...(brand.markDataUrl !== undefined && { markDataUrl: brand.markDataUrl }),
    providerLogos: brand.providerLogos,
    models: brand.models,
    modelDefaults: brand.modelDefaults,
    ...(brand.networkLogos && { networkLogos: brand.networkLogos }),
    ...(brand.comingSoon && { comingSoon: brand.comingSoon }),
  };
}

/** The window's icon, or nothing when the pack has none. */
export function windowIconPath(brandDir: string, platform: NodeJS.Platform): string | undefined {
  const name = platform === "win32" ? "icon.ico" : "icon-256.png";
  const file = path.join(brandDir, "assets", "app", name);
  return existsSync(file) ? file : undefined;
}

/** Takes the handlers of channels that this pack does not offer yet out of the table. */
export function dropComingSoon(
  handlers: Partial<Record<IpcChannel, unknown>>,
  comingSoon: readonly IpcChannel[] | undefined,
): void {
  // Changes the caller's table in place. A channel without a handler is no problem, as deleting an
  // absent key does nothing.
  for (const channel of comingSoon ?? []) delete handlers[channel];
}
