export type BridgeMismatch =
  | "no_bridge"
  | "glued_flag"
  | "mcp_config_count"
  | "prompt_tool_count"
  | "bridge_argv_differs"
  | "fragment_differs";

const GLUED_PERMISSION_FLAG =
  /^--(?:mcp-config|permission-prompt-tool|permission-mode|disallowedTools|allowedTools)=/;

const same = (one: readonly string[], other: readonly string[]): boolean =>
  one.length === other.length && one.every((arg, at) => arg === other[at]);

/**
 * Why these arguments would not make Claude Code ask this bridge and no other; null when they do.
 * `producer` is the bridge's own part of them, `expected` the whole as it ought to be.
 */
export function bridgeArgvMismatch(
  args: readonly string[],
  producer: readonly string[],
  expected: readonly string[],
): BridgeMismatch | null {
  const count = (flag: string): number => args.filter((arg) => arg === flag).length;
  if (producer.length === 0) return "no_bridge";
  if (args.some((arg) => GLUED_PERMISSION_FLAG.test(arg))) return "glued_flag";
  if (count("--mcp-config") !== 1) return "mcp_config_count";
  if (count("--permission-prompt-tool") !== 1) return "prompt_tool_count";
  if (!same(args.slice(-producer.length), producer)) return "bridge_argv_differs";
  return same(args, expected) ? null : "fragment_differs";
}
