/*
 * Fills a furnished world with 60 projects and 15 loose ones to strain lists and labels. Only the
 * first project and the loose ones have tasks. The first project's nine extra tasks show the merge
 * and preparation states on t-0 to t-3, and the rest stay ordinary.
 */
import type { FakeBridgeSeed } from "../seed.ts";
import { furnished } from "./furnished.ts";
import { project, task } from "./work.ts";

/**
 * Long, very short and unbreakable names, handed out in turn by remainder: project 7 gets the
 * second. Tasks start one further on, so t-5 wraps round to the first.
 */
const WHAT = [
  "Trang giới thiệu và nhận đặt bánh sinh nhật theo ý riêng của từng khách quen",
  "Nguyễn Thị Mỹ Duyên",
  "Hợp đồng thuê mặt bằng đường Nguyễn Thượng Hiền, phường Xuân Hương, Đà Lạt",
  "Sổ công nợ nhà cung cấp bột, bơ, trứng và giấy gói",
  "Tết",
  "Kịch-bản-quay-phim-không-dấu-cách-dài-đến-mức-không-còn-chỗ-nào-để-xuống-dòng",
];

/** Somebody who never tidies up: many projects, and names that fit nowhere. */
export const many = (): FakeBridgeSeed => ({
  ...furnished(),
  projects: [
    ...Array.from({ length: 60 }, (_, n) =>
      project(`du-an-${n}`, `${WHAT[n % WHAT.length]}`, `du-an\\${n}`, n * 5),
    ),
    ...Array.from({ length: 15 }, (_, n) => ({
      ...project(`le-${n}`, `viec-${n}`, `viec-le\\viec-${n}`, n),
      loose: true as const,
    })),
  ],
  tasks: {
    "du-an-0": [
      task("main", WHAT[0]!, 900),
      ...Array.from({ length: 9 }, (_, n) => ({
        ...task(`t-${n}`, WHAT[(n + 1) % WHAT.length]!, n * 30, n + 1),
        ...(n === 0 && { merge: "waiting" as const }),
        ...(n === 1 && { merge: "needsUser" as const, files: ["dat-banh.html", "thanh-toan.js"] }),
        ...(n === 2 && { merge: "failed" as const }),
        ...(n === 3 && { prep: "preparing" as const }),
      })),
    ],
    ...Object.fromEntries(
      Array.from({ length: 15 }, (_, n) => [
        `le-${n}`,
        [task("main", WHAT[n % WHAT.length]!, n * 11)],
      ]),
    ),
  },
  taskCannotAdd: { "du-an-1": "noGit", "du-an-2": "oneOnly" },
});
