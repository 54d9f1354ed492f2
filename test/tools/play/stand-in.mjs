// What the three scripted tools share: their settings, the record of how they were called, and what
// they remember from one run to the next.
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { fileURLToPath } from "node:url";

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

  return {
    args,
    account: { loggedIn: true, ...settings.accounts?.[tool] },
    note,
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
    remember: (id, memory) =>
      writeFileSync(join(state, `${tool}-${id}.json`), JSON.stringify(memory)),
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

/** A login: shows the page's address, then takes a typed code or a moment in the browser for a yes. */
export async function login(tool, address, { waitMs = 2000 } = {}) {
  tool.called("");
  process.stderr.write(`Open this page to sign in: ${address}\n`);
  const typed = new Promise((done) => process.stdin.once("data", done));
  await Promise.race([typed, sleep(waitMs)]);
  print("Login successful.");
  return leave(0);
}
