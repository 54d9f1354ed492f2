const LOCAL_HOSTS: ReadonlySet<string> = new Set(["localhost", "127.0.0.1", "[::1]", "0.0.0.0"]);

/** What stands in front of "@" is a name to sign in with, not the host. */
const WEB_ADDRESS = /https?:\/\/(?:[^\s"'<>/?#@]{0,500}@)*(\[[^\s"'<>\]]*\]|[^\s"'<>/:?#]*)/gi;

export const urlHosts = (text: string): readonly string[] =>
  Array.from(text.matchAll(WEB_ADDRESS), ([, host]) => host!.toLowerCase());

/** Null for a text without a web address. */
export function urlClass(text: string): "local" | "web" | null {
  const hosts = urlHosts(text);
  if (hosts.length === 0) return null;
  return hosts.every((host) => LOCAL_HOSTS.has(host)) ? "local" : "web";
}
