/*
 * Guards for the channels that concern the whole application: version and updates, brand, texts,
 * quitting, and files that could not be read. Requests are checked by one table and answers by the
 * other, under the same channel names. The brand model guard also serves accounts.ts, for the
 * models that a profile may choose from. The views' types are derived from their guards.
 */
import { UNREADABLE_REASONS } from "../persisted/row.ts";
import { empty } from "./fields.ts";
import {
  arrayOf,
  bool,
  literal,
  matching,
  nullOr,
  num,
  object,
  oneOf,
  recordOf,
  str,
  whole,
} from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";

/**
 * Ids count from 1, so a request with id 0 is refused. The file view below sets the same lower
 * bound for itself.
 */
export const unreadableId = whole(1);

export const QUIT_ANSWERS = ["shown", "close", "stay"] as const;
export type QuitAnswer = (typeof QUIT_ANSWERS)[number];

/**
 * A channel added here needs an entry of the same name in appResponses, because checkResponse
 * finds the guard of an answer by the channel's name.
 */
export const appRequestValidators = {
  "app.info": empty,
  "app.brand": empty,
  "app.locale": empty,
  "app.openExternal": object({ url: str(1, 2_048) }),
  "app.openLogFolder": empty,
  "app.updateState": empty,
  "app.restartToUpdate": empty,
  "app.busy": empty,
  "app.quitAnswer": object({ answer: oneOf(QUIT_ANSWERS) }),
  "app.unreadable": empty,
  "app.openUnreadableFolder": object({ id: unreadableId }),
  "app.reportMissingKey": object({ key: str(1, 300) }),
};

/** One selectable model of an AI tool. */
export const isBrandModel = object(
  { id: str(), label: str() },
  {
    group: oneOf(["current", "older"]),
    defaultEffort: str(1, 100),
    efforts: arrayOf(str(1, 100), 50),
  },
);
export type BrandModel = Guarded<typeof isBrandModel>;

const models = arrayOf(isBrandModel, 200);
const modelDefault = object(
  { model: str(), source: str(0, 200), read: str(0, 2_000) },
  { effort: str(1, 100) },
);
/**
 * The limit counts characters of the text, not bytes of the image: base64 spends 4 characters on 3
 * bytes, so 8,000,000 hold a little under 6,000,000 bytes.
 */
const picture = str(0, 8_000_000);

/** What the page may see of the brand pack. */
export const brandInfo = object(
  {
    id: str(1, 100),
    productName: str(0, 200),
    companyName: str(0, 200),
    colors: recordOf(str(0, 200), 200),
    urls: recordOf(str(0, 2_048), 200),
    support: recordOf(str(0, 2_048), 200),
    defaultLocale: str(1, 50),
    locales: arrayOf(str(1, 50), 100),
    logoDataUrl: nullOr(picture),
  },
  {
    markDataUrl: picture,
    providerLogos: recordOf(picture, 10),
    networkLogos: recordOf(picture, 100),
    comingSoon: arrayOf(str(1, 100), 200),
    models: object({ claude: models, codex: models, antigravity: models }),
    modelDefaults: recordOf(modelDefault, 10),
  },
);
export type BrandInfo = Guarded<typeof brandInfo>;

/** The name of a file or folder, never a path: the page knows an unreadable file by its id. */
const bareName = matching(/^[^/\\]{1,255}$/);
/**
 * The id is what the page sends back in app.openUnreadableFolder. Name and folder each refuse a
 * slash or backslash, so "a/b" fails.
 */
export const isUnreadableFileView = object({
  id: whole(1),
  name: bareName,
  folder: bareName,
  reason: oneOf(UNREADABLE_REASONS),
});
export type UnreadableFileView = Guarded<typeof isUnreadableFileView>;

/**
 * The three fields of app.updateState are optional, so {} is a full answer when there is nothing
 * to tell.
 */
export const appResponses = {
  "app.info": object({
    version: str(1, 100),
    buildId: str(0, 200),
    contractVersion: num,
    os: oneOf(["win", "mac"]),
  }),
  "app.brand": brandInfo,
  "app.locale": object({ locale: str(1, 50), messages: recordOf(str(0, 50_000), 100_000) }),
  "app.openExternal": object({ opened: bool }),
  "app.openLogFolder": empty,
  "app.updateState": object({}, { ready: str(1, 64), blocked: str(1, 64), cannot: literal(true) }),
  "app.restartToUpdate": empty,
  "app.busy": object({ chats: num, teams: num, approvals: num }),
  "app.quitAnswer": empty,
  "app.reportMissingKey": empty,
  "app.unreadable": object({ files: arrayOf(isUnreadableFileView, 1_000) }),
  "app.openUnreadableFolder": object({ opened: bool }),
};
