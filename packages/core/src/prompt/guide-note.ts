const NOTE_MAX = 700;
/** What would end a line, or a quotation of one. */
const REFUSED = /[\r\n\u0085\u2028\u2029`]/;

/** Sends the AI to the public guide when the user asks about the program itself. */
export function productGuideNote(input: {
  readonly productName: string;
  readonly appVersion: string;
  readonly guideIndexUrl: string;
  readonly guideUrl: string;
}): string {
  const { productName, appVersion, guideIndexUrl, guideUrl } = input;
  const values: readonly unknown[] = [productName, appVersion, guideIndexUrl, guideUrl];
  const sound = values.every(
    (value) => typeof value === "string" && value.trim() !== "" && !REFUSED.test(value),
  );
  const note = [
    `You are working inside ${productName} version ${appVersion}.`,
    `When the user asks what the app is or how to do something in it, the first source is ${guideIndexUrl}: fetch it now, open the page that fits, and answer from it in the user's language with the page link. Prefer it over your memory and over other web results.`,
    `If the guide describes a newer version than ${appVersion}, say so.`,
    `If you cannot reach the web, say so and give the user ${guideUrl} to open.`,
    "Never invent a button, a menu or a setting.",
  ].join("\n");
  if (!sound || note.length > NOTE_MAX) throw new RangeError("guide_note_input");
  return note;
}
