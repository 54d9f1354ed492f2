import { execFile } from "node:child_process";
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { expect, test } from "vitest";
import { approvalDecision } from "../../src/main/approval/decision.ts";
import { policyCell } from "../../src/main/approval/policy.ts";

/** What commands are made of, and what hides where they begin and end; "¦" stands between two pieces. */
const PIECES = [
  "git push¦git push¦git push¦git pu¦sh¦git¦push¦echo ¦cat ¦eval ¦a=git ¦b=push ¦$a¦$b¦${b#x}",
  "\n¦;¦&&¦||¦|¦&¦(¦)¦{ ¦ }¦'¦'¦\"¦\"¦\\¦\\\n¦\\\\¦#¦ #¦`¦\\`¦''¦~¦*¦!¦=¦-¦\t¦ ¦ ¦x",
  "$(¦$(cat <<'EOF'\n¦$(cat <<EOF\n¦\nEOF\n¦EOF¦<<EOF\n¦<<'EOF'\n¦<<-EOF\n¦\tEOF\n¦<<<¦<(¦>¦2>&1¦&>x",
  "$((1+¦))¦$(date +'¦$(date +%Y¦$(basename \"$a\" x)¦$'¦if true; then ¦; fi¦for a in git; do ¦; done",
].flatMap((row) => row.split("¦"));

/** The same ones every time. */
function randomLines(count: number): readonly string[] {
  // A fixed seed with a xorshift. The seed must not be 0, as the state would then stay 0. Bit
  // operations give signed numbers, so ">>> 0" makes the state unsigned before the remainder is
  // used as an index.
  let state = 20_261_223;
  const below = (limit: number): number => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    return (state >>> 0) % limit;
  };
  const piece = () => PIECES[below(PIECES.length)];
  // below(8) gives 0 to 7, so a line has two to nine pieces.
  return Array.from({ length: count }, () => Array.from({ length: 2 + below(8) }, piece).join(""));
}

/** Runs each line in a shell of its own, and notes those that push. */
const RUN_ALL = `
  number=0
  for line; do
    (export PUSHED="$PWD/pushed/$number"; eval "$line") </dev/null >/dev/null 2>&1
    number=$((number + 1))
  done`;

test.skipIf(process.platform === "win32")(
  "whatever a shell makes of a line, it sends nothing unasked",
  { timeout: 60_000 },
  async () => {
    const context = { projectRoot: "/srv/proj", home: "/home/u", tempDirs: [] };
    const unasked = randomLines(3_000).filter((command) => {
      const { class: risk } = approvalDecision("Bash", { command }, context);
      return command.includes("push") && policyCell(risk, "balanced") === "auto";
    });
    // Without this the test could pass with nothing to run, for instance if the policy asked about
    // each line.
    expect(unasked.length).toBeGreaterThan(100);

    const folder = mkdtempSync(join(tmpdir(), "commands-run-"));
    const [programs, pushed] = [join(folder, "programs"), join(folder, "pushed")];
    mkdirSync(programs);
    mkdirSync(pushed);
    writeFileSync(join(programs, "git"), '#!/bin/sh\n[ "$1" = push ] && : > "$PUSHED"\n');
    chmodSync(join(programs, "git"), 0o755);
    const env = { PATH: programs, HOME: folder };
    await promisify(execFile)("/bin/bash", ["-c", RUN_ALL, "bash", ...unasked], {
      cwd: folder,
      env,
    });
    // The file names are turned back into lines, so a failure shows the commands that pushed.
    expect(readdirSync(pushed).map((number) => unasked[Number(number)])).toEqual([]);
    rmSync(folder, { recursive: true, force: true });
  },
);
