import type { Line, LineScan } from "./line-scan.ts";

const FEED = Buffer.from("\n");

/** A record as it is written: compact, members in the value's order. */
export const lineText = (value: unknown): string => JSON.stringify(value);

/**
 * The file's new bytes for a list of records. Lines that hold no record keep their place, and a record
 * that stays keeps its exact bytes, unless it was upgraded. A new or changed record takes the place of
 * the one that went, or stands before the next one that stayed.
 */
export function layout(scan: LineScan, texts: readonly string[], current: number): Buffer {
  const { bytes, lines, finalNL } = scan;
  const places = placesOf(lines);
  const out: (Buffer | string)[] = [];
  let pending: string[] = [];
  let cursor = 0;

  const rawOf = ({ start, end }: Line) => bytes.subarray(start, end);
  const placePending = () => {
    for (const text of pending) out.push(text);
    pending = [];
  };
  const walkTo = (end: number) => {
    for (; cursor < end; cursor++) {
      const line = lines[cursor]!;
      if (line.from === null) out.push(rawOf(line));
      else placePending();
    }
  };

  for (const text of texts) {
    const place = nextPlace(places.get(text), cursor);
    if (place === undefined) {
      pending.push(text);
      continue;
    }
    walkTo(place);
    placePending();
    const line = lines[place]!;
    out.push(line.from! < current ? text : rawOf(line));
    cursor = place + 1;
  }
  walkTo(lines.length);
  placePending();

  const parts = out.flatMap((entry) => [
    typeof entry === "string" ? Buffer.from(entry) : entry,
    FEED,
  ]);
  return Buffer.concat(finalNL ? parts : parts.slice(0, -1));
}

/** Where the records of each text stand, the last one first: the walk takes them from the end. */
function placesOf(lines: readonly Line[]): ReadonlyMap<string, number[]> {
  const places = new Map<string, number[]>();
  for (let at = lines.length - 1; at >= 0; at--) {
    const { from, value } = lines[at]!;
    if (from === null) continue;
    const text = lineText(value);
    const known = places.get(text);
    if (known) known.push(at);
    else places.set(text, [at]);
  }
  return places;
}

function nextPlace(places: number[] | undefined, cursor: number): number | undefined {
  let place = places?.pop();
  while (place !== undefined && place < cursor) place = places?.pop();
  return place;
}
