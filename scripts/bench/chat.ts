/**
 * From "chat.send" to the tool's first word, beside starting the same tool by hand, in a project of
 * 10,000 files. In between lie the save point, the prompt and all that makes a run safe; the goal is
 * at most 150 ms for them.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { chmodSync, mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { startProgram } from "../../test/chat/program.ts";

const FOLDERS = 100;
const FILES = 100;
const ROUNDS = 15;

/** Says its first word at once, and its last one when it has heard the prompt. */
const TOOL = `#!/usr/bin/env node
const say = (event) => process.stdout.write(JSON.stringify(event) + "\\n");
const session_id = "0199a213-81c0-7800-8aa1-bbab2a035a53";
say({ type: "system", subtype: "init", session_id, model: "opus" });
process.stdin.resume().on("end", () => {
  say({ type: "result", subtype: "success", is_error: false, result: "Xong.", session_id });
});
`;

const median = (times: readonly number[]) =>
  times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]!;

async function byHand(tool: string, cwd: string): Promise<number> {
  const begun = performance.now();
  const { PATH } = process.env;
  const stdio = ["pipe", "pipe", "ignore"] as const;
  const child = spawn(tool, ["-p"], { cwd, env: { PATH }, stdio: [...stdio] });
  child.stdin.end("Chào");
  await once(child.stdout, "data");
  const time = performance.now() - begun;
  await once(child, "exit");
  return time;
}

const root = realpathSync.native(mkdtempSync(path.join(tmpdir(), "bench-chat-")));
const tool = path.join(root, "tools", "claude");
mkdirSync(path.dirname(tool));
writeFileSync(tool, TOOL);
chmodSync(tool, 0o755);
const program = await startProgram(root);
try {
  const { project } = await program.ask("projects.createFolder", { name: "Lớn" });
  for (let folder = 0; folder < FOLDERS; folder++) {
    mkdirSync(path.join(project.path, `${folder}`));
    for (let file = 0; file < FILES; file++)
      writeFileSync(path.join(project.path, `${folder}`, `${file}.md`), `Món ${folder}.${file}\n`);
  }

  /** Milliseconds to the run's first event. */
  async function throughChat(): Promise<number> {
    const begun = performance.now();
    const { runId } = await program.ask("chat.send", {
      projectId: project.id,
      profileId: "claude:default",
      text: "Chào",
      attachments: [],
    });
    await program.event((event) => event.kind === "run" && event.runId === runId);
    const time = performance.now() - begun;
    await program.ended(runId);
    await program.idle();
    return time;
  }

  const first = await throughChat();
  const alone: number[] = [];
  const ours: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    alone.push(await byHand(tool, project.path));
    ours.push(await throughChat());
  }
  const more = median(ours) - median(alone);
  console.log(
    `chat: the tool's first word comes ${more.toFixed(0)} ms later than when started by hand ` +
      `(${median(ours).toFixed(0)} beside ${median(alone).toFixed(0)} ms; goal at most 150 more); ` +
      `${first.toFixed(0)} ms for the first message, which saves ${FOLDERS * FILES} files`,
  );
} finally {
  await program.close();
  rmSync(root, { recursive: true, force: true, maxRetries: 5 });
}
