import { cutUnits } from "@app/shared/text-length";
import { recordOf, textOf } from "@app/shared/foreign-json";
import { isRecord } from "@app/shared/ipc/guard-kit";
import type { SafetyPreset } from "@app/shared/ipc/settings";
import type { ApprovalRule } from "@app/shared/persisted/files/approval-rules";
import type { ApprovalClass, ApprovalRememberKind } from "@app/shared/runs/approval-classes";
import { apiFor, driveForm, isUnder, isWindowsPath, isWriteTemp } from "./folders.ts";
import type { PolicyContext } from "./folders.ts";
import { NEVER_REMEMBERED, policyCell } from "./policy.ts";
import { couldName, holdsGitFolder, holdsSecret } from "./sensitive.ts";
import { judgeCommand } from "./commands/judgement.ts";
import type { SegmentView } from "./commands/judgement.ts";
import { startsWithPrefix } from "./commands/programs.ts";
import type { ShellTool } from "./commands/reading.ts";
import { NO_RISK_TOOLS, PATH_TOOLS, READ_TOOLS, SHELL_TOOLS } from "./tools.ts";
import { urlClass } from "./web-addresses.ts";

/** The rule that the user may ask to remember. */
export interface RememberOffer {
  readonly kind: ApprovalRememberKind;
  readonly value: string;
}

/** What is thought of one tool call, before anybody is asked. */
export interface ApprovalDecision {
  readonly class: ApprovalClass;
  /** The call stays in the project folder. */
  readonly inside: boolean;
  /** The AI's own words for a command. */
  readonly headline?: string;
  readonly remember?: RememberOffer;
  /** The commands of a shell line; null when it can't be read, empty for every other tool. */
  readonly segments: readonly SegmentView[] | null;
}

type ToolInput = Readonly<Record<string, unknown>>;

const HEADLINE_MAX = 160;
const VALUE_MAX = 300;
// oxlint-disable-next-line no-control-regex -- control characters are what it takes out
const CONTROL_CHARS = /[\u0000-\u001f\u007f-\u009f]/g;

/** Judges a tool call by its name and input alone. What can't be read is never taken for harmless. */
export function approvalDecision(
  tool: string,
  toolInput: unknown,
  context: PolicyContext,
): ApprovalDecision {
  const input: ToolInput = recordOf(toolInput);
  if (SHELL_TOOLS.has(tool)) return shellDecision(tool as ShellTool, input, context);
  if (PATH_TOOLS.has(tool)) return pathDecision(tool, input, context);
  const risk =
    tool === "WebFetch" || tool === "WebSearch"
      ? webClass(tool, textOf(input.url))
      : NO_RISK_TOOLS.has(tool)
        ? "inside"
        : "unknown";
  return { class: risk, inside: true, segments: [] };
}

function shellDecision(
  tool: ShellTool,
  input: ToolInput,
  context: PolicyContext,
): ApprovalDecision {
  const description = textOf(input.description).replace(CONTROL_CHARS, "").trim();
  const headline = cutUnits(description, HEADLINE_MAX).trim();
  // Antigravity's commands come under the name of PowerShell, also where there is none.
  const shell = isWindowsPath(context.projectRoot) ? tool : "Bash";
  const { prefix, ...judged } = judgeCommand(textOf(input.command), shell, context);
  return {
    ...judged,
    ...(headline !== "" && { headline }),
    ...(prefix !== null &&
      !NEVER_REMEMBERED.has(judged.class) && { remember: { kind: "prefix", value: prefix } }),
  };
}

const targetOf = (input: ToolInput): string =>
  [input.file_path, input.notebook_path, input.path].map(textOf).find((path) => path !== "") ?? "";

function pathDecision(tool: string, input: ToolInput, context: PolicyContext): ApprovalDecision {
  const { projectRoot } = context;
  const reads = READ_TOOLS.has(tool);
  const file = driveForm(targetOf(input));
  const sensitive = (risk: ApprovalClass): ApprovalDecision => ({
    class: risk,
    inside: false,
    segments: [],
  });
  // A search shows what stands in the files that it picks.
  const picked = tool === "Grep" ? textOf(input.glob) : "";
  if (holdsSecret(file) || holdsSecret(picked) || couldName(picked, true) === "secret")
    return sensitive("secret");
  if (holdsGitFolder(file)) return sensitive("history");
  if (file === "") {
    const searches = tool === "Glob" || tool === "Grep";
    const risk = searches ? "inside" : reads ? "read_out" : "write_out";
    return { class: risk, inside: searches, segments: [] };
  }

  const api = apiFor(projectRoot);
  const inside = isUnder(file, projectRoot);
  const outside = reads ? "read_out" : isWriteTemp(file, context) ? "write_temp" : "write_out";
  const folder = inside ? api.resolve(projectRoot) : api.dirname(api.resolve(projectRoot, file));
  return {
    class: inside ? "inside" : outside,
    inside,
    ...(folder.length <= VALUE_MAX && {
      remember: { kind: reads ? "read" : "write", value: folder },
    }),
    segments: [],
  };
}

function webClass(tool: string, url: string): ApprovalClass {
  const { pathname } = URL.canParse(url) ? new URL(url) : { pathname: "" };
  if (holdsSecret(pathname)) return "secret";
  return tool === "WebFetch" && urlClass(url) === "local" ? "local" : "web";
}

/** Whether what the user once allowed for good covers this call too. */
export function coveredByRules(
  tool: string,
  toolInput: unknown,
  decision: ApprovalDecision,
  rules: readonly Pick<ApprovalRule, "kind" | "value">[],
  preset: SafetyPreset,
  context: PolicyContext,
): boolean {
  if (rules.length === 0 || NEVER_REMEMBERED.has(decision.class)) return false;
  if (SHELL_TOOLS.has(tool)) {
    const { segments } = decision;
    if (!segments || segments.length === 0) return false;
    const prefixes = rules.filter(({ kind }) => kind === "prefix");
    return segments.every(
      ({ tokens, class: risk, losesFiles }) =>
        !NEVER_REMEMBERED.has(risk) &&
        !losesFiles &&
        (policyCell(risk, preset) === "auto" ||
          prefixes.some(({ value }) => startsWithPrefix(tokens, value))),
    );
  }
  const target = PATH_TOOLS.has(tool) && isRecord(toolInput) ? targetOf(toolInput) : "";
  if (target === "") return false;
  const file = apiFor(context.projectRoot).resolve(context.projectRoot, driveForm(target));
  const kinds = READ_TOOLS.has(tool) ? ["read", "write"] : ["write"];
  return rules.some(({ kind, value }) => kinds.includes(kind) && isUnder(file, value));
}
