import { readdirSync } from "node:fs";
import path from "node:path";

/** The Vietnamese letters come first: without them the browser would piece "ế" together from "ê". */
const ALPHABETS = ["vietnamese", "latin", "latin-ext"];

/** The page's own typeface, for the boxes of the window. */
export function boxFonts(pagesDir: string): readonly string[] {
  const assets = path.join(pagesDir, "assets");
  try {
    const names = readdirSync(assets);
    return ALPHABETS.flatMap((alphabet) => {
      const name = names.find((each) => each.startsWith(`source-sans-3-${alphabet}-wght-normal`));
      return name === undefined ? [] : path.join(assets, name);
    });
  } catch {
    return []; // the system's own typeface does
  }
}
