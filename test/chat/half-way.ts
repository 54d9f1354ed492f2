/** Starts the program, sends a message, and tells when the AI's first change stands in the history. */
import { startProgram } from "./program.ts";

const [root = "", projectId = "", text = ""] = process.argv.slice(2);
const program = await startProgram(root);
const message = { projectId, profileId: "codex:default", text, attachments: [] };
await program.ask("chat.send", message);
const { tasks } = await program.ask("tasks.list", { projectId });
const taskId = tasks[0]!.id;
const isDone = async () => {
  const { records } = await program.ask("tasks.history", { projectId, taskId });
  return records.some((record) => record.type === "run" && record.event.type === "tool_result");
};
while (!(await isDone())) await new Promise((resolve) => setTimeout(resolve, 20));
process.send?.("half-way");
