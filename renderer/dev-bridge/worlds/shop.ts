import type { FakeBridgeSeed } from "../seed.ts";
import { furnished } from "./furnished.ts";
import { shopReply } from "./replies.ts";
import { project, talk, task } from "./work.ts";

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
  approvalRules: [
    {
      root: "D:\\Bếp Mây\\trang-dat-banh",
      name: "Trang đặt bánh Bếp Mây",
      rules: [
        { id: "rule-test", kind: "prefix", value: "npm test" },
        { id: "rule-photos", kind: "read", value: "D:\\Ảnh\\Bếp Mây" },
      ],
    },
  ],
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
