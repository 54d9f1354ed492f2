/*
 * Builds the sheets for raising money: what it is spent on, the cash left over twelve months, and
 * giving up a share next to taking a loan. `uses` runs first and returns references to two cells.
 * The amount asked for feeds the share and loan sheet, while the sum of the listed uses opens the
 * twelve months, so the two later sheets start from different figures whenever the list doesn't
 * add up to the amount.
 */
import { as, createSheet, ratio } from "./workbook.mjs";

function uses() {
  const sheet = createSheet("Dùng vốn", [42, 18, 12, 50]);
  sheet.add(as.title("Tiền dùng vào đâu"));
  sheet.add(as.note("Số trong ô vàng là ví dụ. Gõ số của bạn vào, bảng tự tính lại."));
  const amount = sheet.add(as.label("Số tiền cần"), as.typedMoney(500_000_000));
  const first = sheet.head("Khoản", "Số tiền", "Phần", "Đổi lại được gì") + 1;
  const rows = [
    ["Máy móc", 220_000_000, "Làm gấp đôi mỗi ngày"],
    ["Sửa xưởng", 80_000_000, "Đủ điều kiện an toàn thực phẩm"],
    ["Nguyên liệu", 90_000_000, "Đủ làm 2 tháng"],
    ["Quảng cáo", 50_000_000, "Thử ba kênh bán"],
    ["Dự phòng", 60_000_000, "Giữ cho tháng bán chậm"],
    ...Array(5).fill([]),
  ];
  // Worked out before the rows exist because each share formula points down at the sum. It holds
  // only while every entry adds one row and the sum comes right after them.
  const total = first + rows.length;
  for (const [name = null, cost = null, result = null] of rows)
    sheet.add(
      as.typedText(name),
      as.typedMoney(cost),
      as.percent(`=IF(COUNT(B#)=0,"",${ratio("B#", `B$${total}`)})`),
      as.typedText(result),
    );
  sheet.add(
    as.sumLabel("Cộng"),
    as.sum(`=SUM(B${first}:B${total - 1})`),
    as.sumLabel(),
    as.sumLabel(),
  );
  sheet.add(
    as.label("Chưa nói dùng vào đâu"),
    as.sum(`=B${amount}-B${total}`),
    as.label(),
    as.remark("Phải bằng 0. Số đỏ là kể nhiều hơn số tiền cần."),
  );
  return { sheet, amount: `'${sheet.name}'!$B$${amount}`, total: `'${sheet.name}'!$B$${total}` };
}

function year({ total }) {
  const sheet = createSheet("12 tháng", [16, 18, 18, 18, 18, 18]);
  sheet.add(as.title("12 tháng sau khi nhận vốn"));
  sheet.add(as.note("Số trong ô vàng là ví dụ. Người góp vốn sẽ hỏi số này ở đâu ra."));
  const share = sheet.add(as.label("Giá vốn"), as.typedPercent(0.45), as.note("của tiền bán được"));
  const first =
    sheet.head("Tháng", "Tiền bán được", "Giá vốn", "Chi cố định", "Dùng vốn", "Còn trong quỹ") + 1;
  // In millions, and paired by position with `spent`; a month missing there would turn into NaN.
  const sales = [60, 60, 75, 90, 105, 120, 130, 140, 150, 160, 170, 180];
  const spent = [220, 80, 90, 25, 25, 0, 0, 0, 0, 0, 0, 0];
  // Month one starts from the listed uses, later months from the fund one row up: 500 + 60 - 27 -
  // 42 - 220 leaves 271 million.
  sales.forEach((sold, month) =>
    sheet.add(
      as.label(`Tháng thứ ${month + 1}`),
      as.typedMoney(sold * 1_000_000),
      as.money(`=B#*$B$${share}`),
      as.typedMoney(42_000_000),
      as.typedMoney(spent[month] * 1_000_000),
      as.sum(`=${month === 0 ? total : `F${first + month - 1}`}+B#-C#-D#-E#`),
    ),
  );
  const last = sheet.rows.length;
  sheet.add(
    as.sumLabel("Cả năm"),
    ...["B", "C", "D", "E"].map((letter) => as.sum(`=SUM(${letter}${first}:${letter}${last})`)),
    as.sumLabel(),
  );
  // Shows a low point that the year's end would hide: here 64,500,000 in month five.
  sheet.add(
    as.sumLabel("Lúc ít nhất"),
    ...Array.from({ length: 4 }, () => as.sumLabel()),
    as.sum(`=MIN(F${first}:F${last})`),
  );
  return sheet;
}

function shareOrLoan({ amount }) {
  const sheet = createSheet("Góp hay vay", [46, 18, 56]);
  sheet.add(as.title("Nhận góp vốn hay vay"));
  sheet.add(as.note("Số trong ô vàng là ví dụ."));
  sheet.head("Nhận góp vốn", "Số", "Cách hiểu");
  const worth = sheet.add(
    as.label("Hai bên đồng ý việc này đáng giá"),
    as.typedMoney(2_000_000_000),
    as.remark("Tính trước khi tiền mới vào."),
  );
  // The new money counts as part of the whole: 500 / (2,000 + 500) million is 20%, not 25%.
  const given = sheet.add(
    as.label("Người góp vốn giữ"),
    as.percent(`=${ratio(amount, `(B${worth}+${amount})`)}`),
    as.remark("Và được chia lãi theo phần này, lâu dài."),
  );
  sheet.add(as.sumLabel("Bạn còn giữ"), as.sumPercent(`=1-B${given}`), as.sumLabel());
  sheet.add();
  sheet.add(as.head("Vay"), as.head("Số"), as.head("Cách hiểu"));
  const rate = sheet.add(as.label("Lãi mỗi năm"), as.typedPercent(0.12));
  const months = sheet.add(as.label("Trả trong (tháng)"), as.typedNumber(24));
  // Equal principal plus interest on what is still owed: 20,833,333 + 5,000,000 in month one. In
  // the last month only one instalment is still owed, so it carries 1% of itself.
  sheet.add(
    as.label("Tháng đầu phải trả"),
    as.money(`=${ratio(amount, `B${months}`)}+${amount}*B${rate}/12`),
    as.remark("Gốc trả đều, lãi tính trên số còn nợ."),
  );
  sheet.add(
    as.label("Tháng cuối phải trả"),
    as.money(`=${ratio(amount, `B${months}`)}*(1+B${rate}/12)`),
  );
  // Interest falls evenly, so the total is the first month's interest times (months + 1) / 2:
  // 5,000,000 × 12.5 is 62,500,000.
  sheet.add(
    as.sumLabel("Cộng tiền lãi"),
    as.sum(`=${amount}*B${rate}/12*(B${months}+1)/2`),
    as.note("Trả xong thì cả việc làm ăn vẫn là của bạn."),
  );
  return sheet;
}

export function fundraising() {
  const plan = uses();
  return [plan.sheet, year(plan), shareOrLoan(plan)];
}
