import type { ProfileView } from "@app/shared/ipc/accounts";
import { daysAgo, hoursAgo, inHours } from "./ago.ts";
import { REAL_BRAND } from "./brand.ts";

/** The accounts of somebody who works with Claude, and tried the two others. */
export const shopAccounts = (): readonly ProfileView[] => [
  {
    id: "claude:default",
    provider: "claude",
    label: "Tài khoản chính",
    mode: "login",
    createdAt: daysAgo(200),
    loginState: "logged_in",
    hasApiKey: false,
    inUse: true,
    email: "linh.bepmay@mail.example",
    usage: {
      at: hoursAgo(0.1),
      fiveHour: { leftPct: 58, resetsAt: inHours(2.4) },
      weekly: { leftPct: 71, resetsAt: inHours(76) },
    },
    modelChoices: REAL_BRAND.models!.claude,
    modelInfo: { model: "claude-opus-5-5", from: "observed", effort: "medium" },
  },
  {
    id: "claude:spare",
    provider: "claude",
    label: "Tài khoản phụ",
    mode: "login",
    createdAt: daysAgo(40),
    loginState: "logged_in",
    hasApiKey: false,
    inUse: false,
    email: "xuong.bepmay@mail.example",
    usage: {
      at: hoursAgo(5),
      fiveHour: { renewed: true },
      weekly: { leftPct: 12, resetsAt: inHours(30) },
    },
    modelChoices: REAL_BRAND.models!.claude,
    modelInfo: { model: "opus", from: "default", effort: "medium" },
  },
  {
    id: "codex:default",
    provider: "codex",
    label: "Codex",
    mode: "login",
    createdAt: daysAgo(60),
    loginState: "logged_in",
    hasApiKey: false,
    inUse: true,
    email: "linh.bepmay@mail.example",
    modelChoices: REAL_BRAND.models!.codex,
    modelInfo: { model: "gpt-6.2-sol", from: "default" },
  },
  {
    id: "antigravity:default",
    provider: "antigravity",
    label: "Google của Linh",
    mode: "subscription",
    createdAt: daysAgo(12),
    loginState: "logged_out",
    hasApiKey: false,
    inUse: false,
    modelChoices: REAL_BRAND.models!.antigravity,
    modelInfo: { model: "gemini-4-hydrogen-medium", from: "default" },
  },
];
