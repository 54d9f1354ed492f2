/** The longest one-page company summary, in code points. */
export const SUMMARY_MAX = 2_500;
/** The longest note on a stage task, in UTF-16 units. */
export const TASK_NOTE_MAX = 2_000;
/** The longest draft, in code points; a deliverable that can become a stage answer has the answer's limit. */
export const DRAFT_MAX = 12_000;
