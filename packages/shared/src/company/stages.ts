import { isRecord } from "../ipc/guard-kit.ts";

const question = (n: number, id: string) => `app.stage.${n}.q.${id}`;

/** The locale keys of a stage's texts. */
export const stageKeys = {
  title: (n: number) => `web.vi.roadmap.stage.${n}.title`,
  /** What the stage takes, said under its title. */
  takes: (n: number) => `web.vi.roadmap.stage.${n}.takes`,
  label: (n: number, id: string) => `${question(n, id)}.label`,
  option: (n: number, id: string, index: number) => `${question(n, id)}.option.${index}`,
  column: (n: number, id: string, column: string) => `${question(n, id)}.col.${column}.label`,
  columnOption: (n: number, id: string, column: string, index: number) =>
    `${question(n, id)}.col.${column}.option.${index}`,
  task: (n: number, id: string) => `app.stage.${n}.task.${id}`,
  /** The test that the stage ends with. */
  exit: (n: number) => `app.stage.${n}.exit`,
};

/** What an assessment found missing, as items of a list: without the sentence marks the AI ends them with. */
export function missingList(found: readonly string[]): readonly string[] {
  return found
    .map((item) => item.trim())
    .map((item) => (/[.;]$/.test(item) ? item.slice(0, -1).trimEnd() : item))
    .filter((item) => item !== "");
}

const saysSomething = (value: unknown): boolean =>
  typeof value === "number" || (typeof value === "string" && value.trim() !== "");

/** Whether a stored answer counts as not given: the one definition for steps, drafts and reviews. */
export function isAnswerEmpty(value: unknown): boolean {
  if (!Array.isArray(value)) return !saysSomething(value);
  return !value.some((row) => isRecord(row) && Object.values(row).some(saysSomething));
}
