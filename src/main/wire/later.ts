import type { Logins } from "../services/accounts/login-memory.ts";
import type { ChatService } from "../services/chat/chat.ts";
import type { SetupService } from "../services/setup/setup.ts";
import type { TasksApi } from "../services/tasks/tasks-api.ts";

/**
 * Services that others need but that are made after them. Until all of them stand, nobody works yet:
 * a port that asks for one that is missing answers as if there were nothing to tell.
 */
export interface Later {
  logins?: Logins;
  setup?: SetupService;
  chat?: ChatService;
  tasksApi?: TasksApi;
}
