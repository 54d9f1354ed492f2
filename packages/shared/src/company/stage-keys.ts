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
