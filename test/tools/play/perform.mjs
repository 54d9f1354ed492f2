// Plays a scenario: really edits files and runs commands, and leaves the telling to the tool's voice.
import { spawn } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, isAbsolute, relative, resolve } from "node:path";
import { leave, print, sleep } from "./stand-in.mjs";

export const isInside = (file) => {
  const way = relative(process.cwd(), resolve(file));
  return !way.startsWith("..") && !isAbsolute(way);
};

const readOrEmpty = (file) => {
  try {
    return readFileSync(file, "utf8");
  } catch {
    return "";
  }
};

/** Like the real tools: a command gets a session of its own, out of reach of a signal to our group. */
function runCommand(command) {
  return new Promise((done) => {
    const child = spawn(command, {
      shell: true,
      detached: true,
      stdio: ["ignore", "pipe", "pipe"],
    });
    let text = "";
    for (const pipe of [child.stdout, child.stderr])
      pipe.setEncoding("utf8").on("data", (part) => (text += part));
    child.on("close", (code) => done({ ok: code === 0, code, text }));
  });
}

/** A server that the AI started and forgot: it holds our output open for `seconds`. */
function leaveChild(seconds) {
  const script = `setTimeout(() => {}, ${seconds * 1000})`;
  const child = spawn(process.execPath, ["-e", script], {
    detached: true,
    stdio: ["ignore", "inherit", "inherit"],
  });
  child.unref();
  return child.pid;
}

/** The last line that says something: the prompt proper stands behind everything the caller adds. */
const lastLine = (prompt) =>
  prompt
    .replace(/\[\[[\w-]+\]\]/g, "")
    .split("\n")
    .findLast((line) => line.trim())
    ?.trim() ?? "";

/**
 * `voice` tells what happens in the tool's own format. `act` answers whether the tool may go on:
 * `{ allow, message }`; `done` tells the outcome.
 */
export async function perform({ tool, steps, prompt, access, voice }) {
  const seen = { result: "", answer: "", outcome: "" };
  const fill = (value) =>
    JSON.parse(
      JSON.stringify(value).replace(/{{(\w+)}}/g, (all, name) => {
        const known = { prompt: lastLine(prompt).slice(0, 200), cwd: process.cwd(), ...seen };
        return JSON.stringify(known[name] ?? all).slice(1, -1);
      }),
    );

  const act = async (deed, effect) => {
    const { allow, message } = await voice.act(deed);
    const outcome = allow ? await effect() : { ok: false, refused: true, text: message };
    seen.result = outcome.text.trim();
    seen.outcome = allow ? "allowed" : "refused";
    voice.done(deed, outcome);
  };

  for (const raw of steps) {
    if (raw.when && raw.when !== access && raw.when !== seen.outcome) continue;
    const step = fill(raw);
    if (step.wait !== undefined) await sleep(step.wait);
    if (step.think !== undefined) voice.think(step.think);
    if (step.say !== undefined) voice.say(step.say);
    if (step.todo) voice.todo(step.todo);
    if (step.limits) voice.limits?.(step.limits);
    if (step.compact) voice.compact();
    if (step.print !== undefined) print(step.print);
    if (step.warn !== undefined) process.stderr.write(`${step.warn}\n`);
    if (step.read !== undefined)
      await act({ kind: "read", file: resolve(step.read) }, () => {
        const text = readOrEmpty(step.read);
        return { ok: text !== "", text: text || "File does not exist." };
      });
    if (step.write !== undefined) {
      const file = resolve(step.write);
      const text = (step.append ? readOrEmpty(file) : "") + (step.text ?? "");
      await act({ kind: "write", file, text }, () => {
        mkdirSync(dirname(file), { recursive: true });
        writeFileSync(file, text);
        return { ok: true, text: `Wrote ${step.write}` };
      });
    }
    if (step.run !== undefined)
      await act({ kind: "run", command: step.run, why: step.why }, () => runCommand(step.run));
    if (step.fetch !== undefined)
      await act({ kind: "fetch", url: step.fetch }, () => ({ ok: true, text: "A page." }));
    if (step.search !== undefined)
      await act({ kind: "search", query: step.search }, () => ({ ok: true, text: "Some pages." }));
    if (step.ask !== undefined) {
      const { allow, text } = await voice.ask(step.ask, step.options ?? ["Yes", "No"]);
      Object.assign(seen, { answer: text, result: text, outcome: allow ? "allowed" : "refused" });
    }
    if (step.plan !== undefined) {
      const { allow, text } = await voice.plan(step.plan);
      Object.assign(seen, { result: text, outcome: allow ? "approved" : "refused" });
    }
    if (step.leave !== undefined) tool.note({ left: leaveChild(step.leave) });
    if (step.background !== undefined) voice.background?.(step.background);
    if (step.fail) return voice.fail(step.fail, step.resets);
    if (step.crash !== undefined) return leave(step.crash);
    if (step.hang) return hang();
    if (step.linger) {
      await voice.finish(step.structured, { stay: true });
      return hang();
    }
    if (step.structured !== undefined) return voice.finish(step.structured);
  }
  return voice.finish();
}

/** Deaf to every polite signal, for ever. */
function hang() {
  for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"]) process.on(signal, () => {});
  setInterval(() => {}, 1 << 30);
  return new Promise(() => {});
}
