import { freelancer } from "./freelancer.mjs";
import { fundraising } from "./fundraising.mjs";
import { nhaHang } from "./nha-hang.mjs";
import { onePersonPlan } from "./one-person-plan.mjs";
import { quanCaPhe } from "./quan-ca-phe.mjs";
import { shopOnline } from "./shop-online.mjs";
import { thuChi } from "./thu-chi.mjs";
import { workbook } from "./workbook.mjs";

/** Each sheet's place in the templates, and what makes its bytes. */
export const SHEETS = {
  "freelancer/bang-gia.xlsx": () => workbook(freelancer()),
  "fundraising/con-so.xlsx": () => workbook(fundraising()),
  "nha-hang/tinh-von.xlsx": () => workbook(nhaHang()),
  "one-person-plan/ke-hoach.xlsx": () => workbook(onePersonPlan()),
  "quan-ca-phe/tinh-von.xlsx": () => workbook(quanCaPhe()),
  "shop-online/don-hang.xlsx": () => workbook(shopOnline()),
  "thu-chi/so-thu-chi.xlsx": () => workbook(thuChi()),
};
