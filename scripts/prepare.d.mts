export const ROOT: string;
/** Installs and builds what is missing or stale. */
export function prepare(): Promise<void>;
