import type { LoginItem, SetupItem } from "@app/shared/ipc/setup";
import type { ProviderId } from "@app/shared/runs/run-events";

/** The check of each provider's tool and of its login. */
export const PROVIDER_ITEMS = {
  claude: { tool: "cli_claude", login: "login_claude" },
  codex: { tool: "cli_codex", login: "login_codex" },
  antigravity: { tool: "cli_antigravity", login: "login_antigravity" },
} as const satisfies Readonly<
  Record<ProviderId, { readonly tool: SetupItem; readonly login: LoginItem }>
>;
