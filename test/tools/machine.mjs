// A computer of its own for the road from nothing to a working AI: a home folder, and a PATH from which git,
// the script runtime, Python and the AI tools are missing until somebody installs them.
import {
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { startWebPages } from "./web-pages.mjs";

const HERE = fileURLToPath(new URL(".", import.meta.url));
const MISSING = /^(?:git|node|npm|npx|corepack|python|pip|pyenv|claude|codex|agy|xdg-open)/;
const AI_TOOLS = ["claude", "codex", "agy"];

const onPath = (name) =>
  process.env.PATH.split(delimiter)
    .map((folder) => join(folder, name))
    .find(existsSync);

/** `env` makes any program live on this computer; `opened` tells which pages it has opened. */
export async function startMachine(folder, { openReally = false, scenarios = {} } = {}) {
  const [bin, home, state] = ["bin", "home", "state"].map((name) => join(folder, name));
  for (const each of [bin, home, state]) mkdirSync(each, { recursive: true });
  for (const place of process.env.PATH.split(delimiter).filter(existsSync))
    for (const name of readdirSync(place))
      if (!MISSING.test(name) && !existsSync(join(bin, name)))
        try {
          symlinkSync(join(place, name), join(bin, name));
        } catch {
          // a link that leads nowhere, which was there before
        }
  const loggedOut = Object.fromEntries(AI_TOOLS.map((tool) => [tool, { loggedIn: false }]));
  const settings = { state, signInPage: true, accounts: loggedOut, scenarios };
  writeFileSync(join(bin, "stand-in.json"), JSON.stringify(settings));
  writeFileSync(join(bin, "package.json"), '{ "type": "commonjs" }'); // whatever stands in the folders above

  const program = (name, script) =>
    writeFileSync(join(bin, name), `#!${process.execPath}\n${script}\n`, { mode: 0o755 });
  /** A program that is there already, with a version that is new enough. */
  const renewed = (name, real, version) =>
    writeFileSync(
      join(bin, name),
      `#!/bin/sh\n[ "$1" = --version ] && echo "${version}" && exit\nexec "${real}" "$@"\n`,
      { mode: 0o755 },
    );

  const install = (name) => {
    if (AI_TOOLS.includes(name)) {
      const script = JSON.stringify(join(HERE, "play", `${name}.mjs`));
      program(name, `void import(${script}).then(({ play }) => play(__dirname));`);
    } else if (name === "node") renewed("node", process.execPath, "v24.11.0");
    else if (name === "python")
      renewed("python3", onPath("python3") ?? "/bin/false", "Python 3.13.2");
    else if (name === "git" && !existsSync(join(bin, "git")))
      symlinkSync(onPath("git"), join(bin, "git"));
  };

  const web = await startWebPages({ signIns: join(state, "sign-ins"), install });
  const record = join(state, "opened.txt");
  const browser = openReally ? onPath("xdg-open") : undefined;
  const place = JSON.stringify(web.placeOf(""));
  program(
    "xdg-open",
    `const url = process.argv[2];
require("node:fs").appendFileSync(${JSON.stringify(record)}, url + "\\n");
const place = ${place} + encodeURIComponent(url);
const browser = ${JSON.stringify(browser ?? null)};
if (browser) require("node:child_process").spawn(browser, [place], { detached: true, stdio: "ignore" }).on("error", () => {}).unref();`,
  );

  return {
    home,
    state,
    env: { ...process.env, PATH: bin, HOME: home },
    install,
    placeOf: web.placeOf,
    openedFile: record,
    opened: () =>
      existsSync(record) ? readFileSync(record, "utf8").split("\n").filter(Boolean) : [],
    stop: web.stop,
  };
}
