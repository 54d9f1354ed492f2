/*
 * Plays scripted AI runs in the background. `start` checks a message, records it and returns the
 * run's id; `play` then goes through the steps from `live.reply`, pausing before each, while `say`
 * sends events and writes the history. A question parks the run in `waiting` until `answer`
 * resolves it or `stop` drops it. Because a stop can come during any pause, code that resumes
 * looks at `run.ended` before it goes on. All endings pass through `finish`.
 */
import { cutUnits } from "@app/shared/text-length";
import type { ChatNotice, ChatRecord } from "@app/shared/ipc/chat-records";
import type { IpcRequest } from "@app/shared/ipc/channels";
import type { ApprovalEvent } from "@app/shared/ipc/events";
import { TASK_TITLE_MAX } from "@app/shared/ipc/tasks";
import type { RunEvent, RunStatus } from "@app/shared/runs/run-events";
import { changeTask, tasksOf } from "../answers/tasks.ts";
import { FakeBridgeError } from "../fake-bridge-error.ts";
import type { Runs } from "../runs.ts";
import type { World } from "../world.ts";
import type { LiveSeed, RunStep } from "./live-seed.ts";
import type { LiveTeam } from "./live-team.ts";
import type { Pause } from "./pause.ts";

type Answer = IpcRequest<"chat.answerApproval">;

interface LiveRun {
  readonly runId: string;
  readonly projectId: string;
  readonly taskId: string;
  /**
   * Set once by `finish` and never cleared; resumed steps read it to know they must stop.
   */
  ended: boolean;
  /** What it wrote since its last step; the history keeps it in one piece. */
  written: string;
}

/**
 * An open question, with the resolver that lets its run go on.
 */
interface Waiting {
  readonly run: LiveRun;
  readonly event: ApprovalEvent;
  readonly answered: (answer: Answer) => void;
}

/** How long a step takes, in milliseconds. */
const TAKES: Partial<Record<RunStep["type"], number>> = {
  tool_call: 500,
  tool_result: 900,
  todo: 300,
  ask: 600,
  compacted: 2_500,
  rate_limited: 500,
  error: 700,
};
const WORD_MS = 35;
/**
 * Counted per project: with three at work, a fourth message is refused.
 */
const RUNS_MAX = 3;

/** Questions are answered together or not at all. */
function answersAll({ questions = [] }: ApprovalEvent, { answers = {} }: Answer): boolean {
  // An approval without questions passes with no answers, as 0 equals 0 and `every` holds for an
  // empty list. A blank answer fails, and so does an extra one, through the count.
  return (
    Object.keys(answers).length === questions.length &&
    questions.every(({ question }) => answers[question]?.trim())
  );
}

/** An AI that works at an AI's pace, asks before it goes on, and can be stopped. */
export function createLiveRuns(world: World, live: LiveSeed, pause: Pause, team: LiveTeam): Runs {
  const { emit, now, freshId } = world;
  const running = new Map<string, LiveRun>();
  const waiting = new Map<string, Waiting>();

  function keep(run: LiveRun, ...records: readonly ChatRecord[]): void {
    const place = `${run.projectId}/${run.taskId}`;
    world.histories.set(place, [...(world.histories.get(place) ?? []), ...records]);
  }

  // Turns the collected text into one record and empties the buffer, so that nothing is kept
  // twice.
  function keepWritten(run: LiveRun): void {
    if (run.written !== "")
      keep(run, { v: 1, at: now(), type: "text", runId: run.runId, text: run.written });
    run.written = "";
  }

  function say(run: LiveRun, event: RunEvent): void {
    if (event.type === "text_delta") run.written += event.text;
    else {
      // Text written before this event goes into the history first, or the records would stand in
      // the wrong order. `compacted` is sent to the page but not kept.
      keepWritten(run);
      if (event.type !== "compacted")
        keep(run, { v: 1, at: now(), type: "run", runId: run.runId, event });
    }
    emit({ kind: "run", runId: run.runId, event });
  }

  function finish(run: LiveRun, status: RunStatus): void {
    // A stop and the script's own end can both arrive here; the first one decides the status.
    if (run.ended) return;
    run.ended = true;
    running.delete(run.runId);
    // A dropped question is never resolved, so its `play` stays at the await and does nothing
    // more.
    for (const [requestId, request] of waiting) if (request.run === run) waiting.delete(requestId);
    say(run, { type: "run_finished", status, sessionId: run.runId });
    // The task may have left the project during the run, and then there is nothing to mark as
    // idle.
    if (tasksOf(world, run.projectId).some((task) => task.id === run.taskId))
      changeTask(world, run.projectId, run.taskId, { running: false });
  }

  function ask(run: LiveRun, request: Extract<RunStep, { type: "ask" }>["ask"]): Promise<Answer> {
    const event: ApprovalEvent = {
      kind: "approval",
      requestId: freshId("ask"),
      runId: run.runId,
      preset: world.preset,
      ...request,
    };
    return new Promise((answered) => {
      // Registered before the event goes out, so a listener that answers at once finds it.
      waiting.set(event.requestId, { run, event, answered });
      emit(event);
    });
  }

  function notify({ projectId, taskId, runId }: LiveRun, notice: ChatNotice): void {
    emit({ kind: "chat", projectId, taskId, runId, notice });
  }

  async function write(run: LiveRun, text: string): Promise<void> {
    // Words keep the spaces around them, so the pieces join to the same text: "Đã cài." becomes
    // "Đã " and "cài.". Text without a word gives no match and goes out whole, as it does at pace
    // 0.
    const words = live.pace === 0 ? [text] : (text.match(/\s*\S+\s*/g) ?? [text]);
    for (const word of words) {
      await pause(WORD_MS);
      if (run.ended) return;
      say(run, { type: "text_delta", text: word });
    }
  }

  async function play(run: LiveRun, steps: readonly RunStep[]): Promise<void> {
    let status: RunStatus = "success";
    for (const step of steps) {
      await pause(step.type === "pause" ? step.ms : (TAKES[step.type] ?? 0));
      if (run.ended) return;
      if (step.type === "text_delta") await write(run, step.text);
      else if (step.type === "notice") notify(run, step.notice);
      else if (step.type === "team")
        notify(run, { type: "teamStarted", teamRunId: team.begin(run.projectId) });
      else if (step.type === "ask") {
        const answer = await ask(run, step.ask);
        // The refused steps replace the rest of the script, and the inner `play` finishes the run.
        if (!answer.allow) return play(run, step.refused ?? []);
      } else if (step.type !== "pause") {
        // An error does not cut the script short. Later steps still play, but the run ends with
        // status `error`.
        if (step.type === "error" || step.type === "rate_limited") status = "error";
        say(run, step);
      }
    }
    finish(run, status);
  }

  function remember({ run, event }: Waiting): void {
    const project = world.projects.get(run.projectId);
    if (!project || !event.remember) return;
    const rule = { id: freshId("rule"), ...event.remember };
    // Rules are grouped by the project's path: a known group gets the rule added, otherwise a new
    // group starts.
    const known = world.rules.find((entry) => entry.root === project.path);
    world.rules = known
      ? world.rules.map((entry) =>
          entry === known ? { ...entry, rules: [...entry.rules, rule] } : entry,
        )
      : [...world.rules, { root: project.path, name: project.title, rules: [rule] }];
  }

  function start(request: IpcRequest<"chat.send">): string {
    const { projectId, text, attachments, profileId } = request;
    const tasks = tasksOf(world, projectId);
    // A message without a task goes to the project's first one.
    const task = tasks.find((other) => other.id === (request.taskId ?? tasks[0]!.id));
    if (!task) throw new FakeBridgeError("failed", "tasks.error.notFound");
    // These refusals come before an id is taken or anything is stored, so a refused message leaves
    // no trace.
    const active = [...running.values()].filter((other) => other.projectId === projectId);
    if (active.some((other) => other.taskId === task.id))
      throw new FakeBridgeError("failed", "chat.error.busy");
    if (active.length >= RUNS_MAX) throw new FakeBridgeError("failed", "chat.error.tooManyTasks");

    const runId = freshId("run");
    const run: LiveRun = { runId, projectId, taskId: task.id, ended: false, written: "" };
    running.set(runId, run);
    keep(run, { v: 1, at: now(), type: "user", text, attachments, profileId });
    // A task keeps the title it has; an untitled one takes the message, cut to `TASK_TITLE_MAX`.
    const title = task.title || cutUnits(text, TASK_TITLE_MAX);
    changeTask(world, projectId, task.id, { running: true, title });

    const profile = world.profiles.get(profileId);
    const provider = profile?.provider ?? "claude";
    const model = request.model ?? profile?.model ?? profile?.modelInfo?.model;
    // Left to run by itself, so that the caller gets the id before the first event. A run stopped
    // within this pause sends `run_finished` without a `run_started`.
    void (async () => {
      await pause(400);
      if (run.ended) return;
      say(run, { type: "run_started", sessionId: runId, provider, ...(model && { model }) });
      await play(run, live.reply(request));
    })();
    return runId;
  }

  // Held back until a listener is there, as events sent earlier would be lost.
  void world.heard.then(() => live.sent?.forEach(start));

  return {
    start,
    stop(runId) {
      const run = running.get(runId);
      if (run) finish(run, "interrupted");
    },
    answer(answer) {
      const request = waiting.get(answer.requestId);
      // A refusal needs no answers. An incomplete permission is turned away, but the question
      // stays open for another try.
      if (!request || (answer.allow && !answersAll(request.event, answer)))
        throw new FakeBridgeError("failed", "errors.stale");
      // Removed before the run goes on, so a second answer is stale.
      waiting.delete(answer.requestId);
      if (answer.allow && answer.remember) remember(request);
      request.answered(answer);
    },
    active: (projectId, taskId) =>
      [...running.values()]
        .filter((run) => run.projectId === projectId && run.taskId === taskId)
        .map((run) => run.runId),
    waits: (projectId) => [...waiting.values()].some(({ run }) => run.projectId === projectId),
  };
}
