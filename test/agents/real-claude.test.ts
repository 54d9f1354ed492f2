/**
 * The real Claude Code under a profile and a safety preset, against a small model server on the
 * loopback address. It runs wherever CLAUDE names the program (see `scripts/real-tools.mjs`).
 */
import { spawn } from "node:child_process";
import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { createWorld } from "../adapters/world.ts";
import type { World } from "../adapters/world.ts";
import { createStack, saidIn } from "./stack.ts";
import type { Stack, User } from "./stack.ts";

const { CLAUDE } = process.env;

// An unset or empty CLAUDE skips the whole group, which is why the `!` on it further down holds.
describe.skipIf(!CLAUDE)("the real Claude Code", () => {
  let server: ChildProcess;
  let url = "";
  let programs = "";
  let world: World;
  let stack: Stack;

  beforeAll(async () => {
    programs = mkdtempSync(join(tmpdir(), "real-claude-"));
    // The adapters look for a program called `claude`, so the link gives it that name whatever the
    // real file is called. The folder holds nothing else.
    symlinkSync(CLAUDE!, join(programs, "claude"));
    const folder = join(import.meta.dirname, "..", "adapters", "model-servers");
    const args = [join(folder, "messages-api.mjs"), join(folder, "claude.json")];
    const started = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
    server = started;
    // The first output of the server is taken as its address. Waiting for it here means that `url`
    // is filled before `settle` writes it into the settings.
    const [line] = (await once(started.stdout, "data")) as [Buffer];
    url = line.toString().trim();
  });
  afterAll(() => {
    server.kill();
    rmSync(programs, { recursive: true, force: true });
  });

  beforeEach(async () => {
    world = createWorld({}, { programs });
    const folder = world.home("claude");
    // HOME leads into the world's folder, which keeps the home of whoever runs the tests out of
    // play. The key is a mere word, as the requests go to the local server.
    const env = { HOME: world.root, CLAUDE_CONFIG_DIR: folder, ANTHROPIC_API_KEY: "placeholder" };
    // Has the same id as the default account and so replaces it; runs that name the profile
    // `claude` get this one.
    world.addAccount({ id: "claude", provider: "claude", mode: "apiKey", env });
    // Needs the world made above, since it writes into its account folder. The constant is defined
    // further down, which works because hooks run only after the whole group has been read.
    settle({});
    stack = await createStack(world);
  });
  afterEach(async () => {
    // The stack works inside the world's folder, so it has to be closed before that folder is
    // deleted.
    await stack.close();
    world.remove();
  });

  /** The user's own settings of the tool. */
  const settle = (settings: object): void => {
    const env = {
      ANTHROPIC_BASE_URL: url,
      CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: "1",
      DISABLE_AUTOUPDATER: "1",
      IS_SANDBOX: "1",
    };
    writeFileSync(
      join(world.home("claude"), "settings.json"),
      JSON.stringify({ ...settings, env }),
    );
  };
  const inProject = (file: string) => existsSync(join(world.project, file));
  const manual = { runMode: "manual" } as const;

  test("a step waits for the user, who allows it, refuses it, or has done so for good", async () => {
    const refuse: User = () => ({ allow: false, message: "Để sau" });
    const refused = await stack.run("claude", "[[work]] x", refuse, manual);
    // Two questions show that the program went on to its second step after the first was refused.
    expect(stack.asked.map(({ tool, class: risk }) => [tool, risk])).toEqual([
      ["Write", "inside"],
      ["Bash", "write_out"],
    ]);
    // The refusal's message has to turn up in what the run says, which proves that it got through
    // to the program.
    expect([inProject("note.txt"), saidIn(refused)]).toEqual([
      false,
      expect.stringContaining("Để sau"),
    ]);

    // Returning null leaves the question open; the answer follows through the registry a second
    // later, so the step really has to wait. Only `Write` is remembered.
    const slowly: User = ({ requestId, tool }) => {
      const remember = tool === "Write";
      setTimeout(() => void stack.registry.answer(requestId, true, { remember }), 1_000);
      return null;
    };
    await stack.run("claude", "[[work]] x", slowly, manual);
    expect([inProject("note.txt"), inProject("made.txt")]).toEqual([true, true]);
    await stack.run("claude", "[[work]] x", refuse, manual);
    // The list covers all three runs: two questions, two more, then one. In the last run `Write`
    // passes by the remembered rule and `Bash` asks again.
    expect(stack.asked.map(({ tool }) => tool)).toEqual(["Write", "Bash", "Write", "Bash", "Bash"]);
  });

  test("a run that only reads writes nothing, whatever the user's settings allow", async () => {
    // Replaces the empty settings from `beforeEach` before the run starts, with ones that would
    // let both steps through.
    settle({ permissions: { defaultMode: "acceptEdits", allow: ["Write", "Bash(touch *)"] } });
    const more = { access: "read-only" } as const;
    const events = await stack.run("claude", "[[reader]] x", () => ({ allow: true }), more);
    expect(events.at(-1)).toMatchObject({ status: "success" });
    // The user would have said yes, so the empty list matters: the steps were stopped without a
    // question, not by a refusal.
    expect([inProject("b.txt"), inProject("c.txt"), stack.asked]).toEqual([false, false, []]);
  });
});
