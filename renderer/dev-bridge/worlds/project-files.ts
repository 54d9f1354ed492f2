/*
 * Holds the invented project folder and its save points. dirs lists each folder by path, and reads
 * gives the content under the file's full path, so an entry must be added to both to be listed and
 * opened. A plain string in reads is a refusal's text key, which is how the video and the damaged
 * spreadsheet fail to open.
 */
import type { SavePoint } from "@app/shared/ipc/team";
import type { FakeBridgeSeed } from "../seed.ts";
import { hoursAgo } from "./ago.ts";

/**
 * The listed size is taken from this text's length, as for the other written-out files, so an edit
 * here needs no second change.
 */
const PRICES = `ten,gia,con
Hộp 6 bánh hạnh nhân,300000,14
Bánh chuối yến mạch,120000,8
Bánh mì phô mai,45000,30`;

/**
 * Covers a heading, bold text, a table, and a ticked and an open checkbox, so the markdown view
 * has each to show.
 */
const NOTES = `# Bếp Mây

Bánh nướng mỗi sáng ở **Đà Lạt**. Đặt trước 17 giờ, sáng hôm sau nhận.

| Món | Giá |
| --- | --- |
| Hộp 6 bánh hạnh nhân | 300.000 ₫ |
| Bánh chuối yến mạch | 120.000 ₫ |

- [x] Chụp lại ảnh bánh chuối
- [ ] Hỏi giá hộp quà Tết`;

const PAGE = `<h1>Bếp Mây</h1>
<p>Bánh nướng mỗi sáng ở Đà Lạt</p>
<button>Đặt bánh</button>`;

/**
 * It is percent-encoded where it becomes a data URL; otherwise the # of the first colour would
 * start a fragment and cut the picture off.
 */
const PICTURE = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 200">
  <rect width="320" height="200" fill="#f3e3cf"/>
  <circle cx="160" cy="104" r="62" fill="#b9793a"/>
  <circle cx="160" cy="98" r="56" fill="#d79a52"/>
</svg>`;

/**
 * truncated marks content that is only the beginning of a file. The order list is given as 4,000
 * lines of 23 characters, 92,000 in all, against a listed size of 2,400,000.
 */
const text = (kind: "text" | "markdown", content: string, truncated = false) => ({
  kind,
  text: content,
  truncated,
});

/** The folder of the bakery's order page, with a file for each way in which one can be shown. */
export const PROJECT_FILES: NonNullable<FakeBridgeSeed["files"]> = {
  dirs: {
    "": [
      { name: "anh", kind: "dir" },
      { name: "tai-lieu", kind: "dir" },
      { name: "bang-gia.csv", kind: "file", size: PRICES.length },
      { name: "dat-banh.html", kind: "file", size: PAGE.length },
      { name: "ghi-chu.md", kind: "file", size: NOTES.length },
      { name: "so-don-hang.txt", kind: "file", size: 2_400_000 },
    ],
    anh: [
      { name: "banh-hanh-nhan.svg", kind: "file", size: PICTURE.length },
      { name: "Ảnh chụp buổi làm bánh cuối tuần ở Đà Lạt (bản gốc).mov", kind: "file", size: 8e8 },
    ],
    "tai-lieu": [
      { name: "bao-gia.docx", kind: "file", size: 48_000 },
      { name: "thu-chi.xlsx", kind: "file", size: 91_000 },
      { name: "trong", kind: "dir" },
    ],
    "tai-lieu/trong": [],
  },
  reads: {
    "bang-gia.csv": text("text", PRICES),
    "dat-banh.html": text("text", PAGE),
    "ghi-chu.md": text("markdown", NOTES),
    "so-don-hang.txt": text("text", "BEPMAY 1042  420.000 ₫\n".repeat(4_000), true),
    "anh/banh-hanh-nhan.svg": {
      kind: "image",
      dataUrl: `data:image/svg+xml,${encodeURIComponent(PICTURE)}`,
    },
    "anh/Ảnh chụp buổi làm bánh cuối tuần ở Đà Lạt (bản gốc).mov": "ui.files.error.noPreview",
    "tai-lieu/bao-gia.docx": { kind: "viewer", ext: "docx", size: 48_000 },
    "tai-lieu/thu-chi.xlsx": "ui.files.error.damaged",
  },
};

/**
 * Newest first, and a new entry should keep that order. The builder's pair encloses one build
 * round, from 50 to 49 hours ago. Times are fixed when the module loads.
 */
export const SAVE_POINTS: readonly SavePoint[] = [
  { id: "9be07c31fa", at: hoursAgo(0.4), summary: "Thêm mã QR vào trang đặt bánh" },
  { id: "4f1c2d9a7b", at: hoursAgo(26), summary: "Sửa giờ mở cửa dịp lễ" },
  {
    id: "77ad0e15c2",
    at: hoursAgo(49),
    summary: "sandrel: after build round 1",
    role: "builder",
  },
  {
    id: "1d20b6f48e",
    at: hoursAgo(50),
    summary: "sandrel: before build round 1",
    role: "builder",
  },
  { id: "c3f5510a96", at: hoursAgo(260), summary: "Bắt đầu dự án" },
];
