import { runModelName } from "../runs/model-labels.ts";
import { EFFORTS } from "../runs/run-events.ts";
import { RUN_MODE_IDS } from "../runs/run-modes.ts";
import { QUESTION_ANSWER_MAX } from "./approvals.ts";
import { empty, filePath, id, label, longText } from "./fields.ts";
import {
  arrayOf,
  bool,
  literal,
  matching,
  num,
  object,
  oneOf,
  recordOf,
  str,
  where,
  whole,
} from "./guard-kit.ts";
import type { Guarded } from "./guard-kit.ts";
import { taskId } from "./tasks.ts";

export const effort = oneOf(EFFORTS);
export const postStyle = matching(/^[a-z0-9-]{1,64}$/);

/** The generation of a task's held run mode. */
export const isRunModeGen = whole(0);

const runMode = oneOf(RUN_MODE_IDS);

const chatSendShape = object(
  {
    projectId: id,
    profileId: id,
    text: longText,
    /** References that "chat.attach" answered. */
    attachments: arrayOf(filePath, 20),
  },
  {
    postMode: bool,
    postStyle,
    /** The compass stage that this chat guides through. */
    stage: num,
    model: runModelName,
    effort,
    /** Without it, the project's main task. */
    taskId,
    newConversation: literal(true),
    /** Send the text as it is, as a command of the AI tool. */
    command: literal(true),
    runMode,
    /** The generation of the task's held run mode that the page last read. */
    runModeGen: isRunModeGen,
  },
);
export type ChatSendRequest = Guarded<typeof chatSendShape>;

export const chatSend = where(
  chatSendShape,
  (request) =>
    (request.postStyle === undefined || request.postMode === true) &&
    (request.runModeGen !== undefined) ===
      (request.runMode !== undefined && request.taskId !== undefined),
);

const chatSetRunModeShape = object(
  { projectId: id, taskId, profileId: id },
  { runMode, leavePlan: literal(true), expectGen: isRunModeGen },
);

export const chatSetRunMode = where(
  chatSetRunModeShape,
  (request) => (request.runMode !== undefined) !== (request.leavePlan !== undefined),
);

export const chatRequestValidators = {
  "chat.send": chatSend,
  "chat.stop": object({ runId: id }),
  "chat.commands": object({ projectId: id, profileId: id }),
  "chat.runMode": object({ projectId: id, taskId, profileId: id }),
  "chat.setRunMode": chatSetRunMode,
  "chat.changeDiff": object(
    { projectId: id, from: str(7, 64), to: str(7, 64), file: filePath },
    { taskId: id },
  ),
  "chat.files": object({ projectId: id, query: str(0, 200) }, { taskId: id }),
  "chat.attach": object({ projectId: id, fileName: label, dataBase64: str(1, 14_000_000) }),
  "chat.answerApproval": object(
    { requestId: id, allow: bool },
    {
      remember: bool,
      message: str(0, 500),
      /** By question. */
      answers: recordOf(str(1, QUESTION_ANSWER_MAX), 4),
    },
  ),
};

/** A slash command that an AI tool offers. */
const chatCommand = object({ name: str() }, { description: str(0, 400) });
export type ChatCommand = Guarded<typeof chatCommand>;

/** The run mode held for a task; in a plan mode with the one to go back to. */
const heldRunMode = object({ runMode, gen: isRunModeGen }, { planReturn: runMode });
export type HeldRunMode = Guarded<typeof heldRunMode>;

export const chatResponses = {
  "chat.send": object({ runId: id }, { styleKnown: bool }),
  "chat.stop": empty,
  "chat.commands": object({ commands: arrayOf(chatCommand, 500) }),
  "chat.runMode": heldRunMode,
  "chat.setRunMode": heldRunMode,
  "chat.changeDiff": object({ patch: str(0, 200_000) }),
  "chat.files": object({ files: arrayOf(filePath, 30) }),
  "chat.attach": object({ ref: filePath }),
  "chat.answerApproval": empty,
};
