/** Where pages may go. What the program loads itself passes freely. */
export type PageKind =
  | { readonly kind: "main" }
  | { readonly kind: "viewer" }
  | { readonly kind: "preview"; readonly origin: string };

const PREVIEW_ORIGIN = /^http:\/\/127\.0\.0\.1:\d{1,5}$/;

/** The web engine's own viewer, which draws PDF files. */
export const PDF_VIEWER_ORIGIN = "chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai";

export function isPreviewOrigin(origin: string): boolean {
  return PREVIEW_ORIGIN.test(origin);
}

function originOf(address: string): string | null {
  try {
    const url = new URL(address);
    return url.protocol === "http:" || url.protocol === "https:" ? url.origin : null;
  } catch {
    return null;
  }
}

export function navigationAllowed(page: PageKind, address: string, mainFrame: boolean): boolean {
  switch (page.kind) {
    case "main":
      return false;
    case "viewer":
      return !mainFrame && address.startsWith(`${PDF_VIEWER_ORIGIN}/`);
    case "preview":
      return isPreviewOrigin(page.origin) && originOf(address) === page.origin;
  }
}
