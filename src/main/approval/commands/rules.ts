/** What a command does to the world, told from its program and options. */
import type { ApprovalClass } from "@app/shared/runs/approval-classes";
import { deletionClass } from "./deletion.ts";
import { PACKAGE_MANAGERS, programName } from "./programs.ts";
import { readsSecretVariable } from "../sensitive.ts";
import type { ShellTool } from "./reading.ts";

/**
 * Names are split at single spaces, so a list carried over two strings needs the space at the end
 * of the first one. Without it the last and the next name would melt into one that matches
 * neither.
 */
const set = (names: string): ReadonlySet<string> => new Set(names.split(" "));

const NETWORK_PROGRAMS = set("curl wget invoke-webrequest invoke-restmethod iwr irm");
/**
 * curl and wget are left out because sendsData reads their own options first, and PowerShell's
 * options for them when that is the tool.
 */
const PS_WEB_PROGRAMS = set("invoke-webrequest invoke-restmethod iwr irm");
const INSTALL_SUBCOMMANDS = set("i install add ci");
/** They are there to reach other computers. */
const SSH_LIKE_PROGRAMS = set(
  "ssh sftp ftp telnet nc ncat send-mailmessage gh-pages lftp plink pscp psftp rclone sendmail socat tftp " +
    "cloudflared flyctl heroku localtunnel mutt ngrok surge",
);
/**
 * Naming one of these is not yet a send. isSend also wants the word deploy, push or up, so
 * "netlify deploy" counts and "netlify status" does not.
 */
const HOSTING_PROGRAMS = set(
  "deno eb fly gcloud netlify netlify-cli firebase firebase-tools railway serverless supabase",
);
/** They change the computer itself: its settings, services and timetables. */
const SYSTEM_PROGRAMS = set(
  "bcdedit cipher crontab defaults diskpart launchctl mshta netsh poweroff reboot reg regedit regsvr32 sc schtasks setx shutdown systemctl vssadmin wbadmin wmic",
);
/**
 * The lookahead lets through what merely reads: "stop-service" matches, "get-service" does not.
 * There is no i flag, so the name has to come in lower case.
 */
const SYSTEM_CMDLET =
  /^(?!get-|test-)[a-z]+-(?:computer|disk|executionpolicy|localgroupmember|localuser|mppreference|netfirewallrule|partition|psremoting|recyclebin|scheduledtask|service|volume)$/;
/**
 * changesComputer asks for uninstall, remove or purge as well, so "brew list" is no change to the
 * computer by this set.
 */
const PROGRAM_INSTALLERS = set("apt apt-get brew choco dnf scoop winget");
const GH_FIRST_SAFE = set(
  "help version --version status browse search completion config alias extension auth",
);
const GH_SECOND_SAFE = set("list view status diff checks download clone checkout watch");

/**
 * The value of these options is the next token. A form such as "--git-dir=x" is one token and is
 * passed over like other options. Case matters, so -C and -c are both listed.
 */
const GIT_VALUE_FLAGS = set(
  "-C -c --git-dir --work-tree --namespace --config-env --super-prefix --attr-source",
);

/** The first words decide; whoever gives a program more than that hides something. */
const LATER_MAX = 300;

/**
 * Finds the first word after git that is neither an option nor an option's value. "git -C ../x
 * push" skips -C together with "../x" and gives "push". Null means another program, or git with no
 * subcommand found; callers use a value other than null as proof that the program is git.
 */
export function gitSubcommand(tokens: readonly string[]): string | null {
  if (programName(tokens[0]) !== "git") return null;
  for (let at = 1; at < Math.min(tokens.length, LATER_MAX); at++) {
    const token = tokens[at]!;
    // This step comes on top of the loop's own, so the value is never looked at. Otherwise the
    // folder behind -C would pass for the subcommand.
    if (GIT_VALUE_FLAGS.has(token)) at++;
    else if (!token.startsWith("-")) return token.toLowerCase();
  }
  return null;
}

/**
 * Tells whether a git command can lose commits, references or unsaved changes. Most flags are
 * compared in lower case, but where git gives a capital letter another meaning the words are taken
 * as written: "checkout -b" makes a branch, "checkout -B" resets one that exists.
 */
function isHistory(subcommand: string, written: readonly string[]): boolean {
  const lower = written.map((token) => token.toLowerCase());
  const has = (...flags: readonly string[]): boolean => flags.some((flag) => lower.includes(flag));
  switch (subcommand) {
    case "reset":
    case "rebase":
    case "clean":
    case "filter-branch":
    case "filter-repo":
    case "update-ref":
    case "prune":
    case "read-tree":
    case "checkout-index":
      return true;
    case "gc":
      return lower.some((token) => token.startsWith("--prune"));
    case "reflog":
      return has("expire", "delete");
    case "commit":
      return has("--amend");
    case "checkout":
      return has("--", ".", "-f", "--force") || written.includes("-B");
    case "restore": {
      const staged = written.includes("--staged") || written.includes("-S");
      // Without --staged, restore overwrites files in the working tree. With --staged alone it
      // touches the index and leaves the files, so "restore --staged a.txt" gives false, and
      // adding --worktree makes it true again.
      return !staged || written.includes("--worktree") || written.includes("-W");
    }
    case "switch":
      return has("-f", "--force", "--discard-changes") || written.includes("-C");
    case "branch":
      // A small -d is let through, as git itself refuses to delete an unmerged branch that way. -D
      // and -f drop that check, also within a cluster such as "-rD".
      return written.some((token) => /^-[A-Za-z]*[Df]/.test(token)) || has("--force");
    case "tag":
      return has("-d", "--delete");
    case "stash":
      return has("drop", "clear");
    case "worktree":
      return has("remove") && has("-f", "--force");
    default:
      return false;
  }
}

/**
 * GET and HEAD, in either case and with a quote at each end or none, are the methods that send
 * nothing. A missing method becomes an empty text and so counts as sending.
 */
const methodSends = (method: string | undefined): boolean =>
  !/^(?:get|head)$/i.test((method ?? "").replace(/^["']/, "").replace(/["']$/, ""));

function curlSends(later: readonly string[]): boolean {
  return later.some((token, at) => {
    // curl takes the beginning of a long option for the whole.
    if (/^--(?:da|fo|up|js)/.test(token) || /^-[A-Za-z]*[dFT]/.test(token)) return true;
    // The method may be glued to its option: "--request=HEAD" yields "HEAD", which does not send.
    // When the option stands alone, the last line takes the next word for the method instead.
    const given = /^--req[a-z]*=(.+)$/s.exec(token) ?? /^-[A-Za-z]*X(.+)$/s.exec(token);
    if (given) return methodSends(given[1]);
    return /^(?:--req(?:uest)?|-[A-Za-z]*X)$/.test(token) && methodSends(later[at + 1]);
  });
}

function wgetSends(later: readonly string[]): boolean {
  return later.some((written, at) => {
    const token = written.toLowerCase();
    if (/^--(?:post-data|post-file|body-data|body-file)(?:=|$)/.test(token)) return true;
    if (token === "--method") return methodSends(later[at + 1]);
    return token.startsWith("--method=") && methodSends(token.slice("--method=".length));
  });
}

/** PowerShell takes the beginning of an option's name for the whole. */
function psSendsData(later: readonly string[]): boolean {
  return later.some((token, at) => {
    if (!token.startsWith("-")) return false;
    const colon = token.indexOf(":");
    // A value may follow a colon in the same token: "-Method:Post" is split into "-method" and
    // "Post". Without a colon, the value is the next word.
    const flag = (colon < 0 ? token : token.slice(0, colon)).toLowerCase();
    // A lone "-" is the beginning of every option name and would otherwise count as -Body.
    if (flag.length < 2) return false;
    if (["-body", "-infile", "-form"].some((name) => name.startsWith(flag))) return true;
    return (
      "-method".startsWith(flag) && methodSends(colon < 0 ? later[at + 1] : token.slice(colon + 1))
    );
  });
}

/**
 * After the host and port the address has to end or go on with "/", "?" or "#". So
 * "localhost:3000/a" matches, but "localhost.example" does not.
 */
const THIS_COMPUTER =
  /^(?:https?:\/\/)?(?:localhost|127\.0\.0\.1|\[::1\]|0\.0\.0\.0)(?::\d+)?(?:[/?#]|$)/i;
/** The word behind them is no address. */
const WEB_VALUE =
  /^(?:-[A-Za-z]*[AbcdeFHmoTuwX]|--(?:connect-timeout|cookie|data|data-[a-z]+|form|form-string|header|json|max-time|output|request|retry|user|write-out)|-(?:Body|ContentType|Form|Headers|InFile|Method|OutFile|TimeoutSec))$/;

/** Whether whatever a request sends stays on this computer. */
function staysHere(later: readonly string[]): boolean {
  const others = later.filter(
    (word, at) => !word.startsWith("-") && !WEB_VALUE.test(later[at - 1] ?? ""),
  );
  // For curl, -x names a proxy and -K a file with more options, so the addresses on the line no
  // longer tell where the request goes.
  const otherWay = later.some((word) => /^-[A-Za-z]*[xK]/.test(word));
  // The check on length matters because every() is true for an empty list: a request with no
  // address in sight would pass for a local one.
  return !otherWay && others.length > 0 && others.every((word) => THIS_COMPUTER.test(word));
}

function sendsData(program: string, later: readonly string[], tool: ShellTool): boolean {
  if (staysHere(later)) return false;
  // In Windows PowerShell curl and wget can be aliases of Invoke-WebRequest, so there the options
  // are read both ways and either reading is enough.
  const inPowerShell = tool === "PowerShell" && psSendsData(later);
  if (program === "curl") return curlSends(later) || inPowerShell;
  if (program === "wget") return wgetSends(later) || inPowerShell;
  return PS_WEB_PROGRAMS.has(program) && psSendsData(later);
}

/**
 * Whatever is not listed as harmless counts as sending: "gh pr list" does not, "gh pr create"
 * does. For "gh api" the options decide, since a request with no method and no fields is a GET.
 */
function ghSends(later: readonly string[]): boolean {
  const [first, second] = later.map((token) => token.toLowerCase());
  if (first === undefined || GH_FIRST_SAFE.has(first)) return false;
  if (second !== undefined && GH_SECOND_SAFE.has(second)) return false;
  if (first !== "api") return true;
  return later
    .slice(1)
    .some((token) => /^-[XfF]|^--(?:method|field|raw-field|input)(?:=|$)/.test(token));
}

/**
 * At least two characters must stand before the colon, so that a drive such as "c:/x" is not taken
 * for a host, while "me@host:/srv" is.
 */
const REMOTE_PLACE = /^(?:[\w.-]+@)?[\w.-]{2,}:/;

function isSend(
  program: string,
  subcommand: string | null,
  later: readonly string[],
  tool: ShellTool,
): boolean {
  const lower = later.map((token) => token.toLowerCase());
  const words = lower.filter((token) => !token.startsWith("-"));
  const [first, second] = words;
  const deploys = (word: string | undefined): boolean => word === "deploy" || word === "publish";
  // Git is settled here and never reaches the checks by program name below, because a subcommand
  // exists for git alone.
  if (subcommand !== null)
    return (
      /^(?:push|send-pack|http-push|send-email)$/.test(subcommand) ||
      (/^(?:lfs|subtree|annex|svn)$/.test(subcommand) &&
        /\b(?:push|dcommit)\b/.test(words.join(" ")))
    );
  // Also as the name of the project's own script.
  if (PACKAGE_MANAGERS.has(program))
    return words.some((word) => /^(?:publish|deploy)\b/.test(word));
  if (program === "vercel" || program === "scp" || SSH_LIKE_PROGRAMS.has(program)) return true;
  if (HOSTING_PROGRAMS.has(program)) return words.some((word) => /^(?:deploy|push|up)$/.test(word));
  switch (program) {
    case "wrangler":
      return deploys(first) || (first === "pages" && deploys(second));
    case "docker":
      // words holds no options, so the --push of "docker build --push" has to be looked for in
      // lower.
      return words.includes("push") || lower.includes("--push");
    case "hg":
      return words.includes("push");
    case "aws":
      return words.includes("s3") && words.some((word) => /^(?:cp|sync|mv)$/.test(word));
    case "gh":
      return ghSends(later);
    case "rsync":
      return lower.some((token) => token.startsWith("rsync://") || REMOTE_PLACE.test(token));
    default:
      return sendsData(program, later, tool);
  }
}

function isInstall(program: string, later: readonly string[]): boolean {
  const [first, second, third] = later.map((token) => token.toLowerCase());
  // npx can fetch a package and run it at once, so it needs no further word.
  if (program === "npx") return true;
  if (PACKAGE_MANAGERS.has(program)) return INSTALL_SUBCOMMANDS.has(first ?? "");
  if (program === "pip" || program === "pip3") return first === "install";
  return (
    /^py(?:thon3?)?$/.test(program) && first === "-m" && second === "pip" && third === "install"
  );
}

/** Whether a command shows what is kept in variables and logins. */
function showsSecrets(
  program: string,
  subcommand: string | null,
  later: readonly string[],
): boolean {
  const words = later.map((token) => token.toLowerCase());
  // Also true when nothing follows the program, which is how "env" or "printenv" lists every
  // variable.
  const bare = words.every((token) => token.startsWith("-"));
  if (subcommand === "credential") return true;
  if (program === "gh")
    return (
      /^(?:auth|config)$/.test(words[0] ?? "") && /token|(?:^| )-t(?: |$)/.test(words.join(" "))
    );
  // printenv takes bare names, so each gets a "$" in front to look like the variable that
  // readsSecretVariable is to judge.
  if (program === "printenv") return bare || later.some((name) => readsSecretVariable(`$${name}`));
  if (/^(?:cmdkey|vaultcmd)$/.test(program)) return true;
  if (words.some((token) => /^env:[\\/]?\*?$/.test(token))) return true;
  if (program === "env") return bare;
  return (
    /^(?:set|export|declare|typeset)$/.test(program) && words.every((word) => /^-[px]$/.test(word))
  );
}

/** What else counts for a command. */
export interface Circumstances {
  readonly tool: ShellTool;
  readonly projectRoot: string;
  /** It names a web address somewhere. */
  readonly webAddress: boolean;
  /** It is given the output of another command, or a file's. */
  readonly takesInput: boolean;
}

/** The classes that a command earns by what it is, beginning at its first word. */
export function tokenRules(
  tokens: readonly string[],
  { tool, projectRoot, webAddress, takesInput }: Circumstances,
): readonly ApprovalClass[] {
  const program = programName(tokens[0]);
  // The same bound as in gitSubcommand, so both look at the same stretch of a long command.
  const later = tokens.slice(1, LATER_MAX);
  const subcommand = gitSubcommand(tokens);
  const deleted = deletionClass(program, later, projectRoot, takesInput);
  const classes: ApprovalClass[] = deleted === null ? [] : [deleted];
  if (subcommand !== null && isHistory(subcommand, later)) classes.push("history");
  if (showsSecrets(program, subcommand, later)) classes.push("secret");
  if (isSend(program, subcommand, later, tool)) classes.push("send");
  if (
    (NETWORK_PROGRAMS.has(program) && !webAddress) ||
    program === "gh" ||
    /^(?:fetch|pull|clone)$/.test(subcommand ?? "")
  )
    classes.push("web");
  if (isInstall(program, later)) classes.push("install");
  if (changesComputer(program, subcommand, later)) classes.push("write_out");
  // One command can earn several classes, listed in the order of the checks above, or none at all.
  return classes;
}

/** Its settings, its services, or what is installed on it. */
const changesComputer = (
  program: string,
  subcommand: string | null,
  later: readonly string[],
): boolean =>
  SYSTEM_PROGRAMS.has(program) ||
  SYSTEM_CMDLET.test(program) ||
  (PROGRAM_INSTALLERS.has(program) &&
    later.some((token) => /^(?:uninstall|remove|purge)$/.test(token))) ||
  (subcommand === "config" && later.some((token) => /^--(?:global|system)$/.test(token)));
