import type { ChatRecord } from "@app/shared/ipc/chat-records";
import type { ProjectView } from "@app/shared/ipc/projects";
import type { SetupCheck } from "@app/shared/ipc/setup";
import type { TaskView } from "@app/shared/ipc/tasks";
import type { FakeBridgeSeed } from "../seed.ts";
import { shopAccounts } from "./accounts.ts";
import { daysAgo, hoursAgo } from "./ago.ts";
import { REAL_BRAND, REAL_MESSAGES, REAL_TEMPLATES } from "./brand.ts";
import { shopReply } from "./replies.ts";

const project = (id: string, title: string, folder: string, days: number): ProjectView => ({
  id,
  title,
  path: `D:\\Bếp Mây\\${folder}`,
  createdAt: daysAgo(days),
});

export function task(id: string, title: string, hours: number, n?: number): TaskView {
  return {
    id,
    title,
    titleSet: title !== "",
    createdAt: hoursAgo(hours + 5),
    updatedAt: hoursAgo(hours),
    running: false,
    merge: "idle",
    ...(n === undefined ? { place: "folder" } : { place: "copy", n }),
  };
}

/** A conversation of one question and one answer. */
export function talk(hours: number, asked: string, answered: string): readonly ChatRecord[] {
  const at = hoursAgo(hours);
  const runId = `earlier-${hours}`;
  const written = { v: 1, at } as const;
  const run = { ...written, type: "run", runId } as const;
  return [
    { ...written, type: "user", text: asked, attachments: [], profileId: "claude:default" },
    {
      ...run,
      event: {
        type: "run_started",
        sessionId: runId,
        provider: "claude",
        model: "claude-opus-5-5",
      },
    },
    { ...run, event: { type: "tool_call", kind: "read", target: "gioi-thieu.md" } },
    { ...run, event: { type: "tool_result", ok: true } },
    { ...written, type: "text", runId, text: answered },
    { ...run, event: { type: "run_finished", status: "success", sessionId: runId } },
  ];
}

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
    fixKey: "setup.fix.cli_antigravity",
  },
  { item: "login_claude", state: "ok", blocking: false },
  { item: "login_codex", state: "ok", blocking: false },
  { item: "login_antigravity", state: "missing", blocking: false, action: "accounts" },
];

/** What every invented computer has: the program's real face, and an AI that answers. */
export const furnished = (): FakeBridgeSeed => ({
  now: () => new Date(),
  brand: REAL_BRAND,
  messages: REAL_MESSAGES["vi"]!,
  templates: REAL_TEMPLATES,
  checks: READY_CHECKS,
  profiles: shopAccounts(),
  lead: "claude",
  live: { reply: shopReply },
});

/** Linh bakes in Đà Lạt and sells online: a week before Tết, and there is plenty to do. */
export const shop = (): FakeBridgeSeed => ({
  ...furnished(),
  projects: [
    project("dat-banh", "Trang đặt bánh Bếp Mây", "trang-dat-banh", 11),
    project("qua-tet", "Hộp quà Tết 2027", "qua-tet-2027", 20),
    project("lop-hoc", "Lớp làm bánh cuối tuần", "lop-cuoi-tuan", 35),
    project("thu-chi", "Sổ thu chi 2026", "so-thu-chi", 351),
    { ...project("viec-1", "viec", "viec-le\\viec", 0.2), loose: true },
    { ...project("viec-2", "viec-2", "viec-le\\viec-2", 0.3), loose: true },
  ],
  tasks: {
    "dat-banh": [
      task("main", "Trang đặt bánh", 300),
      task("qr", "Chuyển khoản bằng mã QR", 0.1, 1),
      task("gioi-thieu", "Viết lại trang giới thiệu", 0.2, 2),
      task("anh", "Làm rõ ảnh bánh bị mờ", 49, 3),
    ],
    "qua-tet": [task("main", "", 400)],
    "lop-hoc": [task("main", "", 600)],
    "thu-chi": [task("main", "", 900)],
    "viec-1": [task("main", "Tính giá combo 6 hộp bánh", 0.5)],
    "viec-2": [task("main", "Dịch thư gửi xưởng in hộp", 3)],
  },
  taskHistory: {
    "dat-banh/anh": talk(
      49,
      "Ảnh bánh chuối bị mờ, làm rõ giúp mình.",
      "Mình đã làm rõ 4 ảnh. Ảnh cũ vẫn nằm trong thư mục `anh/goc`.",
    ),
    "viec-2/main": talk(
      3,
      "Dịch thư này sang tiếng Anh để gửi xưởng in hộp.",
      "Thư đã dịch xong, giọng lịch sự và ngắn. Bạn xem trong `thu-xuong-in.md`.",
    ),
  },
  removeRefusal: { "thu-chi": "projects.error.remove_busy" },
  removeBlockers: { "thu-chi": [{ kind: "held_post", count: 2 }] },
  live: {
    reply: shopReply,
    sent: [
      {
        projectId: "dat-banh",
        taskId: "qr",
        profileId: "claude:default",
        text: "Khách hay hỏi số tài khoản. Cài thêm phần chuyển khoản có mã QR vào trang đặt bánh giúp mình nhé.",
        attachments: [],
      },
    ],
  },
});
