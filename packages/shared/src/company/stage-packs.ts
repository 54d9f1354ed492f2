/** What each of the nine stages asks the founder: its questions and its tasks in the real world. */

/** The longest "text" answer or cell, in code points. */
export const TEXT_MAX = 8_000;

/**
 * A question or list column that holds one value and needs no settings beyond its kind. The id
 * becomes part of the locale key, and as a question's id it must be unique within its stage.
 * Column ids may repeat between lists because the key carries the question too: stage 1 has "what"
 * in both "opportunities" and "kept", giving app.stage.1.q.opportunities.col.what.label and
 * app.stage.1.q.kept.col.what.label.
 */
interface Plain {
  readonly id: string;
  readonly kind: "text" | "line" | "number" | "money" | "date";
}

/**
 * Since an answer is a position and not a name, reordering the options or dropping one in the
 * middle changes what answers already stored mean. Stage 2's "verdict" with 4 options takes 0 to
 * 3. The first option's 0 still counts as answered, because isAnswerEmpty accepts every number.
 */
interface Choice {
  readonly id: string;
  readonly kind: "choice";
  /** How many there are; an answer is the index of one. */
  readonly options: number;
}

/**
 * Lists are left out, so a cell is always a single value. isAnswerEmpty relies on that: it looks
 * one level into a row, and an array inside a cell would not count as an answer.
 */
export type QuestionColumn = Plain | Choice;

/**
 * An answer is an array of rows, each a record. isAnswerEmpty calls it given as soon as one cell
 * of one row holds a number or a text that isn't blank: [{}, { said: "yes" }] is an answer, [{}, {
 * said: "  " }] is not.
 */
interface List {
  readonly id: string;
  readonly kind: "list";
  /** The rows that the stage asks for; a founder fills a list over time, so only `max` is enforced. */
  readonly min: number;
  /**
   * Not below `min` in any list here; where the two are equal, as the 4 and 4 of stage 5's
   * "weeks", the stage asks for exactly that many rows.
   */
  readonly max: number;
  readonly columns: readonly QuestionColumn[];
}

/** An optional question, or task, does not hold up the next step. */
interface Optional {
  /**
   * Either true or left out, so a question or task without the field is a required one.
   */
  readonly optional?: true;
}

/**
 * Testing `kind` narrows this union: `options` can be read only after "choice", `min`, `max` and
 * `columns` only after "list". The optional mark belongs to the question as a whole; the type
 * gives columns none.
 */
export type StageQuestion = (Plain | Choice | List) & Optional;
/**
 * Derived from the union, so a kind added to one of its members appears here without a second list
 * to keep in step.
 */
export type QuestionKind = StageQuestion["kind"];

/**
 * Task ids are separate from question ids and may equal them: stage 3 has both a question and a
 * task "invite", whose keys are app.stage.3.q.invite.label and app.stage.3.task.invite.
 */
export interface StageTask extends Optional {
  readonly id: string;
  /** What the stage page offers to open beside the task. */
  readonly action?: "openPosting" | "openProject";
}

/**
 * The full content of one stage. STAGE_FRAMES holds an entry with the same `n` that refers to
 * these questions by id in `core`, `records`, `needs` and `fills`, so renaming or removing a
 * question means changing the frame as well. The ids are plain strings to the compiler; a mismatch
 * shows up only when the stage tests run.
 */
export interface StagePack {
  /**
   * stagePack compares this with ===, so the text "1" finds no stage. It is also part of the
   * stage's locale keys.
   */
  readonly n: number;
  /** The path, on the brand's website, of the tool that helps with the stage. */
  readonly tool?: string;
  readonly questions: readonly StageQuestion[];
  /**
   * Empty for a stage without tasks, as stage 8 is.
   */
  readonly tasks: readonly StageTask[];
}

/** Each at the index of its number. */
export const STAGE_PACKS: readonly StagePack[] = [
  {
    n: 0,
    tool: "/tools/readiness",
    questions: [
      { id: "why", kind: "text" },
      { id: "savings", kind: "money" },
      { id: "capital", kind: "money", optional: true },
      { id: "spend", kind: "money" },
      { id: "hours", kind: "number" },
      { id: "mode", kind: "choice", options: 2 },
      { id: "skillsHave", kind: "text" },
      { id: "skillsMissing", kind: "text" },
      { id: "direction", kind: "text" },
    ],
    tasks: [{ id: "family" }, { id: "readiness", optional: true }],
  },
  {
    n: 1,
    tool: "/tools/opportunity",
    questions: [
      {
        id: "opportunities",
        kind: "list",
        min: 5,
        max: 10,
        columns: [
          { id: "what", kind: "line" },
          { id: "source", kind: "line" },
          { id: "type", kind: "choice", options: 3 },
          { id: "needsTeam", kind: "choice", options: 2 },
          { id: "aiPart", kind: "line" },
        ],
      },
      { id: "fit", kind: "text" },
      {
        id: "kept",
        kind: "list",
        min: 1,
        max: 3,
        columns: [
          { id: "what", kind: "line" },
          { id: "whySolo", kind: "line" },
        ],
      },
    ],
    tasks: [{ id: "tool", optional: true }],
  },
  {
    n: 2,
    tool: "/tools/idea-check",
    questions: [
      { id: "oneLine", kind: "text" },
      { id: "customer", kind: "text" },
      { id: "problem", kind: "text" },
      { id: "solution", kind: "text" },
      { id: "channel", kind: "text" },
      { id: "revenue", kind: "text" },
      { id: "costs", kind: "text" },
      { id: "edge", kind: "text" },
      { id: "today", kind: "text" },
      { id: "riskiest", kind: "text" },
      { id: "plan30", kind: "text" },
      { id: "verdict", kind: "choice", options: 4 },
    ],
    tasks: [{ id: "tool", optional: true }],
  },
  {
    n: 3,
    questions: [
      { id: "who", kind: "text" },
      { id: "invite", kind: "text" },
      {
        id: "interviews",
        kind: "list",
        min: 1,
        max: 30,
        columns: [
          { id: "person", kind: "line" },
          { id: "date", kind: "date" },
          { id: "said", kind: "line" },
          { id: "artifact", kind: "line" },
          { id: "inferred", kind: "line" },
        ],
      },
      { id: "pain", kind: "choice", options: 3 },
      { id: "pay", kind: "choice", options: 3 },
      { id: "reach", kind: "choice", options: 3 },
      { id: "offer", kind: "text" },
      { id: "decision", kind: "choice", options: 3 },
    ],
    tasks: [
      { id: "invite", action: "openPosting" },
      { id: "interview" },
      { id: "notes" },
      { id: "presale", action: "openPosting" },
    ],
  },
  {
    n: 4,
    tool: "/tools/price-check",
    questions: [
      { id: "price", kind: "money" },
      { id: "priceWhy", kind: "text" },
      { id: "costPerCustomer", kind: "money" },
      { id: "ownPay", kind: "money" },
      { id: "toolCost", kind: "money" },
      { id: "toolCap", kind: "money" },
      { id: "hoursPerCustomer", kind: "number" },
      { id: "forecast", kind: "text" },
      { id: "breakEven", kind: "line" },
    ],
    tasks: [{ id: "tool", optional: true }],
  },
  {
    n: 5,
    questions: [
      { id: "blockers", kind: "text" },
      {
        id: "weeks",
        kind: "list",
        min: 4,
        max: 4,
        columns: [{ id: "result", kind: "line" }],
      },
      { id: "aiSplit", kind: "text" },
      { id: "firstVersion", kind: "text" },
      { id: "legal", kind: "text" },
      {
        id: "feedback",
        kind: "list",
        min: 1,
        max: 10,
        columns: [
          { id: "person", kind: "line" },
          { id: "said", kind: "line" },
        ],
      },
      { id: "prompts", kind: "text" },
    ],
    tasks: [
      { id: "build", action: "openProject" },
      { id: "legal" },
      { id: "bank" },
      { id: "tryout" },
    ],
  },
  {
    n: 6,
    questions: [
      {
        id: "channels",
        kind: "list",
        min: 1,
        max: 3,
        columns: [
          { id: "channel", kind: "line" },
          { id: "pitch", kind: "line" },
          { id: "expect", kind: "line" },
          { id: "reached", kind: "number" },
          { id: "replied", kind: "number" },
          { id: "bought", kind: "number" },
          { id: "costPerBuyer", kind: "line" },
        ],
      },
      { id: "referrals", kind: "text" },
      { id: "dropped", kind: "text" },
    ],
    tasks: [
      { id: "run", action: "openPosting" },
      { id: "ask", action: "openPosting" },
      { id: "pitchDeck", optional: true },
      { id: "drop" },
    ],
  },
  {
    n: 7,
    questions: [
      { id: "metrics", kind: "text" },
      { id: "rhythm", kind: "text" },
      {
        id: "repeated",
        kind: "list",
        min: 1,
        max: 15,
        columns: [
          { id: "task", kind: "line" },
          { id: "toAi", kind: "choice", options: 2 },
        ],
      },
      { id: "steps", kind: "text" },
      { id: "backup", kind: "text" },
      { id: "toolCost", kind: "money" },
    ],
    tasks: [{ id: "rule" }, { id: "backup" }, { id: "followUp", action: "openPosting" }],
  },
  {
    n: 8,
    questions: [
      { id: "customers", kind: "number" },
      { id: "revenue", kind: "money" },
      { id: "paid", kind: "money" },
      { id: "hours", kind: "number" },
      { id: "gaps", kind: "text" },
      {
        id: "options",
        kind: "list",
        min: 4,
        max: 4,
        columns: [
          { id: "option", kind: "choice", options: 4 },
          { id: "mustBeTrue", kind: "line" },
        ],
      },
      { id: "hire", kind: "text", optional: true },
      { id: "solo", kind: "text" },
      { id: "decision", kind: "text" },
      { id: "reviewDate", kind: "date" },
    ],
    tasks: [],
  },
];

/** The stage of a number from anywhere: the one check of a stage number. */
export const stagePack = (n: unknown): StagePack | null =>
  STAGE_PACKS.find((pack) => pack.n === n) ?? null;
