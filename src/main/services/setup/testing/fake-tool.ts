/*
 * Plays a child process without starting one. The test pushes output and an exit code in, and the
 * code under test takes them out through the handle, whose reader sleeps until `print` or `end`
 * wakes it.
 */
import type { SpawnHandle, SpawnRequest } from "@app/platform/port";

/** A child process in the test's hands. */
export class FakeTool {
  readonly written: string[] = [];
  readonly request: SpawnRequest;
  readonly handle: SpawnHandle;
  /** Whether it can be ended. */
  mortal = true;
  #lines: string[] = [];
  #errors = "";
  #wake = () => {};
  /**
   * Replaced in the constructor, where the promise hands over its resolver at once. Only the first
   * `end` decides the exit code.
   */
  #settle: (code: number | null) => void = () => {};
  #isOver = false;

  constructor(request: SpawnRequest) {
    this.request = request;
    const ended = new Promise<number | null>((resolve) => (this.#settle = resolve));
    this.handle = {
      lines: this.#read(),
      stderr: () => this.#errors,
      exit: ended,
      ended,
      write: (text) => void this.written.push(text),
      killTree: async () => {
        // Lets a test see what happens when a kill fails; the tool then goes on running.
        if (!this.mortal) throw new Error("kill_tree_failed:1");
        this.end(null);
      },
      endSurvivors: async () => {},
    };
  }

  print(line: string): void {
    this.#lines.push(line);
    this.#wake();
  }

  warn(text: string): void {
    this.#errors += text;
  }

  end(code: number | null): void {
    // Set before the wake-up, or the reader would find no line and sleep again.
    this.#isOver = true;
    this.#settle(code);
    this.#wake();
  }

  async *#read(): AsyncGenerator<string> {
    // Lines printed before the end are still delivered after it.
    while (!this.#isOver || this.#lines.length > 0) {
      const line = this.#lines.shift();
      if (line === undefined) await new Promise<void>((resolve) => (this.#wake = resolve));
      else yield line;
    }
  }
}

/** A spawn whose tools the test plays, in the order of their starts. */
export function fakeTools() {
  const tools: FakeTool[] = [];
  const spawn = (request: SpawnRequest): SpawnHandle => {
    const tool = new FakeTool(request);
    tools.push(tool);
    return tool.handle;
  };
  return { tools, spawn };
}
