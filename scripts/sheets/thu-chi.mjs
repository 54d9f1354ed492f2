/*
 * Builds a cash book, a list of fixed costs with a monthly target, and a table that sums the book
 * by month. The month table takes only the target from the fixed costs, so rent counts in a month
 * once it is entered in the book. The fixed costs are built before the months, which need the
 * target's row, though their tab comes last.
 */
import { as, createSheet, day } from "./workbook.mjs";

const ROOM = 1_000;
/**
 * The note on the month sheet also says 24 in words. Entries after the last of these months aren't
 * summed.
 */
const MONTHS = 24;

const SAMPLES = [
  ["2026-01-02", "Bán hàng", "Ví dụ: tiền bán trong ngày", 2_400_000, null],
  ["2026-01-03", "Nguyên liệu", "Ví dụ: nhập hàng đầu tháng", null, 1_150_000],
  ["2026-01-05", "Mặt bằng", "Ví dụ: tiền thuê tháng 1", null, 5_000_000],
  ["2026-01-17", "Bán hàng", "Ví dụ: đơn đặt trước của khách quen", 9_600_000, null],
  ["2026-02-02", "Bán hàng", "Ví dụ: tiền bán trong ngày", 3_100_000, null],
  ["2026-02-05", "Mặt bằng", "Ví dụ: tiền thuê tháng 2", null, 5_000_000],
  ["2026-02-20", "Bán hàng", "Ví dụ: tiền bán cuối tuần", 8_200_000, null],
];

export function thuChi() {
  const book = createSheet("Ghi chép", [13, 18, 44, 16, 16]);
  book.add(as.title("Ghi chép thu chi"));
  book.add(as.note("Mỗi khoản một dòng. Xoá các dòng ghi “Ví dụ” khi bắt đầu ghi của mình."));
  const top = book.head("Ngày", "Nhóm", "Nội dung", "Tiền vào", "Tiền ra") + 1;
  for (let row = 0; row < ROOM; row++) {
    const [date, group = null, text = null, income = null, spent = null] = SAMPLES[row] ?? [];
    book.add(
      as.typedDay(date ? day(date) : null),
      as.typedText(group),
      as.typedText(text),
      as.typedMoney(income),
      as.typedMoney(spent),
    );
  }
  const column = (letter) => `'Ghi chép'!$${letter}$${top}:$${letter}$${top + ROOM - 1}`;

  const fixed = createSheet("Chi cố định", [40, 18, 44]);
  fixed.add(as.title("Tháng nào cũng phải chi"));
  fixed.add(as.note("Số trong ô vàng là ví dụ. Gõ số của bạn vào, bảng tự cộng."));
  const firstCost = fixed.head("Khoản", "Mỗi tháng", "Ghi chú") + 1;
  for (const [name, amount] of [
    ["Mặt bằng", 5_000_000],
    ["Điện, nước", 900_000],
    ["Mạng, điện thoại", 350_000],
    ...Array(7).fill([null, null]),
  ])
    fixed.add(as.typedText(name), as.typedMoney(amount), as.typedText());
  const costs = fixed.add(
    as.sumLabel("Cộng chi cố định"),
    as.sum(`=SUM(B${firstCost}:B${fixed.rows.length})`),
    as.sumLabel(),
  );
  const target = fixed.add(
    as.label("Muốn còn lại mỗi tháng"),
    as.typedMoney(6_000_000),
    as.remark("Bảng “Từng tháng” so với số này."),
  );
  fixed.add(
    as.sumLabel("Phải thu ít nhất mỗi tháng"),
    as.sum(`=B${costs}+B${target}`),
    as.remark("Chưa kể tiền nhập hàng."),
  );

  const months = createSheet("Từng tháng", [14, 18, 18, 18, 22]);
  months.add(as.title("Mỗi tháng còn lại bao nhiêu"));
  months.add(
    as.note("Tự tính từ “Ghi chép”, từ tháng có khoản đầu tiên. Đủ 24 tháng thì bắt đầu sổ mới."),
  );
  const first = months.head("Tháng", "Tiền vào", "Tiền ra", "Còn lại", "So với mức muốn có") + 1;
  for (let month = 0; month < MONTHS; month++) {
    // The first row goes from the earliest entry back to day 1 of its month: 2 January 2026 is
    // 46024, and 46024 - 2 + 1 is 46023. Later rows add a month to the row above. Without dates in
    // the book the first row is empty, and that passes down.
    const start =
      month === 0
        ? `MIN(${column("A")})-DAY(MIN(${column("A")}))+1`
        : `EDATE(A${first + month - 1},1)`;
    const isOpen = month === 0 ? `COUNT(${column("A")})=0` : `COUNT(A${first + month - 1})=0`;
    // Runs from the first of the month up to, but not including, the next first, so no entry falls
    // in two months. The limits are joined into criterion text such as `>=46023`.
    const within = `${column("A")},">="&A#,${column("A")},"<"&EDATE(A#,1)`;
    const when = (formula) => `=IF(COUNT(A#)=0,"",${formula})`;
    // The last column also stays empty for a month without entries, which would otherwise look
    // 6,000,000 short. January's samples leave 12,000,000 - 6,150,000 = 5,850,000, so 150,000
    // below the target.
    months.add(
      as.month(`=IF(${isOpen},"",${start})`),
      as.money(when(`SUMIFS(${column("D")},${within})`)),
      as.money(when(`SUMIFS(${column("E")},${within})`)),
      as.money(when("B#-C#")),
      as.money(when(`IF(COUNTIFS(${within})=0,"",D#-'Chi cố định'!$B$${target})`)),
    );
  }
  const last = months.rows.length;
  months.add(
    as.sumLabel("Cộng"),
    ...["B", "C", "D"].map((letter) => as.sum(`=SUM(${letter}${first}:${letter}${last})`)),
    as.sumLabel(),
  );
  return [book, months, fixed];
}
