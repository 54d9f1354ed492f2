// oxlint-disable-next-line no-control-regex -- the escape character begins every colour sequence
const COLOURS = /\u001b\[[\d;?]*[A-Za-z]/g;

/** The address of the provider's sign-in page in what a tool has printed; any other address is ignored. */
export function findLoginUrl(text: string, host: string): string | null {
  for (const [address] of text.replace(COLOURS, "").matchAll(/https:\/\/[^\s"'<>]+/g)) {
    if (!URL.canParse(address)) continue;
    const url = new URL(address);
    if (url.hostname === host.toLowerCase() && url.username === "" && url.password === "")
      return url.href;
  }
  return null;
}

/** The one-time code that is printed after the address; the address itself may hold what looks like one. */
export function findDeviceCode(text: string): string | null {
  const plain = text.replace(COLOURS, "");
  const printed = plain
    .slice(Math.max(0, plain.indexOf("https://")))
    .replace(/https:\/\/\S+/g, " ");
  return /\b([A-Z0-9]{4}-[A-Z0-9]{4,6})\b/.exec(printed)?.[1] ?? null;
}
