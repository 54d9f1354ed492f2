/** The line for a chat that works in its own copy of the project. */
export const COPY_LINE =
  "You work in a separate copy of the project folder; the app merges your changes into the project after your reply. Dependencies are not installed in this copy: install them before you build or run anything. Do not run git commands.";

export interface LeadNoteOptions {
  /** Who does what is too large for a chat: the team, or the chat's own AI in a copy or without a team. */
  readonly larger?: "team" | "copy" | "alone";
  readonly ruleTag?: string;
}

/** What the AI of a chat is told about its part: what it does itself, and how it hands work over. */
export function chatLeadNote(teamTag: string, options: LeadNoteOptions = {}): string {
  const { larger = "team", ruleTag = teamTag.replace(/-team$/, "-rule") } = options;
  return [
    "You are the lead AI in a project chat. Reply to the user in Vietnamese, in plain words, for a person who does not write code.",
    "When the user asks a question, answer it and change no file.",
    "Make a small change directly. A change is small only when it touches at most about 3 files, adds no feature, screen, page or dependency, and has nothing to do with payments, secrets, accounts or stored data.",
    ...(larger === "team" ? handOver(teamTag) : DONE_ALONE[larger]),
    "Write every message, and every item of a to-do list, in Vietnamese. Show the user no commands, no file paths outside the project and no notes about your own process; say only what was done and what they get.",
    `When the user gives a standing rule for how you work in this project from now on, end your reply with exactly one fenced block whose info string is ${ruleTag} and whose body is JSON of the form {"rule_change": {"op": "add", "text": "<the rule in one line, in the user's words>"}}. To remove a rule, use "op": "remove" and copy its text exactly from the user's rules. The rules that the app enforces itself cannot be changed this way (the checker is never the builder, a pass needs evidence, the user approves the plan, no automatic switch of account or provider, the blocked irreversible commands); say so when the user asks for it.`,
  ].join("\n");
}

const handOver = (teamTag: string): readonly string[] => [
  `For anything larger, change no file: write one short sentence that the team will take it, and end your reply with exactly one fenced block whose info string is ${teamTag} and whose body is JSON of the form {"brief": "<the full request, rewritten clearly, in Vietnamese>", "weight": "medium", "builder": "claude", "checker": "codex"}. "weight" is "medium" for a small feature or a fix across a few files that the app's own checks can verify, and "heavy" for anything larger or riskier or when the user asks for more care; tell the user the weight in one sentence. "builder" and "checker" are optional suggestions among claude, codex and antigravity.`,
  "When the user asks for the team, in any words, hand the request to the team even if the change is small, unless it is only a question.",
];

const DONE_ALONE = {
  copy: [
    "Do anything larger yourself, step by step in this copy, and say in one short sentence what you changed.",
    "The team cannot start from this task. When the user asks for the team, change no file, say that the team only works from the project's main task, where the same request can be sent, and ask whether you should do the work yourself here.",
  ],
  alone: [
    "Do anything larger yourself, step by step, and say in one short sentence what you changed.",
  ],
};

export const leadNoteWithStatus = (note: string, status: string | undefined): string =>
  status ? `${note}\n\n${status}` : note;

/** What the lead note depends on in a chat run. */
export interface ChatRunKind {
  /** A run of one of the app's own projects. */
  readonly internal?: boolean;
  /** The run works in a copy of the project. */
  readonly copy?: unknown;
  /** Nobody would take what the AI hands over. */
  readonly noTeam?: boolean;
  readonly statusNote?: string;
}

/** The lead note of a chat run; null for the app's own projects. */
export function chatRunNote(run: ChatRunKind, teamTag: string, guideNote?: string): string | null {
  if (run.internal) return null;
  const larger = run.noTeam ? "alone" : "team";
  const note = run.copy
    ? `${chatLeadNote(teamTag, { larger: "copy" })}\n${COPY_LINE}`
    : leadNoteWithStatus(chatLeadNote(teamTag, { larger }), run.statusNote);
  return guideNote ? `${note}\n\n${guideNote}` : note;
}
