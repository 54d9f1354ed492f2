/** The company block with the founder's countdown as its second line; either may be missing. */
export function withCompassLine(block: string, line: string): string {
  if (line === "") return block;
  if (block === "") return line;
  const end = block.indexOf("\n");
  return end < 0 ? `${block}\n${line}` : `${block.slice(0, end)}\n${line}${block.slice(end)}`;
}
