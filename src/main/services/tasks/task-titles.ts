import type { TaskRecord } from "@app/shared/persisted/files/tasks";
import type { Messages } from "../../brand/messages.ts";

const MESSAGE_TITLE_MAX = 40;

/** The title by which a person knows the task, also before it has one of its own. */
export function shownTaskTitle(
  { title, place, n = 1 }: Pick<TaskRecord, "title" | "place" | "n">,
  messages: Messages,
  loose = false,
): string {
  if (title !== "") return title;
  if (place === "folder") return messages(loose ? "ui.loose.newTitle" : "ui.tasks.mainTitle");
  return n === 1 ? messages("ui.tasks.newTitle") : messages("ui.tasks.newTitleNumbered", { n });
}

/** The title that a task gets from its first message: the message's first words. */
export function titleFromMessage(message: string): string {
  const text = message.replace(/\s+/g, " ").trim();
  const points = Array.from(text);
  if (points.length <= MESSAGE_TITLE_MAX) return text.replace(/[\s:;]+$/, "");
  const space = points.lastIndexOf(" ", MESSAGE_TITLE_MAX);
  const cut = points.slice(0, space > 0 ? space : MESSAGE_TITLE_MAX).join("");
  return `${cut.replace(/[\s:;,.\-–]+$/, "") || cut}…`;
}

/** The title, with a number behind it when another task is called the same. */
export function uniqueTitle(title: string, others: readonly Pick<TaskRecord, "title">[]): string {
  const plain = (text: string) => text.toLocaleLowerCase("vi");
  const taken = new Set(others.map((other) => plain(other.title)));
  if (!taken.has(plain(title))) return title;
  for (let n = 2; ; n++) if (!taken.has(plain(`${title} (${n})`))) return `${title} (${n})`;
}
