import { connect } from "node:net";
import { parseRecord } from "@app/shared/foreign-json";
import type { AgyApproval } from "@app/shared/runs/adapter";

/** The bridge waits 600 seconds for the user; whoever asks it waits a little longer. */
const ACP_ASK_TIMEOUT_MS = 605_000;
const REQUEST_MAX = 1_000_000;

export interface Ask {
  /** False unless the bridge has said yes. */
  readonly done: Promise<boolean>;
  readonly cancel: () => void;
}

function requestLine(request: object): string | null {
  try {
    const line = JSON.stringify(request);
    return line.length > REQUEST_MAX ? null : `${line}\n`;
  } catch {
    return null;
  }
}

/** Asks the run's approval bridge one question. Whatever goes wrong is a no. */
export function askBridge(
  approval: Pick<AgyApproval, "pipe" | "token">,
  toolName: string,
  input: object,
  timeoutMs = ACP_ASK_TIMEOUT_MS,
): Ask {
  const line = requestLine({ token: approval.token, tool_name: toolName, input });
  if (line === null) return { done: Promise.resolve(false), cancel: () => {} };
  let settle = (_allowed: boolean): void => {};
  const done = new Promise<boolean>((resolve) => (settle = resolve));
  const socket = connect(approval.pipe, () => socket.write(line));
  const finish = (allowed: boolean): void => {
    clearTimeout(timer);
    socket.destroy();
    settle(allowed);
  };
  const timer = setTimeout(finish, timeoutMs, false);
  let text = "";
  socket.setEncoding("utf8");
  socket.on("data", (part: string) => {
    text += part;
    const end = text.indexOf("\n");
    if (end >= 0) finish(parseRecord(text.slice(0, end))?.allow === true);
  });
  socket.on("error", () => finish(false));
  socket.on("close", () => finish(false));
  return { done, cancel: () => finish(false) };
}
