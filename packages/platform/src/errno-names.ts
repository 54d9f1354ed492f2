import os from "node:os";

/** The names of all errors that the operating system's interface defines. */
export const errnoNames = (): readonly string[] => Object.keys(os.constants.errno);
