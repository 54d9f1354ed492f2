export interface ImagePayload {
  readonly name: string;
  /** Empty for a file that is too large to send. */
  readonly dataBase64: string;
}

const BYTES_MAX = 10_500_000;
/** A call takes only so many arguments. */
const SLICE = 32_768;

/** The type of a dropped file may be missing or say nothing; its name then tells. */
function isPdf({ type, name }: File): boolean {
  const unsaid = type === "" || type === "application/octet-stream";
  return type === "application/pdf" || (unsaid && /\.pdf$/i.test(name));
}

function toBase64(bytes: Uint8Array): string {
  let binary = "";
  for (let at = 0; at < bytes.length; at += SLICE)
    binary += String.fromCharCode(...bytes.subarray(at, at + SLICE));
  return btoa(binary);
}

/** Picked or dropped images, ready for the main process; files of other kinds are passed over. */
export async function readImageFiles(
  files: readonly File[],
  allowPdf = false,
): Promise<readonly ImagePayload[]> {
  const payloads: ImagePayload[] = [];
  for (const file of files) {
    if (!file.type.startsWith("image/") && !(allowPdf && isPdf(file))) continue;
    const tooLarge = file.size > BYTES_MAX;
    payloads.push({
      name: file.name || "image.png",
      dataBase64: tooLarge ? "" : toBase64(new Uint8Array(await file.arrayBuffer())),
    });
  }
  return payloads;
}
