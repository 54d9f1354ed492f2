import { escapeHtml } from "./escape-html.ts";
import type { Rect } from "./shell.ts";

/**
 * The document that a window is made of: the program's page and the views lie in it as frames side by
 * side, and the shell's own message boxes above them. It shows nothing of its own.
 *
 * Its address is on the loopback name, where nothing listens and nothing is ever asked: the previews
 * of local servers then count as the same site and keep their cookies.
 */
export const HOST = "http://127.0.0.1:1";

export interface FrameState {
  readonly id: string;
  readonly src: string;
  /** What the page is allowed; null for no limits. */
  readonly sandbox: string | null;
  /** Absent for the page that fills the window; null while a view is not shown. */
  readonly bounds?: Rect | null;
  readonly background: string;
}

export interface HostLook {
  readonly title: string;
  readonly locale: string;
  readonly icon: string | undefined;
  readonly fonts: readonly string[];
  readonly background: string;
  readonly colors: { readonly background: string; readonly text: string; readonly accent: string };
}

export const HOST_POLICY =
  "default-src 'none'; style-src 'unsafe-inline'; img-src 'self'; font-src 'self'; frame-src http: https:";

/** The files that the host document loads, by their paths. */
export function hostFiles({ icon, fonts }: HostLook): ReadonlyMap<string, string> {
  const files = new Map(fonts.map((font, index) => [`/font-${index}`, font]));
  return icon === undefined ? files : files.set("/icon", icon);
}

export function hostDocument(look: HostLook, page: FrameState | null): string {
  const { background, text, accent } = look.colors;
  // Each file has letters of its own; what one lacks, the next may have.
  const faces = look.fonts.map(
    (_, index) =>
      `@font-face { font-family: box-${index}; src: url(/font-${index}); font-weight: 200 900 }`,
  );
  const families = look.fonts.map((_, index) => `box-${index}, `).join("");
  return `<!doctype html><html lang="${escapeHtml(look.locale)}"><meta charset="utf-8">
<title>${escapeHtml(look.title)}</title>${look.icon === undefined ? "" : '<link rel="icon" href="/icon">'}
<style>
${faces.join("\n")}
:root { --paper: ${background}; --ink: ${text}; --accent: ${accent}; color-scheme: light }
html, body { margin: 0; height: 100%; overflow: hidden; background: ${look.background} }
iframe { position: fixed; inset: 0; width: 100%; height: 100%; border: 0 }
dialog { box-sizing: border-box; width: min(460px, calc(100vw - 48px)); max-height: calc(100vh - 48px); padding: 24px;
  overflow: auto; border: 1px solid color-mix(in srgb, var(--ink) 14%, var(--paper)); border-radius: 12px;
  background: var(--paper); color: var(--ink); box-shadow: 0 16px 48px rgb(0 0 0 / .22);
  font: 15px/1.5 ${families}"Segoe UI", system-ui, sans-serif }
dialog::backdrop { background: rgb(0 0 0 / .32) }
h1 { margin: 0; font-size: 18px; line-height: 1.35; font-weight: 600; text-wrap: balance }
p { margin: 10px 0 0; white-space: pre-line; overflow-wrap: anywhere }
.detail { opacity: .78 }
footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 22px }
button { min-height: 36px; padding: 6px 16px; border: 1px solid color-mix(in srgb, var(--ink) 34%, var(--paper));
  border-radius: 8px; background: transparent; color: inherit; font: inherit; font-weight: 600; cursor: pointer }
button:hover { background: color-mix(in srgb, var(--ink) 6%, transparent) }
button.default { border-color: var(--accent); background: var(--accent); color: #fff }
button.default:hover { background: color-mix(in srgb, #000 14%, var(--accent)) }
button:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px }
</style><body>${page ? frameOf(page) : ""}`;
}

/** The frame of a page that fills the window. */
function frameOf({ id, src, sandbox, background }: FrameState): string {
  const limits = sandbox === null ? "" : ` sandbox="${sandbox}"`;
  return `<iframe id="${id}" src="${escapeHtml(src)}"${limits} style="background:${escapeHtml(background)}"></iframe>`;
}
