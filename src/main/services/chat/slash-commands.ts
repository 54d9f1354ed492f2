/*
 * Lists slash commands by reading Markdown files from the project's .claude folder and then from
 * the account's folder. scan collects the commands and skills of one folder, describe takes a
 * short text from each file, and listCommands keeps the first of each name, so the order of
 * reading decides which one wins. A folder or file that cannot be read never fails the list.
 */
import { readFile, readdir } from "node:fs/promises";
import path from "node:path";
import type { ChatCommand } from "@app/shared/ipc/chat";
import type { ProviderId } from "@app/shared/runs/run-events";

const MAX_COMMANDS = 500;
const MAX_NAME = 200;
const MAX_DESCRIPTION = 200;
const ENDING = ".md";

/** The slash commands that a message can begin with. The project's own win over the account's. */
export async function listCommands(
  provider: ProviderId,
  projectFolder: string,
  profileFolder?: string,
): Promise<readonly ChatCommand[]> {
  if (provider === "codex") return [];
  // Stands first, so no file named compact can replace it. A provider other than claude gets no
  // more than this entry.
  const commands = new Map<string, ChatCommand>([["compact", { name: "compact" }]]);
  const folders = [path.join(projectFolder, ".claude"), ...(profileFolder ? [profileFolder] : [])];
  if (provider === "claude")
    for (const folder of folders)
      for (const command of await scan(folder))
        if (!commands.has(command.name)) commands.set(command.name, command);
  // The built-in entry counts towards the limit, and what was read last is cut off first.
  return [...commands.values()].slice(0, MAX_COMMANDS);
}

/** The commands of one configuration folder, then its skills. */
async function scan(folder: string): Promise<readonly ChatCommand[]> {
  const found: ChatCommand[] = [];
  const add = (name: string, text: string | null) => {
    const description = text === null ? "" : describe(text);
    // A longer name would cost the page the whole list.
    if (name.length <= MAX_NAME) found.push({ name, ...(description && { description }) });
  };

  async function walk(dir: string, prefix: string): Promise<void> {
    for (const entry of await entriesOf(dir)) {
      const file = path.join(dir, entry.name);
      // Subfolders become part of the name: commands/git/push.md is listed as git:push. A file
      // named only .md is passed over, since its name would be empty.
      if (entry.isDirectory()) await walk(file, `${prefix}${entry.name}:`);
      else if (entry.isFile() && entry.name.endsWith(ENDING) && entry.name !== ENDING)
        add(`${prefix}${entry.name.slice(0, -ENDING.length)}`, await textOf(file));
    }
  }

  await walk(path.join(folder, "commands"), "");
  const skills = path.join(folder, "skills");
  for (const { name } of await entriesOf(skills)) {
    const text = await textOf(path.join(skills, name, "SKILL.md"));
    // A skill without a readable SKILL.md is left out, while a command file that cannot be read is
    // still listed, without a description.
    if (text !== null) add(name, text);
  }
  return found;
}

const entriesOf = (dir: string) => readdir(dir, { withFileTypes: true }).catch(() => []);
const textOf = (file: string) => readFile(file, "utf8").catch(() => null);

/** What the file's front matter says of the command; empty when it says nothing. */
export function describe(text: string): string {
  const opening = /^---\r?\n/.exec(text);
  if (!opening) return "";
  const [matter, ...rest] = text.slice(opening[0].length).split(/^---/m);
  // Front matter that is never closed leaves rest empty and gives no description, so a description
  // line in the body is not taken for one.
  const line = rest.length > 0 ? /^description:(.*)$/m.exec(matter!) : null;
  const value = line?.[1]?.trim() ?? "";
  // Takes one quote from each end: description: "Say hi" becomes Say hi.
  return value.replace(/^["']|["']$/g, "").slice(0, MAX_DESCRIPTION);
}
