import type { Socket } from "node:net";
import { recordOf } from "@app/shared/foreign-json";

/** In characters, the line feed not counted. */
const MAX_LINE = 1_000_000;

/** Reads the one line that a client sends, then nothing more; null for a line without an end in sight. */
export function readLine(socket: Socket, handle: (line: string | null) => void): void {
  const parts: string[] = [];
  let length = 0;
  let done = false;
  const finish = (line: string | null): void => {
    done = true;
    parts.length = 0;
    handle(line);
  };
  socket.setEncoding("utf8");
  // It keeps listening, so that it notices when the client goes away.
  socket.on("data", (part: string) => {
    if (done) return;
    const end = part.indexOf("\n");
    length += end < 0 ? part.length : end;
    if (length > MAX_LINE) return finish(null);
    parts.push(end < 0 ? part : part.slice(0, end));
    if (end >= 0) finish(parts.join(""));
  });
}

const TOOL_MAX = 200;

/** What a run asks; its token is still to be checked. */
interface ApprovalRequestLine {
  readonly token: unknown;
  readonly tool: string;
  readonly input: Readonly<Record<string, unknown>>;
}

export function parseRequest(line: string): ApprovalRequestLine | null {
  try {
    const value: unknown = JSON.parse(line);
    const { token, tool_name: tool, input } = recordOf(value);
    return {
      token,
      tool: typeof tool === "string" && tool !== "" ? tool.slice(0, TOOL_MAX) : "unknown",
      input: recordOf(input),
    };
  } catch {
    return null;
  }
}
