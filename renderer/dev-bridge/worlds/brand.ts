/*
 * Assembles the program's brand, messages and templates from the JSON and SVG files of the brand
 * folder. Everything is read when the module loads, so the exported values are plain constants
 * that worlds can share. Pictures are gathered once and then picked by folder for logos, provider
 * logos and network logos.
 */
import type { BrandInfo } from "@app/shared/ipc/app";
import type { TemplateView } from "@app/shared/ipc/projects";
import brand from "../../../brand/brand.json";
import en from "../../../brand/locales/en.json";
import vi from "../../../brand/locales/vi.json";
import models from "../../../brand/models.json";
import templates from "../../../brand/templates.json";
import type { FakeBridgeSeed } from "../seed.ts";

/**
 * Eager loading makes the pictures available without waiting, and the inline query gives each as a
 * data URL. picturesOf turns a path ending in /app/mark.svg into the key "mark".
 */
const pictures = import.meta.glob<string>("../../../brand/assets/*/*.svg", {
  eager: true,
  import: "default",
  query: "?inline",
});

/** The pictures of one folder, by file name. */
const picturesOf = (folder: string): Readonly<Record<string, string>> =>
  Object.fromEntries(
    Object.entries(pictures)
      .filter(([path]) => path.includes(`/${folder}/`))
      .map(([path, picture]) => [path.split("/").at(-1)!.replace(".svg", ""), picture]),
  );

/**
 * The defaults sit beside the model lists under the key "default". They are split off so that this
 * key is not mistaken for a provider.
 */
const { default: modelDefaults, ...modelLists } = models;

/** The program's real face, as the main process would hand it over. */
export const REAL_BRAND: BrandInfo = {
  id: brand.id,
  productName: brand.productName,
  companyName: brand.companyName,
  colors: brand.colors,
  urls: brand.urls,
  support: brand.support,
  defaultLocale: brand.defaultLocale,
  locales: brand.locales,
  logoDataUrl: picturesOf("app")["logo-on-light"] ?? null,
  markDataUrl: picturesOf("app")["mark"]!,
  providerLogos: picturesOf("providers"),
  networkLogos: picturesOf("networks"),
  comingSoon: brand.comingSoon,
  models: modelLists as NonNullable<BrandInfo["models"]>,
  modelDefaults,
};

/** By locale. */
export const REAL_MESSAGES = { vi, en } satisfies Record<string, Readonly<Record<string, string>>>;

/** An empty computer that shows the program's real face and speaks Vietnamese. */
export const branded: FakeBridgeSeed = { brand: REAL_BRAND, messages: vi };

export const REAL_TEMPLATES = templates.templates as readonly TemplateView[];
