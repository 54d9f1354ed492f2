// What the three scripted tools share: their settings, the record of how they were called, and what
// they remember from one run to the next.
import { createHash, randomUUID } from "node:crypto";
import { appendFileSync, existsSync, mkdirSync, readFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { writeWhole } from "../write-whole.mjs";

const HERE = dirname(fileURLToPath(import.meta.url));
const COMMON = join(HERE, "..", "scenarios.json");
const CACHE = join(HERE, "..", "..", "..", ".cache", "scripted-tools");

const readJson = (file) => JSON.parse(readFileSync(file, "utf8"));

/** Variables whose values say which account a tool was started for; of all others only the name is kept. */
const TOLD = ["CLAUDE_CONFIG_DIR", "CODEX_HOME", "HOME", "USERPROFILE"];

/** One call of one tool, from the folder its program lies in. */
export function standIn(tool, folder) {
  const file = join(folder, "stand-in.json");
  const settings = existsSync(file) ? readJson(file) : {};
  const state = resolve(folder, settings.state ?? CACHE);
  mkdirSync(state, { recursive: true });
  const calls = join(state, "calls.jsonl");
  const note = (entry) =>
    appendFileSync(calls, `${JSON.stringify({ tool, pid: process.pid, ...entry })}\n`);
  const args = process.argv.slice(2);
  const scenarios = () => ({ ...readJson(COMMON), ...settings.scenarios });

  // Each account folder has a login and a usage of its own; what is known of them lies outside it.
  const home = process.env.CLAUDE_CONFIG_DIR ?? process.env.CODEX_HOME ?? "";
  const accountId = createHash("sha256").update(home).digest("hex").slice(0, 12);
  const accountFile = join(state, `${tool}-account-${accountId}.json`);
  const account = {
    loggedIn: true,
    ...settings.accounts?.[tool],
    ...(existsSync(accountFile) && readJson(accountFile)),
  };

  return {
    args,
    account,
    note,
    /** Changes the account of this folder for good. */
    keep(change) {
      Object.assign(account, change);
      writeWhole(accountFile, JSON.stringify(account));
    },
    /** One more run uses up a little of both windows; a window that is full begins anew. */
    spend(usedBefore) {
      const [fiveHour, weekly] = account.used ?? usedBefore;
      this.keep({ used: [(fiveHour + 5) % 100, (weekly + 1) % 100] });
      return account.used;
    },
    /** Where the stand-in for the sign-in pages leaves who has signed in; null when there is none. */
    signIns: settings.signInPage ? join(state, "sign-ins") : null,
    /** Written once the input is known, so that one line holds the whole call. */
    called(stdin) {
      const env = Object.fromEntries(TOLD.map((name) => [name, process.env[name]]));
      note({ call: args, cwd: process.cwd(), env, variables: Object.keys(process.env), stdin });
    },
    /** The steps that the last `[[name]]` of the prompt asks for. */
    scenario(prompt) {
      const name = [...prompt.matchAll(/\[\[([\w-]+)\]\]/g)].at(-1)?.[1] ?? "default";
      return scenarios()[name] ?? [{ say: `There is no scenario "${name}".` }];
    },
    /** What a conversation has used so far; null for one that was never held. */
    recall(id) {
      const memory = join(state, `${tool}-${id}.json`);
      return existsSync(memory) ? readJson(memory) : null;
    },
    remember: (id, memory) => writeWhole(join(state, `${tool}-${id}.json`), JSON.stringify(memory)),
  };
}

export async function readInput() {
  let text = "";
  process.stdin.setEncoding("utf8");
  for await (const part of process.stdin) text += part;
  return text;
}

export const print = (record) =>
  process.stdout.write(`${typeof record === "string" ? record : JSON.stringify(record)}\n`);

/** Ends the process once everything printed has left it. */
export function leave(code) {
  process.exitCode = code;
  process.stdout.write("", () => process.stderr.write("", () => process.exit(code)));
  return new Promise(() => {});
}

export const sleep = (ms) => new Promise((done) => setTimeout(done, ms));

/** The values behind `--name`, of arguments written as "--name value" or "--name=value". */
export function valueOf(args, ...names) {
  for (const [at, arg] of args.entries()) {
    if (names.includes(arg)) return args[at + 1];
    const glued = names.find((name) => arg.startsWith(`${name}=`));
    if (glued) return arg.slice(glued.length + 1);
  }
  return undefined;
}

/**
 * A login: shows the page's address, and the account is logged in after a typed code or a moment. Where a
 * stand-in for the page is there, it says who signed in, by the address's secret part or by the code;
 * `keepLogin` then writes the files in which the real tool names the account.
 */
export async function login(tool, address, { code, keepLogin } = {}) {
  const { account, signIns } = tool;
  const secret = randomUUID();
  tool.called("");
  process.stderr.write(`Open this page to sign in: ${address}&state=${secret}\n`);
  if (code) process.stderr.write(`and enter this one-time code: ${code}\n`);
  const typed = new Promise((done) =>
    process.stdin.once("data", (data) => done(String(data).trim())),
  );
  if (signIns === null) {
    await Promise.race([typed, sleep(account.waitMs ?? 2000)]);
    tool.keep({ loggedIn: true });
  } else {
    const signIn = await Promise.race([
      signedIn(signIns, code ?? secret),
      typed.then((text) => signedIn(signIns, text, 1)),
    ]);
    if (!signIn?.email) {
      process.stderr.write("Login failed.\n");
      return leave(1);
    }
    tool.keep({ loggedIn: true, email: signIn.email, tells: true });
    keepLogin?.(signIn.email);
  }
  print("Login successful.");
  return leave(0);
}

/** Waits for the page's word about this login; `tries` bounds it for a code that must be known already. */
async function signedIn(folder, name, tries = Infinity) {
  const file = join(folder, `${createHash("sha256").update(name).digest("hex")}.json`);
  for (let left = tries; left > 0; left--) {
    if (existsSync(file)) return readJson(file);
    await sleep(50);
  }
  return null;
}

/** Writes a file of the tool's own, with its folders. */
export function writeOwn(file, text) {
  mkdirSync(dirname(file), { recursive: true });
  writeWhole(file, text);
}
