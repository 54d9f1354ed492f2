/*
 * Puts one tool call into words, twice: stepLabel gives a text key for plain readers, toolLine a
 * finished line for exact ones. Both look up tools of kind "other" in TOOL_STEP_KINDS. A target
 * that doesn't suit the plain label gives way to a general wording.
 */
import { cutUnits } from "@app/shared/text-length";
import type { TextKey } from "@app/shared/runs/error-cards";
import type { ToolKind } from "@app/shared/runs/run-events";
import type { Translator } from "../../../foundation/translator.ts";
import { fileNameOf } from "../../../kit/file-name.ts";

/** Tools that the AIs' own names would not explain. */
const TOOL_STEP_KINDS: Readonly<Partial<Record<string, "prepare" | "web" | "agent">>> = {
  ToolSearch: "prepare",
  WebSearch: "web",
  WebFetch: "web",
  web_search: "web",
  web_fetch: "web",
  search_web: "web",
  read_url_content: "web",
  Task: "agent",
  Agent: "agent",
};

const NAME_MAX = 60;
/**
 * A dotted name of at most 60 characters: a.b fits, while localhost, a port or a path does not,
 * and the label then goes without the host.
 */
const HOST = /^(?=.{1,60}$)[A-Za-z0-9-]+(?:\.[A-Za-z0-9-]+)+$/;

/** The file's name, where its path says that it belongs to the project. */
function shortName(target: string): string | undefined {
  const path = target.trim();
  // Absolute, home and drive paths give no name, so stepLabel falls back to its Any key.
  if (/^(?:[/\\~]|[A-Za-z]:)/.test(path)) return undefined;
  const parts = path.split(/[/\\]/);
  const name = parts.at(-1)!;
  // src/a.ts gives a.ts; src/ ends in an empty part and src/../a.ts climbs upwards, so both give
  // none.
  if (name === "" || name === "." || parts.includes("..")) return undefined;
  // One unit is kept free for the ellipsis.
  return name.length > NAME_MAX ? `${cutUnits(name, NAME_MAX - 1)}…` : name;
}

/** A step of an AI in words for somebody who doesn't program. */
export function stepLabel(kind: ToolKind, target: string, description?: string): TextKey {
  switch (kind) {
    case "read":
    case "edit": {
      const name = shortName(target);
      if (name === undefined) return { key: `ui.chat.step.${kind}Any` };
      return { key: `ui.chat.step.${kind}`, params: { name } };
    }
    case "command":
      if (!description) return { key: "ui.chat.step.command" };
      return { key: "ui.chat.step.described", params: { text: description } };
    case "web":
      if (target === "search") return { key: "ui.chat.step.search" };
      if (!HOST.test(target)) return { key: "ui.chat.step.web" };
      return { key: "ui.chat.step.webHost", params: { host: target } };
    case "other":
      return { key: `ui.chat.step.${TOOL_STEP_KINDS[target] ?? "other"}` };
  }
}

/** The same step for those who want to know exactly. */
export function toolLine(t: Translator, kind: ToolKind, target: string): string {
  if (kind === "edit") return t("ui.chat.tool.edit", { target: fileNameOf(target) });
  if (kind !== "other") return t(`ui.chat.tool.${kind}`, { target });
  const known = TOOL_STEP_KINDS[target];
  if (known === "prepare") return t("ui.chat.tool.prepare");
  // The tool's name is no web target, so the slot stays empty and trim removes the space around
  // it.
  if (known === "web") return t("ui.chat.tool.web", { target: "" }).trim();
  return t("ui.chat.tool.other", { target });
}
