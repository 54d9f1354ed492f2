import type { FakeBridgeSeed } from "../seed.ts";
import { shopAccounts } from "./accounts.ts";
import { hoursAgo, inHours } from "./ago.ts";
import { exhaustedReply } from "./replies.ts";
import { shop } from "./shop.ts";

/** The bakery on the day on which Claude has nothing left, and the update waits. */
export const noQuota = (): FakeBridgeSeed => ({
  ...shop(),
  profiles: shopAccounts().map((account) =>
    account.provider === "claude"
      ? {
          ...account,
          quota: { until: inHours(2.4) },
          usage: {
            at: hoursAgo(0.1),
            fiveHour: { leftPct: 0, resetsAt: inHours(2.4) },
            weekly: { leftPct: 6, resetsAt: inHours(30) },
          },
        }
      : account,
  ),
  live: { reply: exhaustedReply },
});

/** Everything at the window's edge that asks for attention, at once. */
export const notices = (): FakeBridgeSeed => ({
  ...shop(),
  updateReady: "1.4.0",
  busy: { chats: 1, teams: 1, approvals: 1 },
  unreadable: [
    { id: 1, name: "projects.json", folder: "du-lieu", reason: "not_json" },
    { id: 2, name: "tasks.json", folder: "trang-dat-banh", reason: "newer" },
  ],
});
