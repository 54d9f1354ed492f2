import type { ApprovalClass } from "@app/shared/runs/approval-classes";
import { isToolSettings } from "../folders.ts";
import type { Place, PolicyContext } from "../folders.ts";
import { strongest } from "../policy.ts";
import { couldName, holdsGitFolder, holdsSecret, readsSecretVariable } from "../sensitive.ts";
import { isDeleter } from "./deletion.ts";
import { foldersOf, fromProject, shellPlaces } from "./places.ts";
import {
  READ_PROGRAMS,
  cleanTokens,
  hidesProgram,
  isInlineEval,
  isWrapped,
  prefixOf,
  programName,
  readableTokens,
  wordsOf,
} from "./programs.ts";
import { splitCommand } from "./reading.ts";
import type { ShellSegment, ShellTool } from "./reading.ts";
import { tokenRules } from "./rules.ts";
import type { Circumstances } from "./rules.ts";
import { feedsOthers, namingWords } from "./words.ts";
import { urlClass } from "../web-addresses.ts";

/** One command of a shell line, as rules are held against it. */
export interface SegmentView {
  readonly tokens: readonly string[];
  readonly class: ApprovalClass;
  /**
   * Sends its output to a file outside the project, or deletes there. Whoever has allowed the program for
   * good has not thought of that.
   */
  readonly losesFiles: boolean;
}

export interface CommandJudgement {
  readonly class: ApprovalClass;
  readonly inside: boolean;
  readonly segments: readonly SegmentView[] | null;
  /** The beginning that could stand for commands like this one; null when none can. */
  readonly prefix: string | null;
}

/** How many words may hide the command that really runs. Nobody can judge a longer one. */
const HIDDEN_MAX = 2_000;
/** In characters. Judging must not hold up the program either. */
const COMMAND_MAX = 100_000;

export function judgeCommand(
  command: string,
  tool: ShellTool,
  context: PolicyContext,
): CommandJudgement {
  if (command.length > COMMAND_MAX)
    return { class: "unknown", inside: false, segments: null, prefix: null };
  const segments = splitCommand(command, tool);
  if (!segments || segments.some((segment) => isUnreadable(segment, tool))) {
    const { projectRoot } = context;
    const webAddress = urlClass(command) !== null;
    const hidden = hiddenRules(command, { tool, projectRoot, webAddress, takesInput: false });
    return {
      class: strongest([...namedClasses([command], tool), ...hidden, "write_out"]),
      inside: false,
      segments: null,
      prefix: null,
    };
  }
  const feeds = feedsOthers(segments);
  const folders = foldersOf(segments, context);
  const judged = segments.map((segment, at) => {
    const words = namingWords(segment, tool, feeds[at]!);
    const fromRoot = words.map((word) => fromProject(word, folders[at]!, context));
    return classifySegment(segment, fromRoot, tool, context);
  });
  const leaves = judged.some(({ tokens, inside }) => changesFolder(tokens) && !inside);
  const views = judged.map(({ tokens, class: risk, places, outputs }): SegmentView => ({
    tokens,
    class: risk,
    losesFiles:
      outputs.some((place) => leaves || place === "outside") ||
      (isDeleter(programName(tokens[0])) && (leaves || places.includes("outside"))),
  }));
  const [only] = views;
  const offers = only && views.length === 1 && !only.losesFiles && !judged[0]!.wrapped;
  return {
    class: strongest(views.map((view) => view.class)),
    inside: judged.every((segment) => segment.inside),
    segments: views,
    prefix: offers ? prefixOf(only.tokens) : null,
  };
}

function isUnreadable(segment: ShellSegment, tool: ShellTool): boolean {
  const tokens = cleanTokens(segment.tokens);
  if (isInlineEval(tokens) || hidesProgram(segment, tool)) return true;
  if (!isWrapped(tokens, segment.tokens)) return false;
  const readable = readableTokens(tokens);
  return (
    readable.length > HIDDEN_MAX ||
    readable.some((_token, at) => at > 0 && isInlineEval(readable.slice(at, at + HIDDEN_MAX)))
  );
}

/** A connection that Bash opens as a file, or a call by which PowerShell sends. */
const SENDING_CALL =
  /\/dev\/(?:tcp|udp)\/|\.(?:upload(?:data|file|string|values)|(?:post|put|send)async)\b/i;

/** What the words name, whoever reads them. */
function namedClasses(named: readonly string[], tool: ShellTool): readonly ApprovalClass[] {
  // Bash drops a backslash that it has no use for: "\.e\nv" is ".env".
  const words = named.flatMap((word) =>
    tool === "Bash" && word.includes("\\") ? [word, word.replaceAll("\\", "")] : [word],
  );
  const text = words.join(" ");
  const risks = words.map((word) => couldName(word, tool === "PowerShell"));
  const address = urlClass(text);
  return [
    ...(SENDING_CALL.test(text) ? (["send"] as const) : []),
    ...(holdsSecret(text) || words.some(readsSecretVariable) ? (["secret"] as const) : []),
    ...(holdsGitFolder(text) ? (["history"] as const) : []),
    ...risks.filter((risk) => risk !== null),
    ...(address === null ? [] : [address]),
  ];
}

const changesFolder = ([program]: readonly string[]): boolean =>
  /^(?:cd|chdir|pushd|popd|set-location|sl)$/.test(programName(program));

/** Without a folder, `cd` goes to the home folder, and every later name means a file there. */
const goesElsewhere = (tokens: readonly string[]): boolean => {
  const words = tokens.slice(1);
  return changesFolder(tokens) && (words[0] === "-" || words.every((word) => word.startsWith("-")));
};

/** Where the files lie that take a command's output. The AI tools' own settings are no scratch files. */
function outputPlaces({ outputs }: ShellSegment, context: PolicyContext): readonly Place[] {
  const tempDirs = context.tempDirs.filter((folder) => !isToolSettings(folder, context));
  return outputs.flatMap((file): readonly Place[] => {
    const places = shellPlaces([file], { ...context, tempDirs });
    if (places.length > 0) return places;
    return [file.includes("$") ? "outside" : "inside"]; // only the shell knows the variable
  });
}

/** The words of a command that is handed on as a text. */
const wordsWithin = (words: readonly string[]): readonly string[] =>
  readableTokens(words).flatMap((word) => word.split(/[<>|&;()]+/));

/** `words` are those that can name a file. */
function classifySegment(
  segment: ShellSegment,
  words: readonly string[],
  tool: ShellTool,
  context: PolicyContext,
) {
  const { after, inputs, outputs } = segment;
  const tokens = cleanTokens(segment.tokens);
  const wrapped = isWrapped(tokens, segment.tokens);
  const places = [
    ...shellPlaces(words, context),
    ...(wrapped && !tokens[0]?.startsWith("$") ? shellPlaces(wordsWithin(words), context) : []),
    ...(goesElsewhere(tokens) ? ["outside" as const] : []),
  ];
  const readsOnly = READ_PROGRAMS.has(programName(tokens[0])) && outputs.length === 0;
  const circumstances: Circumstances = {
    tool,
    projectRoot: context.projectRoot,
    webAddress: urlClass(segment.text) !== null,
    takesInput: after === "|" || inputs.length > 0,
  };
  const plain = tokens.map((token) => token.replaceAll("\\", ""));
  const classes: readonly ApprovalClass[] = [
    ...namedClasses(words, tool),
    ...(places.includes("outside") ? (["write_out"] as const) : []),
    ...(places.includes("temp") ? ([readsOnly ? "read_out" : "write_out"] as const) : []),
    ...tokenRules(tokens, circumstances),
    ...(tool === "Bash" ? tokenRules(plain, circumstances) : []),
    ...(wrapped ? hiddenRules(tokens.join(" "), circumstances) : []),
  ];
  return {
    tokens,
    wrapped,
    class: strongest(classes),
    inside: places.every((place) => place === "inside"),
    places,
    outputs: outputPlaces(segment, context),
  };
}

/** The classes of every command that could begin at one of the words. */
function hiddenRules(text: string, circumstances: Circumstances): readonly ApprovalClass[] {
  const words = wordsOf(text);
  if (words.length > HIDDEN_MAX) return ["unknown"];
  return words.flatMap((_word, at) => tokenRules(words.slice(at), circumstances));
}
