/*
 * Scripts what the pretend AI does in answer to a chat message, as lists of run steps. Small
 * builders make the steps, longer scripts string them together, and a reply function picks the
 * script that fits the request. A script that needs the person's consent holds an ask step: its
 * refused list is what is said after a no, and the steps behind it are the path after a yes. The
 * scripts are built when the module loads and shared between runs, so they must stay unchanged.
 */
import type { Reply, RunStep } from "../live/live-seed.ts";

const say = (text: string): RunStep => ({ type: "text_delta", text });
/**
 * The number done is both a count and an index: items before it are done, the item at it is
 * running. With four texts, 1 gives done, running, pending, pending, and 4 leaves none running.
 */
const todo = (texts: readonly string[], done: number): RunStep => ({
  type: "todo",
  items: texts.map((text, n) => ({
    text,
    state: n < done ? "done" : n === done ? "running" : "pending",
  })),
});
/**
 * Returns the call and its result as a pair, so callers spread it and it takes up two places in a
 * script.
 */
const tool = (
  kind: "read" | "edit" | "command" | "web",
  target: string,
  ok = true,
): readonly RunStep[] => [
  { type: "tool_call", kind, target },
  { type: "tool_result", ok },
];
/**
 * Only the filling of the context varies: 48_000 of 200_000 shows 24 percent, 172_000 shows 86.
 * Usage and quota are the same after every script.
 */
const spent = (usedTok: number): readonly RunStep[] => [
  { type: "context", usedTok, windowTok: 200_000, cacheTtlSec: 300 },
  { type: "usage", inTok: 18_400, outTok: 2_150, cacheTok: 61_000, cost: { usd: 0.21 } },
  { type: "quota", fiveHour: { usedPct: 44 }, weekly: { usedPct: 30 } },
];

const QR_STEPS = [
  "Đọc trang đặt bánh và thông tin ngân hàng",
  "Tạo mã QR theo số tiền của từng đơn",
  "Đặt mã QR dưới nút Đặt bánh",
  "Thử trên màn hình điện thoại",
];

/**
 * The two files are the ones that the script below edits, so the notice has to change along with
 * those steps.
 */
const CHANGES: RunStep = {
  type: "notice",
  notice: {
    type: "changes",
    from: "4f1c2d9a7b",
    to: "9be07c31fa",
    files: [
      { path: "dat-banh.html", status: "M" },
      { path: "thanh-toan.js", status: "A" },
    ],
  },
};

/** Works through a list, changes two files and tells what came of it. */
const work: readonly RunStep[] = [
  todo(QR_STEPS, 0),
  ...tool("read", "dat-banh.html"),
  ...tool("read", "ho-so-cong-ty.md"),
  todo(QR_STEPS, 1),
  ...tool("edit", "thanh-toan.js"),
  todo(QR_STEPS, 2),
  ...tool("edit", "dat-banh.html"),
  todo(QR_STEPS, 3),
  ...tool("command", "npm test"),
  todo(QR_STEPS, 4),
  say(
    "Xong rồi. Khách chọn bánh, bấm **Đặt bánh** là thấy mã QR đúng số tiền, nội dung chuyển khoản ghi sẵn tên đơn.",
  ),
  ...spent(48_000),
  CHANGES,
];

const permission: readonly RunStep[] = [
  todo(QR_STEPS, 0),
  ...tool("read", "dat-banh.html"),
  ...tool("read", "ho-so-cong-ty.md"),
  todo(QR_STEPS, 1),
  {
    type: "ask",
    ask: {
      tool: "Bash",
      target: "npm install qrcode",
      class: "install",
      inside: true,
      headline: "Cài thêm phần tạo mã QR",
      remember: { kind: "prefix", value: "npm install" },
    },
    refused: [say("Vâng, mình không cài thêm gì. Bạn muốn làm phần mã QR theo cách nào?")],
  },
  ...tool("command", "npm install qrcode"),
  ...work.slice(5),
];

/**
 * One ask with two questions: the first takes several choices, the second just one, and its
 * options have no description. The steps after it are fixed, whatever was chosen.
 */
const question: readonly RunStep[] = [
  {
    type: "ask",
    ask: {
      tool: "AskUserQuestion",
      target: "",
      class: "unknown",
      inside: false,
      headline: "Khách nhận bánh bằng cách nào?",
      questions: [
        {
          header: "Giao bánh",
          question: "Khách nhận bánh bằng cách nào?",
          multiSelect: true,
          options: [
            { label: "Giao tận nơi", description: "Trang hỏi thêm địa chỉ và giờ giao." },
            { label: "Đến tiệm lấy", description: "Trang hiện địa chỉ tiệm và giờ mở cửa." },
          ],
        },
        {
          header: "Đặt cọc",
          question: "Đơn từ bao nhiêu tiền thì cần đặt cọc?",
          multiSelect: false,
          options: [{ label: "500.000 ₫" }, { label: "1.000.000 ₫" }, { label: "Không cần" }],
        },
      ],
    },
    refused: [say("Vậy mình làm cách thường gặp: giao tận nơi, không đặt cọc.")],
  },
  say("Cảm ơn bạn. Mình ghi hai điều này vào trang đặt bánh."),
  ...tool("edit", "dat-banh.html"),
  ...spent(31_000),
];

const PLAN = `# Thêm mã QR vào trang đặt bánh

1. Đọc thông tin ngân hàng trong hồ sơ công ty.
2. Tạo mã QR theo số tiền của từng đơn.
3. Đặt mã QR dưới nút **Đặt bánh**.
4. Thử trên điện thoại, cả khi mạng chậm.

Trang cũ vẫn còn ở điểm lưu gần nhất.`;

/**
 * The reads come before the ask, because the plan rests on them. After a yes the whole of work
 * follows, its own reads included.
 */
const plan: readonly RunStep[] = [
  ...tool("read", "dat-banh.html"),
  ...tool("read", "ho-so-cong-ty.md"),
  {
    type: "ask",
    ask: {
      tool: "ExitPlanMode",
      target: "",
      class: "unknown",
      inside: false,
      headline: "Thêm mã QR vào trang đặt bánh",
      plan: PLAN,
    },
    refused: [say("Mình giữ nguyên trang. Bạn muốn đổi chỗ nào trong kế hoạch?")],
  },
  ...work,
];

/**
 * The sentence breaks off on purpose in the middle, as the limit strikes during the answer. The
 * reset time is reckoned once, at module load: 2.4 hours is 2 hours 24 minutes from then, not from
 * the message.
 */
const quota: readonly RunStep[] = [
  todo(QR_STEPS, 0),
  ...tool("read", "dat-banh.html"),
  say("Mình xem trang đặt bánh trước, rồi"),
  {
    type: "rate_limited",
    resetAt: new Date(Date.now() + 2.4 * 3_600_000).toISOString(),
    window: "five_hour",
  },
];

/**
 * Builds the steps once and returns a reply that hands out that same list. The detail key is left
 * out, not set to undefined, when there is none.
 */
const failing = (category: "network" | "auth" | "cli_crashed", detail?: string): Reply => {
  const steps: readonly RunStep[] = [
    ...tool("read", "dat-banh.html"),
    { type: "error", category, ...(detail !== undefined && { detail }) },
  ];
  return () => steps;
};

/**
 * Each section ends in a newline and the join adds another, so a blank line parts it from the next
 * heading.
 */
const LONG = Array.from(
  { length: 24 },
  (_, n) =>
    `## Món ${n + 1}\n\nBánh **hạnh nhân** nướng trong ngày, để được 5 ngày ở nơi mát. Hộp 6 chiếc giá 300.000 ₫.\n`,
).join("\n");

/** What the AI does, by a word in the message. Whatever else is asked gets done. */
const BY_WORD: readonly (readonly [RegExp, Reply])[] = [
  [/xin phép|cài/i, () => permission],
  [/hỏi/i, () => question],
  [/kế hoạch/i, () => plan],
  [/hạn mức/i, () => quota],
  [/mất mạng/i, failing("network")],
  [/đăng nhập/i, failing("auth")],
  [/hỏng/i, failing("cli_crashed")],
  [/nhóm/i, () => [say("Việc này nhiều phần, mình giao cho nhóm AI."), { type: "team" }]],
  [/dài/i, () => [say(LONG), ...spent(172_000)]],
];

/**
 * A command comes first, then plan mode, and only then the words, so in plan mode no word in the
 * text matters.
 */
export const shopReply: Reply = (request) => {
  if (request.command) return [{ type: "compacted" }, ...spent(9_000)];
  if (request.runMode === "plan") return plan;
  // The first match in table order wins: a message with both "hỏi" and "cài" gets the permission
  // script. The patterns have no g flag, so test keeps no position between messages.
  return BY_WORD.find(([word]) => word.test(request.text))?.[1](request) ?? work;
};

/** An account with nothing left: whatever is asked, it stops on the way. */
export const exhaustedReply: Reply = () => quota;
