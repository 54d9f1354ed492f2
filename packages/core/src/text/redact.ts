/** A name that speaks of a secret, up to where its value begins. */
const SECRET_VALUE = /((?:key|token|secret|passwd|password)[A-Za-z0-9_]*\s*[=:]\s*)\S+/gi;

/** The text with the values of secret settings masked: "API_KEY=abc" becomes "API_KEY=***". */
export const redact = (text: string): string => text.replace(SECRET_VALUE, "$1***");
