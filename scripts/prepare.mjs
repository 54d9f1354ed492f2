// Makes this machine able to run the program: packages, browser, system tools, built files.
// Plain Node.js without dependencies, for it runs before anything is installed.
import { spawnSync } from "node:child_process";
import fs from "node:fs";
import os from "node:os";
import path from "node:path";
import { fileURLToPath } from "node:url";
import { findBrowser } from "./find-browser.mjs";

export const ROOT = path.dirname(path.dirname(fileURLToPath(import.meta.url)));

/** Something that has to be installed by hand; its message is one plain sentence for the user. */
export class Missing extends Error {}

/** Everything that `npm start` needs, each step only when it is due. */
export async function prepare() {
  await once(path.join(ROOT, ".cache", "prepare.lock"), () => {
    installPackages();
    installSystemTools();
    build();
  });
}

/** Installs the packages when those in place are not the ones that package-lock.json names. */
export function installPackages() {
  if (packagesMatch()) return;
  console.log("Installing the packages this program is made of ...");
  const install = ["ci", "--loglevel", "error"]; // its warnings are for those who make the packages
  const npm = process.env.npm_execpath; // the npm that runs this script, also where none is in the path
  const done = npm?.endsWith(".js")
    ? run(process.execPath, [npm, ...install])
    : run("npm", install, { shell: process.platform === "win32" });
  if (!done)
    throw new Missing("Please check the internet connection, then start again: npm has said above what failed."); // prettier-ignore
}

function packagesMatch() {
  const wanted = lockedPackages("package-lock.json");
  const found = lockedPackages("node_modules/.package-lock.json");
  if (!wanted || !found) return false;
  return Object.entries(wanted).every(([place, entry]) => {
    if (!place.startsWith("node_modules/")) return true;
    const installed = found[place];
    if (!installed) return entry.optional === true; // made for another system
    return installed.version === entry.version && installed.integrity === entry.integrity;
  });
}

function lockedPackages(file) {
  try {
    return JSON.parse(fs.readFileSync(path.join(ROOT, file), "utf8")).packages;
  } catch {
    return null; // not installed yet
  }
}

const tools = [
  { name: "git", needs: "git", for: "save points" },
  { name: "zenity", needs: "zenity", for: "choosing folders" },
  { name: "xdg-open", needs: "xdg-utils", for: "opening links and files" },
  { name: "gio", needs: "libglib2.0-bin", for: "the trash" },
];

/**
 * The browser that draws the window, and the tools it leans on. On Debian, as root, what is missing
 * is installed; elsewhere the user is told what to install.
 */
export function installSystemTools() {
  const linux = process.platform === "linux";
  const absent = linux ? tools.filter((tool) => !onPath(tool.name)) : [];
  const display = linux && !hasDisplay() && !onPath("Xvfb");
  const wanted = [
    ...(findBrowser() || !linux ? [] : ["chromium"]),
    ...(display ? ["xvfb"] : []),
    ...absent.map((tool) => tool.needs),
  ];
  if (wanted.length > 0 && process.getuid?.() === 0 && onPath("apt-get")) installWithApt(wanted);

  if (!findBrowser())
    throw new Missing(
      "Please install Microsoft Edge, Google Chrome or Chromium, then start again.",
    );
  if (display && !onPath("Xvfb"))
    throw new Missing("There is no screen here: please install xvfb, then start again.");
  for (const tool of absent)
    if (!onPath(tool.name)) console.log(`Please install ${tool.needs}: ${tool.for} needs it.`);
}

function installWithApt(names) {
  console.log(`Installing ${names.join(", ")} ...`);
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  const install = () => run("apt-get", ["install", "-y", ...names], { env, stdio: "ignore" });
  // The lists of a fresh machine are empty or old.
  if (install()) return;
  run("apt-get", ["update"], { env, stdio: "ignore" });
  install();
}

export function hasDisplay(env = process.env) {
  return Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
}

const sources = ["packages", "src", "renderer", "vite.config.ts", "package-lock.json"];
const outputs = ["dist/main/main.js", "dist/bridge/app.js", "dist/renderer/index.html"];

/** Builds the program when a source is newer than what was built from it. */
export function build() {
  const stamp = path.join(ROOT, "dist", ".built");
  const built = mtime(stamp);
  const whole = outputs.every((file) => mtime(path.join(ROOT, file)) > 0);
  if (whole && sources.every((source) => newest(path.join(ROOT, source)) < built)) return;
  const begun = new Date(); // a source saved while the build runs counts as newer
  const vite = path.join(ROOT, "node_modules/vite/bin/vite.js");
  // Tests build what users start, too: without this they would get the libraries' slow, talkative form.
  const env = { ...process.env, NODE_ENV: "production" };
  if (!run(process.execPath, [vite, "build", "--logLevel", "warn"], { env }))
    throw new Missing("The program could not be built: the reason stands above.");
  fs.writeFileSync(stamp, "");
  fs.utimesSync(stamp, begun, begun);
}

function mtime(file) {
  return fs.statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0;
}

/** Folders count too: their time tells of files that were taken away. */
function newest(place) {
  const stat = fs.statSync(place, { throwIfNoEntry: false });
  if (!stat) return 0;
  if (!stat.isDirectory()) return stat.mtimeMs;
  const inside = fs
    .readdirSync(place)
    .filter((name) => name !== "node_modules" && !/\.test\.tsx?$/.test(name))
    .map((name) => newest(path.join(place, name)));
  return Math.max(stat.mtimeMs, ...inside);
}

function run(command, args, options = {}) {
  return spawnSync(command, args, { cwd: ROOT, stdio: "inherit", ...options }).status === 0;
}

function onPath(command) {
  const folders = (process.env.PATH ?? "").split(path.delimiter).filter(Boolean);
  return folders.some((folder) => fs.existsSync(path.join(folder, command)));
}

/** Two impatient starts must not install or build into the same folder at the same time. */
async function once(lock, work) {
  fs.mkdirSync(path.dirname(lock), { recursive: true });
  while (!take(lock)) await new Promise((resolve) => setTimeout(resolve, 200));
  try {
    return work();
  } finally {
    fs.rmSync(lock, { force: true });
  }
}

function take(lock) {
  try {
    fs.writeFileSync(lock, String(process.pid), { flag: "wx" });
    return true;
  } catch (error) {
    if (error.code !== "EEXIST") throw error;
  }
  try {
    const holder = Number(fs.readFileSync(lock, "utf8"));
    const restarted = mtime(lock) < Date.now() - os.uptime() * 1000; // the number is somebody else's by now
    if (restarted) fs.rmSync(lock, { force: true });
    else if (holder > 0) process.kill(holder, 0);
  } catch (error) {
    if (error.code === "ESRCH") fs.rmSync(lock, { force: true }); // its holder was killed
  }
  return false;
}
