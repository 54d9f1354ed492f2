/*
 * Builds the full text that a run is given, with the user's request at the very end.
 * completePrompt wraps withMemory as a step, which gathers the preamble, the lines for the tool,
 * the lead note, rules, memory and company text one after another. A source that throws is logged
 * and its part left out. Gathering can also write: for an edit run without a memoryRoot,
 * preambleOf brings the brand voice in the folder's instruction files up to date.
 */
import { applyBrandVoiceSection, VOICE_FILES } from "@app/core/prompt/brand-voice";
import { withCompassLine } from "@app/core/prompt/company-block";
import { buildPreamble, cleanProjectRules } from "@app/core/prompt/preamble";
import { relativeToProject } from "@app/core/files/project-paths";
import { buildMemoryBlock } from "@app/core/memory/memory-block";
import type { FileStore } from "@app/core/files/file-store";
import type { EventLog } from "@app/shared/log";
import type { RunOptions } from "@app/shared/runs/adapter";
import { findRunMode } from "@app/shared/runs/run-modes";
import { errorCode } from "../../../log/error-code.ts";
import { errorName } from "../../../log/error-name.ts";
import type { RunStep } from "./run-steps.ts";

/**
 * For Claude runs that may edit. The fallback is needed because claudeArgs denies the question
 * tool when no approval bridge is open.
 */
export const ASK_LINE =
  "If you need an answer from the user, ask it with the AskUserQuestion tool (short questions, 2 to 4 options each); if that tool is not available, write the question in your reply in plain words.";
/**
 * For read-only Claude runs, where the question tool is denied, and for every Codex run.
 */
export const QUESTION_LINE =
  "If you need an answer from the user, write the question in your reply in plain words; do not use a question tool.";
/**
 * For plan modes of Codex and Antigravity. Claude gets no such line.
 */
export const PLAN_LINE =
  "Plan only: read what you need, change no file and run nothing that writes. End your reply with the plan as numbered steps; the user approves it before any change.";
export const DESCRIPTION_LINE =
  "When you run a shell command, write its description in the user's language, in a few plain words a non-programmer understands, saying what the command is for.";

/**
 * Sources may answer at once or later; every use awaits them.
 */
type Text = string | Promise<string>;

/** What the program tells every run. */
export interface ProgramSources {
  readonly appFolder: string;
  readonly memory: { readonly files: FileStore };
  /**
   * A function, like the compass line and brand voice, so that each run reads the text as it is
   * then.
   */
  readonly companyBlock?: () => Text;
  readonly compassLine?: () => Text;
  readonly preamble: { readonly language: string; readonly brandVoice: () => Text };
  readonly log: EventLog;
}

/** What one run is told of its own part. */
export interface RunSources {
  /**
   * Null and an empty note count the same, and both leave the rules block out.
   */
  readonly leadNote?: string | null;
  /** Only told along with a lead note. */
  readonly rulesBlock?: () => Text;
}

interface Sources extends ProgramSources, RunSources {
  /**
   * The folder whose memory and project rules count; the run's own when absent. Setting it also
   * keeps the run from writing the voice files.
   */
  readonly memoryRoot?: string;
}

/** Puts what the run has to know before its own request. */
export const completePrompt =
  (program: ProgramSources, own: RunSources & Pick<Sources, "memoryRoot">): RunStep =>
  async (options) => ({ ...options, prompt: await withMemory(options, { ...program, ...own }) });

/** The whole prompt of a run. A part that cannot be had is left out: it must not stop the run. */
async function withMemory(options: RunOptions, sources: Sources): Promise<string> {
  // Before any source is read, so such a run leaves the voice files alone too.
  if (options.verbatim) return options.prompt;
  const {
    appFolder,
    log,
    memory: { files },
  } = sources;
  const { cwd } = options;
  const root = sources.memoryRoot ?? cwd;
  const leadNote = sources.leadNote ?? "";
  // Takes a function and not a promise, so that a part that throws at once is caught like one that
  // rejects. An empty string is what the filter below removes.
  const attempt = async (event: string, part: () => Text): Promise<string> => {
    try {
      return await part();
    } catch (error) {
      log.warn(event, { name: errorName(error) });
      return "";
    }
  };
  const memory = await attempt("headless.memory_block_failed", () =>
    buildMemoryBlock({ root, appFolder }, { files }),
  );
  // Without a lead note the rules are not even fetched.
  const rules =
    leadNote && sources.rulesBlock
      ? await attempt("headless.rules_block_failed", sources.rulesBlock)
      : "";
  const companyFailed = "headless.company_block_failed";
  // Fetched apart from the compass line, so that one failing does not cost the other, though both
  // log the same event.
  const company = await attempt(companyFailed, () => sources.companyBlock?.() ?? "");
  const compass = await attempt(companyFailed, () => sources.compassLine?.() ?? "");
  // Parts are parted by a blank line, and empty ones go first so that they leave no gap. The
  // request joins after the filter and so stays last even when it is empty. With only a preamble
  // and memory to tell, the result is preamble, memory, request.
  const prompt = [
    await preambleOf(options, sources),
    ...toolLines(options),
    leadNote,
    rules.trimEnd(),
    memory.trimEnd(),
    withCompassLine(company.trimEnd(), compass).trimEnd(),
  ]
    .filter((part) => part !== "")
    .concat(options.prompt)
    .join("\n\n");
  if (options.role === "builder") return prompt;
  // Covers the whole text, the request included: first for the working folder, then for the memory
  // root. The two differ only when a memoryRoot is given.
  return relativeToProject(relativeToProject(prompt, cwd), root);
}

function toolLines({ provider, access, runMode }: RunOptions): readonly string[] {
  if (provider === "claude")
    return [access === "edit" ? ASK_LINE : QUESTION_LINE, DESCRIPTION_LINE];
  // Antigravity gets no question line, and outside a plan mode no line at all.
  return [
    ...(provider === "codex" ? [QUESTION_LINE] : []),
    ...(findRunMode(provider, runMode)?.plan ? [PLAN_LINE] : []),
  ];
}

async function preambleOf(options: RunOptions, sources: Sources): Promise<string> {
  const { preamble, memoryRoot, log } = sources;
  const root = memoryRoot ?? options.cwd;
  // Null means that the voice could not be read, while an empty string is a voice that is really
  // empty. Only the second may reach the files.
  let voice: string | null = null;
  try {
    voice = await preamble.brandVoice();
  } catch (error) {
    log.warn("headless.brand_voice_failed", { name: errorName(error) });
  }
  // Read before the voice files are written, so the prompt holds the rules as the run found them.
  const projectRules = await readProjectRules(root, sources);
  // A voice that cannot be read now is not one that was taken back: the files keep theirs.
  if (voice !== null && options.access === "edit" && memoryRoot === undefined)
    await syncVoiceFiles(root, voice, sources);
  return buildPreamble({ language: preamble.language, brandVoice: voice ?? "", projectRules });
}

/** The first instruction file that says anything of its own. */
async function readProjectRules(
  root: string,
  { memory: { files }, log }: ProgramSources,
): Promise<string> {
  // The order of VOICE_FILES decides. A file that is absent, fails to read or has nothing left
  // after cleaning gives way to the next.
  for (const name of VOICE_FILES)
    try {
      const text = await files.readText(files.join(root, name));
      // Cleaning serves only as the test here; the text is returned as it was read.
      if (text !== null && cleanProjectRules(text) !== "") return text;
    } catch (error) {
      log.warn("headless.project_rules_failed", { name, code: errorCode(error) });
    }
  return "";
}

/** Keeps the brand voice where the AI tools read it by themselves. */
async function syncVoiceFiles(
  root: string,
  voice: string,
  { memory: { files }, log }: ProgramSources,
): Promise<void> {
  // Each file has its own try, so one that fails does not keep the voice from the others.
  for (const name of VOICE_FILES)
    try {
      const file = files.join(root, name);
      const old = await files.readText(file);
      const text = applyBrandVoiceSection(old, voice);
      // Comes before the encoding check, so an unreadable file that needs no change raises no
      // warning and is not touched.
      if (text === null || text === old) continue;
      // In another encoding: written back, it would lose what could not be read.
      if (old?.includes("\ufffd")) throw new TypeError("not_utf8");
      await files.writeText(file, text);
    } catch (error) {
      // The encoding error thrown above ends here as well: the file keeps its text and the run
      // goes on.
      log.warn("headless.brand_voice_file_failed", { name: errorName(error) });
    }
}
