/**
 * Types the table from template paths to functions that return a workbook's bytes.
 */
export const SHEETS: Readonly<Record<string, () => Uint8Array>>;
