/**
 * Types for the JavaScript module; `findBrowser` gives null when nothing is found.
 */
export declare const BROWSER_VARIABLE: string;
export declare function findBrowser(
  env?: Record<string, string | undefined>,
  platform?: string,
): string | null;
