/*
 * Builds two unlinked sheets for someone starting alone: tasks placed into weeks by the hours
 * available, and savings followed over twelve months. Both carry a running figure down the rows,
 * so row order matters: a task's week depends on the hours listed above it, and a month begins
 * with what the one before left.
 */
import { as, createSheet, ratio } from "./workbook.mjs";

function work() {
  const sheet = createSheet("Việc và giờ", [50, 12, 14, 16, 12]);
  sheet.add(as.title("Làm gì trước, mất bao lâu"));
  sheet.add(as.note("Các việc và số giờ là ví dụ. Việc trên làm trước việc dưới."));
  const hours = sheet.add(
    as.label("Số giờ mỗi tuần"),
    as.typedNumber(15),
    as.note("Trừ sẵn ngày nghỉ, ngày bận việc nhà."),
  );
  const first = sheet.head("Việc", "Số giờ", "Cộng dồn", "Xong ở tuần", "Đã xong") + 1;
  // The running sum is pinned at the first task and ends at its own row. At 15 hours a week the
  // third task ends after 12 + 6 + 15 = 33 hours, so in week 3. Rows without hours stay empty.
  for (const [name = null, needs = null] of [
    ["Hỏi chuyện 10 người có thể sẽ mua", 12],
    ["Viết một trang: bán gì, cho ai, giá bao nhiêu", 6],
    ["Bán thử cho 3 người đầu tiên", 15],
    ["Giao hàng, nghe họ góp ý", 12],
    ["Sửa lại theo góp ý", 15],
    ["Bán cho 10 người tiếp theo", 24],
    ["Ghi lại cách làm thành từng bước", 6],
    ...Array(13).fill([]),
  ])
    sheet.add(
      as.typedText(name),
      as.typedNumber(needs),
      as.number(`=IF(COUNT(B#)=0,"",SUM(B$${first}:B#))`),
      as.number(`=IF(COUNT(B#)=0,"",ROUNDUP(${ratio("C#", `$B$${hours}`)},0))`),
      as.typedText(),
    );
  const last = sheet.rows.length;
  sheet.add(
    as.sumLabel("Cả kế hoạch"),
    as.sumNumber(`=SUM(B${first}:B${last})`),
    as.sumLabel("giờ"),
    as.sumNumber(`=ROUNDUP(${ratio("B#", `$B$${hours}`)},0)`),
    as.sumLabel("tuần"),
  );
  return sheet;
}

function money() {
  const sheet = createSheet("Tiền 12 tháng", [34, 18, 18, 18, 20]);
  sheet.add(as.title("Tiền để dành đủ đến bao giờ"));
  sheet.add(as.note("Số trong ô vàng là ví dụ. Gõ số của bạn vào, bảng tự tính lại."));
  const savings = sheet.add(as.label("Tiền để dành"), as.typedMoney(72_000_000));
  const living = sheet.add(as.label("Chi ăn ở mỗi tháng"), as.typedMoney(12_000_000));
  // Rounded down because a part of a month doesn't count as covered: 72,000,000 / 12,000,000 gives
  // 6.
  sheet.add(
    as.label("Không có đồng thu nào thì đủ sống"),
    as.number(`=INT(${ratio(`B${savings}`, `B${living}`)})`),
    as.note("tháng"),
  );
  const first =
    sheet.head("Tháng", "Thu từ việc này", "Chi cho việc này", "Chi ăn ở", "Còn lại") + 1;
  // `income` and `spent` are in millions and pair up by position. Month one adds to the savings
  // cell, later months to the balance one row up: 72 + 0 - 3 - 12 leaves 57 million.
  const income = [0, 1.5, 3, 5, 7, 9, 11, 12, 13, 14, 15, 15];
  const spent = [3, 2, 1.5, 1.5, 1.5, 2, 2, 2, 2, 2, 2, 2];
  income.forEach((amount, month) =>
    sheet.add(
      as.label(`Tháng thứ ${month + 1}`),
      as.typedMoney(amount * 1_000_000),
      as.typedMoney(spent[month] * 1_000_000),
      as.money(`=$B$${living}`),
      as.sum(`=${month === 0 ? `$B$${savings}` : `E${first + month - 1}`}+B#-C#-D#`),
    ),
  );
  const last = sheet.rows.length;
  sheet.add(
    as.sumLabel("Cả năm"),
    ...["B", "C", "D"].map((letter) => as.sum(`=SUM(${letter}${first}:${letter}${last})`)),
    as.sumLabel(),
  );
  // Catches a dip that the last month wouldn't show: 8,000,000 in months nine and ten, against
  // 10,000,000 at the end.
  sheet.add(
    as.sumLabel("Lúc ít tiền nhất còn"),
    as.sum(`=MIN(E${first}:E${last})`),
    as.note("Số đỏ là không đủ tiền."),
  );
  return sheet;
}

export const onePersonPlan = () => [work(), money()];
