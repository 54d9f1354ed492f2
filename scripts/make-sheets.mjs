// node scripts/make-sheets.mjs: writes the templates' sheets anew after a change in scripts/sheets.
import { writeFileSync } from "node:fs";
import { SHEETS } from "./sheets/sheets.mjs";

for (const [path, make] of Object.entries(SHEETS))
  writeFileSync(new URL(`../templates/${path}`, import.meta.url), make());
