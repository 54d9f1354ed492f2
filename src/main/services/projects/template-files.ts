import { copyFile, mkdir, readFile, readdir, writeFile } from "node:fs/promises";
import { extname, join } from "node:path";

type Escape = (value: string) => string;

const HTML: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
};
const inHtml: Escape = (value) => value.replace(/[&<>"']/g, (sign) => HTML[sign]!);
const inJson: Escape = (value) => JSON.stringify(value).slice(1, -1);
const codeUnit = (sign: string) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`;
/** Inside a script's string, whichever quotes it stands in. */
const inScript: Escape = (value) => inJson(value).replace(/['`$<\u2028\u2029]/g, codeUnit);
const asTyped: Escape = (value) => value;

/** The files that may hold placeholders, and how a value is written in each. */
const ESCAPES: Readonly<Record<string, Escape>> = {
  ".html": inHtml,
  ".json": inJson,
  ".js": inScript,
  ".mjs": inScript,
  ".css": asTyped,
  ".md": asTyped,
  ".txt": asTyped,
};

/** Puts the values where the text names them, each written so that it stays text in such a file. */
export function fillPlaceholders(
  text: string,
  extension: string,
  values: Readonly<Record<string, string>>,
): string {
  const escape = ESCAPES[extension] ?? asTyped;
  return text.replace(/\{\{([A-Za-z0-9_]+)\}\}/g, (_, name: string) => {
    if (!Object.hasOwn(values, name)) throw new Error(`template_value_missing:${name}`);
    return escape(values[name]!);
  });
}

/** Copies a template's folder into a project's, with its placeholders filled. */
export async function copyTemplate(
  from: string,
  to: string,
  values: Readonly<Record<string, string>>,
): Promise<void> {
  await mkdir(to, { recursive: true });
  for (const entry of await readdir(from, { withFileTypes: true })) {
    const [source, target] = [join(from, entry.name), join(to, entry.name)];
    const extension = extname(entry.name).toLowerCase();
    if (entry.isDirectory()) await copyTemplate(source, target, values);
    else if (!Object.hasOwn(ESCAPES, extension)) await copyFile(source, target);
    else {
      const text = await readFile(source, "utf8");
      await writeFile(target, fillPlaceholders(text, extension, values));
    }
  }
}
