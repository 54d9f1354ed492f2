/** A text file with lines added at its end, whether or not its last line was closed. */
export function withLines(text: string, lines: readonly string[]): string {
  const gap = text === "" || text.endsWith("\n") ? "" : "\n";
  return `${text}${gap}${lines.join("\n")}\n`;
}
