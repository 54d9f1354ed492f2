/*
 * Builds the workbook for opening a place that sells food: start-up money, ingredient costs, the
 * menu, any extra sheets and the monthly break-even. Each builder fills its sheet row by row and
 * hands on cell references as text, so formulas in one sheet follow what is typed in another. Row
 * numbers come from what `add` and `head` return, so rows must be added from top to bottom.
 */
import { as, createSheet, ratio } from "./workbook.mjs";

// What opening a café and opening a restaurant have in common.

const TYPE_HERE = "Số trong ô vàng là ví dụ. Gõ số của bạn vào, bảng tự tính lại.";
/**
 * These names go into quoted references in other sheets' formulas, while some notes repeat them as
 * plain text, so a rename has to reach both.
 */
const COSTS = "Hoà vốn";
const DISHES = "Thực đơn";
const PARTS = "Giá vốn";

/** What it takes to open, with some months' costs put aside. */
function startUp({ items, budget, costs }) {
  const sheet = createSheet("Vốn mở quán", [36, 11, 17, 18, 44]);
  sheet.add(as.title("Vốn mở quán"));
  sheet.add(as.note(TYPE_HERE));
  const first = sheet.head("Khoản", "Số lượng", "Đơn giá", "Thành tiền", "Ghi chú") + 1;
  // The empty arrays become spare input rows, with null for each missing field. A `#` in a formula
  // stands for the row's own number.
  for (const [name = null, count = null, price = null, remark = null] of [...items, [], [], [], []])
    sheet.add(
      as.typedText(name),
      as.typedNumber(count),
      as.typedMoney(price),
      as.money("=B#*C#"),
      as.typedText(remark),
    );
  // The reserve is the last row inside the sum. With the café's monthly 29,900,000, two months add
  // 59,800,000.
  const last = sheet.add(
    as.label("Dự phòng (số tháng chi cố định)"),
    as.typedNumber(2),
    as.money(`=${costs}`),
    as.money("=B#*C#"),
    as.remark("Để trả khi quán mới còn ít khách."),
  );
  const total = sheet.add(
    as.sumLabel("Cần có"),
    as.sumLabel(),
    as.sumLabel(),
    as.sum(`=SUM(D${first}:D${last})`),
  );
  const own = sheet.add(as.label("Vốn bạn có"), as.label(), as.label(), as.typedMoney(budget));
  sheet.add(
    as.sumLabel("Còn dư"),
    as.sumLabel(),
    as.sumLabel(),
    as.sum(`=D${own}-D${total}`),
    as.note("Số đỏ là còn thiếu."),
  );
  return { sheet, total: `'${sheet.name}'!D${total}` };
}

/** What goes into each dish, and what that costs. */
function ingredients(dishes) {
  const sheet = createSheet(PARTS, [26, 30, 10, 10, 20, 16]);
  sheet.add(as.title("Giá vốn từng món"));
  sheet.add(as.note("Tên món ở đây và ở “Thực đơn” phải viết giống hệt nhau."));
  const top =
    sheet.head("Món", "Nguyên liệu", "Lượng", "Đơn vị", "Giá mỗi đơn vị", "Thành tiền") + 1;
  // One row per ingredient with the dish's name repeated, since the menu finds a dish's cost by
  // matching that name. Parts must keep the order ingredient, amount, unit, price.
  const rows = dishes.flatMap(({ name, parts }) => parts.map((part) => [name, ...part]));
  for (const [dish = null, part = null, amount = null, unit = null, price = null] of [
    ...rows,
    ...Array(40).fill([]),
  ])
    sheet.add(
      as.typedText(dish),
      as.typedText(part),
      as.typedNumber(amount),
      as.typedText(unit),
      as.typedMoney(price),
      as.money("=C#*E#"),
    );
  // Called after the loop, so `rows.length` takes in the spare rows. `A#` stays relative to the
  // row that uses it, which is why the menu must keep dish names in column A.
  const column = (letter) => `'${PARTS}'!$${letter}$${top}:$${letter}$${sheet.rows.length}`;
  return { sheet, costOfDish: `SUMIFS(${column("F")},${column("A")},A#)` };
}

/** Prices, and what a usual day leaves once the ingredients are paid. */
function menu({ dishes, costOfDish, share, unit }) {
  const sheet = createSheet(DISHES, [28, 13, 13, 13, 13, 13, 13, 16]);
  sheet.add(as.title("Thực đơn và giá bán"));
  sheet.add(as.note(TYPE_HERE));
  const part = sheet.add(
    as.label("Vốn nguyên liệu nên ở mức"),
    as.typedPercent(share),
    as.note("của giá bán. “Giá nên từ” tính theo mức này."),
  );
  const first =
    sheet.head(
      "Món",
      "Giá vốn",
      "Giá nên từ",
      "Giá bán",
      `Lãi mỗi ${unit}`,
      "Vốn trên giá bán",
      `Số ${unit} mỗi ngày`,
      "Lãi mỗi ngày",
    ) + 1;
  // The suggested price is cost over the wanted share, rounded up to a full thousand: black coffee
  // costs 7,050, and 7,050 / 0.35 is 20,143, so 21,000. Rows without a price show an empty share.
  for (const { name = null, price = null, sold = null } of [...dishes, ...Array(10).fill({})])
    sheet.add(
      as.typedText(name),
      as.money(`=${costOfDish}`),
      as.money(`=ROUNDUP(${ratio("B#", `$B$${part}`)}/1000,0)*1000`),
      as.typedMoney(price),
      as.money("=D#-B#"),
      as.percent(`=IF(COUNT(D#)=0,"",${ratio("B#", "D#")})`),
      as.typedNumber(sold),
      as.money("=E#*G#"),
    );
  const last = sheet.rows.length;
  const total = sheet.add(
    as.sumLabel("Cả ngày"),
    ...Array.from({ length: 5 }, () => as.sumLabel()),
    as.sumNumber(`=SUM(G${first}:G${last})`),
    as.sum(`=SUM(H${first}:H${last})`),
  );
  return { sheet, sold: `'${DISHES}'!G${total}`, profit: `'${DISHES}'!H${total}` };
}

/** What must be paid each month, whether guests come or not. */
function monthlyCosts(costs) {
  const sheet = createSheet(COSTS, [44, 18, 52]);
  sheet.add(as.title("Bán bao nhiêu thì đủ chi"));
  sheet.add(as.note(TYPE_HERE));
  const first = sheet.head("Chi cố định mỗi tháng", "Số tiền", "Ghi chú") + 1;
  for (const [name = null, amount = null, remark = null] of [...costs, [], [], [], []])
    sheet.add(as.typedText(name), as.typedMoney(amount), as.typedText(remark));
  // `rows.length` is read before `add` appends this row, so the sum ends at the row above.
  const row = sheet.add(
    as.sumLabel("Cộng mỗi tháng"),
    as.sum(`=SUM(B${first}:B${sheet.rows.length})`),
    as.sumLabel(),
  );
  return { sheet, row, total: `'${COSTS}'!B${row}` };
}

/** How much must be sold for the month's costs to be paid. */
function addBreakEven({ sheet, row }, { days, sold, profit, capital, unit }) {
  const open = sheet.add(as.label("Số ngày mở cửa mỗi tháng"), as.typedNumber(days));
  // The day's profit over the units sold, so popular dishes weigh more: 1,704,000 / 100 cups is
  // 17,040 for the café.
  const each = sheet.add(
    as.label(`Lãi trung bình mỗi ${unit}`),
    as.money(`=${ratio(profit, sold)}`),
    as.remark("Lấy từ “Thực đơn”, đã trừ nguyên liệu."),
  );
  // 29,900,000 / (30 × 17,040) is 58.5, so the café has to sell 59 cups.
  sheet.add(
    as.sumLabel(`Số ${unit} phải bán mỗi ngày`),
    as.sumNumber(`=ROUNDUP(${ratio(`B${row}`, `(B${open}*B${each})`)},0)`),
    as.note("Bán được chừng này là đủ chi, chưa có lãi."),
  );
  sheet.add(as.label(`Số ${unit} bạn tính sẽ bán mỗi ngày`), as.number(`=${sold}`));
  const left = sheet.add(
    as.sumLabel("Còn lại mỗi tháng"),
    as.sum(`=${profit}*B${open}-B${row}`),
    as.note("Chưa trừ thuế và tiền công của chính bạn."),
  );
  // Divides only when the month leaves something over; zero or a loss gives the text instead.
  sheet.add(
    as.sumLabel("Số tháng để thu lại vốn"),
    as.sumNumber(`=IF(B${left}>0,ROUNDUP(${capital}/B${left},0),"chưa có lãi")`),
  );
}

/** The whole workbook; `more` are the sheets that only one kind of place needs. */
export function foodPlan({ items, budget, dishes, share, unit, costs, days, more = [] }) {
  // The monthly sheet is started first because the reserve needs its total, and finished last
  // because break-even needs the menu and the capital. `addBreakEven` appends to that same sheet.
  const monthly = monthlyCosts(costs);
  const capital = startUp({ items, budget, costs: monthly.total });
  const parts = ingredients(dishes);
  const { sheet, sold, profit } = menu({ dishes, costOfDish: parts.costOfDish, share, unit });
  addBreakEven(monthly, { days, sold, profit, capital: capital.total, unit });
  return [capital.sheet, parts.sheet, sheet, ...more, monthly.sheet];
}
