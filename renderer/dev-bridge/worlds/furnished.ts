/*
 * Defines the well-equipped computer that other worlds start from and override. It joins the real
 * brand with accounts, files, save points, fixed answers and a live seed. furnished is a function,
 * so the accounts' relative times are worked out anew for each world, while the checks and answers
 * are shared constants that callers must copy rather than change.
 */
import type { Handlers } from "@app/shared/ipc/channels";
import type { SetupCheck } from "@app/shared/ipc/setup";
import type { FakeBridgeSeed } from "../seed.ts";
import { shopAccounts } from "./accounts.ts";
import { hoursAgo } from "./ago.ts";
import { branded, REAL_TEMPLATES } from "./brand.ts";
import { PROJECT_FILES, SAVE_POINTS } from "./project-files.ts";
import { shopReply } from "./replies.ts";

/**
 * bareComputer derives its missing checks from these. It builds a fix key from the part of the
 * item before the underscore, so cli_codex gives setup.fix.cli.missing; a renamed item needs a
 * matching text.
 */
export const READY_CHECKS: readonly SetupCheck[] = [
  { item: "windows", state: "ok", blocking: true, version: "10.0.26100" },
  { item: "user_folder", state: "ok", blocking: false },
  { item: "disk", state: "ok", blocking: true },
  { item: "git", state: "ok", blocking: true, version: "2.47.0" },
  { item: "node", state: "ok", blocking: true, version: "24.11.0" },
  { item: "python", state: "ok", blocking: false, optional: true, version: "3.13.1" },
  { item: "cli_claude", state: "ok", blocking: false, version: "2.1.0" },
  { item: "cli_codex", state: "ok", blocking: false, version: "0.98.0" },
  {
    item: "cli_antigravity",
    state: "missing",
    blocking: false,
    fixKey: "setup.fix.cli.missing",
  },
  { item: "login_claude", state: "ok", blocking: false },
  { item: "login_codex", state: "ok", blocking: false },
  { item: "login_antigravity", state: "missing", blocking: false, action: "accounts" },
];

/**
 * The hunk header must agree with the lines below it: two unchanged lines and one replaced make
 * three on each side.
 */
const PATCH = `--- a/dat-banh.html
+++ b/dat-banh.html
@@ -18,3 +18,3 @@
 <h2>Đơn của bạn</h2>
-<p>Nhắn tin để lấy số tài khoản.</p>
+<vietqr-code bank="970436" amount="420000"></vietqr-code>
 <button>Tôi đã chuyển khoản</button>`;

/**
 * Being functions, these work out their answer per request, so previousStartAt stays 15 hours back
 * however long the page is open.
 */
const ANSWERS: Partial<Handlers> = {
  "app.info": () => ({ version: "1.3.0", buildId: "browser", contractVersion: 1, os: "win" }),
  "home.get": () => ({ previousStartAt: hoursAgo(15) }),
  "chat.changeDiff": () => ({ patch: PATCH }),
  "chat.commands": () => ({
    commands: [
      { name: "compact" },
      { name: "gia-si", description: "Tính giá sỉ từ bảng giá lẻ" },
      { name: "tra-loi-khach", description: "Soạn câu trả lời khách theo giọng của tiệm" },
    ],
  }),
  "signals.preview": () => ({
    text: JSON.stringify(
      { day: "2026-12-22", chats: 6, posts: 2, errors: { network: 1 } },
      null,
      2,
    ),
  }),
};

/** What every invented computer has: the program's real face, and an AI that answers. */
export const furnished = (): FakeBridgeSeed => ({
  // Uses the real clock instead of the world's fixed start, so new stamps fit the accounts and
  // save points, which are dated relative to the present.
  now: () => new Date(),
  ...branded,
  templates: REAL_TEMPLATES,
  checks: READY_CHECKS,
  profiles: shopAccounts(),
  lead: "claude",
  files: PROJECT_FILES,
  savePoints: SAVE_POINTS,
  answers: ANSWERS,
  live: { reply: shopReply },
});
