export * from "../packages/shell/src/find-browser.mjs";
