import { foldToAscii } from "./folder-name.ts";

/** What a shop's payment code is made of, as the shop's page reads it. */
export interface ShopSite {
  readonly shopName: string;
  readonly product: string;
  readonly price: number;
  readonly bankBin: string;
  readonly accountNumber: string;
  readonly accountName: string;
}

/** The public service that draws VietQR codes. Only the shop's page calls it, once it is opened. */
const IMAGES = "https://img.vietqr.io";
const NOTE_MAX = 50;

/** The part of the code's address that tells the account; a page adds its own amount and note. */
export function vietqrPrefix({ bankBin, accountNumber }: ShopSite): string {
  return `${IMAGES}/image/${encodeURIComponent(bankBin)}-${encodeURIComponent(accountNumber)}-`;
}

/** The address of the payment code's image; banks read its note and name in plain letters only. */
export function vietqrImageUrl(site: ShopSite): string {
  const amount =
    site.price > 0 && Number.isFinite(site.price) ? String(Math.round(site.price)) : "";
  const note = foldToAscii(site.product)
    .replace(/[^A-Za-z0-9 ]+/g, " ")
    .replace(/ +/g, " ")
    .trim()
    .slice(0, NOTE_MAX);
  const query = { amount, addInfo: note, accountName: foldToAscii(site.accountName).toUpperCase() };
  const pairs = Object.entries(query).map(([key, value]) => `${key}=${encodeURIComponent(value)}`);
  return `${vietqrPrefix(site)}compact2.png?${pairs.join("&")}`;
}
