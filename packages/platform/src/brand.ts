import type { Brand } from "./port.ts";

/** The product name as a folder name: its plain letters and digits. */
export function workspaceFolderName(productName: string): string {
  const name = productName.replace(/[^A-Za-z0-9]/g, "");
  if (name === "") throw new Error("invalid_brand");
  return name;
}

/** The folder inside each project that holds the app's own files. */
export function appFolderName(productName: string): string {
  return `.${workspaceFolderName(productName).toLowerCase()}`;
}

/** Refuses a brand whose folders would have no name or leave their parent. */
export function assertBrand(brand: Brand): void {
  workspaceFolderName(brand.productName);
  if (brand.appId.trim() === "" || /[\\/]/.test(brand.appId)) throw new Error("invalid_brand");
}
