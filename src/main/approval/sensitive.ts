/**
 * Names that stand for sign-in details, keys or a repository's own folder. The patterns read text with
 * single forward slashes; none may look back further than a name, since a command can be very long.
 */
const BEFORE = String.raw`(?<=^|[/\s"'=<>|&;(){},:@!\x60]|\s-[A-Za-z]|:[-=+?])`;
/** Windows ignores dots at the end of a name, and a colon begins a hidden part of the same file. */
const NAME_END = String.raw`(?=\.*(?:$|[\s"'|;&<>(){},:\x60]))`;
const AFTER = String.raw`(?=\.*(?:$|[/\s"'|;&<>(){},:\x60]))`;

const SECRET = new RegExp(
  [
    `${BEFORE}\\.(?:ssh|aws|azure|npmrc|git-credentials|netrc|pgpass|gnupg)${AFTER}`,
    `${BEFORE}\\.config/gh${AFTER}`,
    `${BEFORE}\\.docker/config\\.json${NAME_END}`,
    `${BEFORE}\\.claude/\\.credentials`,
    // The AI tools' own logins, wherever an account keeps them.
    `${BEFORE}\\.credentials\\.json${NAME_END}`,
    `${BEFORE}(?:\\.codex|profiles/[^/\\s]{1,200})/auth\\.json${NAME_END}`,
    `microsoft/credentials${AFTER}`,
    "(?:google/chrome|microsoft/edge|bravesoftware/brave-browser|chromium|vivaldi|opera software/opera stable)/user data",
    "mozilla/firefox/profiles",
    `${BEFORE}id_(?:rsa|ed25519)`,
    String.raw`(?<=[^/\s"'|;&<>(){},\x60])\.(?:pem|key|pfx)${NAME_END}`,
    `${BEFORE}\\.env(?:[.:](?!(?:example|sample|template|dist)${AFTER})|${AFTER})`,
    // Short names that Windows gives to such files.
    `${BEFORE}(?:env|ssh|aws|azure|npmrc|gitcre|id_rsa|id_ed2)~\\d+`,
  ].join("|"),
  "i",
);

const GIT_DIR_SEGMENT = new RegExp(`${BEFORE}(?:\\.git|git~\\d+)${AFTER}`, "i");

const plain = (text: string): string => text.replace(/[\\/]+(?:\.[\\/]+)*/g, "/");

export const holdsSecret = (text: string): boolean => SECRET.test(plain(text));

export const holdsGitFolder = (text: string): boolean => GIT_DIR_SEGMENT.test(plain(text));

const SECRET_NAMES = [
  ".env",
  ".env.local",
  ".ssh",
  ".aws",
  ".npmrc",
  ".netrc",
  "id_rsa",
  "id_ed25519",
];
const WILDCARD = /\*|\?|\[[^\]]*\]|\$\w+|\$\{\w+\}/;
const PATTERN_MAX = 200;

/** Choices in braces, also nested ones, stand for anything. */
function withoutBraces(word: string): string {
  let open = word;
  for (let depth = 0; depth < 4; depth++) open = open.replace(/(?<!\$)\{[^{}]*\}/g, "*");
  return open;
}

/**
 * What a word with wildcards or variables in it could stand for: "secret" for the name of a file with
 * sign-in details, "history" for that of the repository's folder.
 */
export function couldName(word: string, hidden: boolean): "secret" | "history" | null {
  for (const name of withoutBraces(word).split(/[\\/=:,@]/)) {
    if (!WILDCARD.test(name)) continue;
    const parts = name.split(new RegExp(WILDCARD, "g"));
    // A shell finds names that begin with a dot only when the pattern does; Windows knows no such rule.
    const anyStart = parts[0] === "" && !name.startsWith("$");
    if (parts.join("") === "" || (anyStart && !hidden)) continue;
    if (name.length > PATTERN_MAX) return "secret";
    const literals = parts.map((part) => part.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"));
    const pattern = new RegExp(`^${literals.join(".*")}$`, "i");
    if (SECRET_NAMES.some((secret) => pattern.test(secret))) return "secret";
    if (pattern.test(".git")) return "history";
  }
  return null;
}

/** A variable whose name says that it holds a key. */
const SECRET_VARIABLE =
  /\$\{?[A-Z0-9_]*(?:KEY|TOKEN|SECRET|PASSWORD|PASSWD|CREDENTIAL)|(?:env:|%)\w*(?:key|token|secret|password|passwd|credential)/;

export const readsSecretVariable = (word: string): boolean =>
  SECRET_VARIABLE.test(word.replace(/env:\w+|%\w+%/gi, (match) => match.toLowerCase()));
