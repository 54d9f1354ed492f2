/*
 * Builds an order book and a goods list for an online shop. The goods list finds what was sold by
 * matching item names against the order rows, so stock and profit follow from the orders. An order
 * counts as sold once it is entered, whether or not it is marked paid.
 */
import { as, createSheet, day } from "./workbook.mjs";

const ROOM = 500;
const SAMPLES = [
  ["2026-01-05", "DH10482", "Ví dụ: chị Hoa", "Món ví dụ A", 2, 150_000, "x", "x"],
  ["2026-01-05", "DH27719", "Ví dụ: anh Nam", "Món ví dụ B", 1, 90_000, "x", null],
  ["2026-01-06", "DH63350", "Ví dụ: chị Lan", "Món ví dụ A", 1, 150_000, null, null],
];
const GOODS = [
  ["Món ví dụ A", 20, 85_000, 150_000],
  ["Món ví dụ B", 15, 50_000, 90_000],
  ...Array(18).fill([]),
];

export function shopOnline() {
  const orders = createSheet("Đơn hàng", [13, 12, 26, 28, 9, 14, 15, 10, 10]);
  orders.add(as.title("Đơn hàng"));
  orders.add(as.note("Mỗi món trong đơn một dòng. Gõ x khi tiền đã về, khi hàng đã giao."));
  // Set by hand because the sums above the table need its range before it exists: title, note,
  // three sums and an empty row fill rows 1 to 6. Adding a row up there means changing this
  // number, and perhaps the cells in `=C3-C4`.
  const head = 7;
  const [top, end] = [head + 1, head + ROOM];
  const column = (letter) => `$${letter}$${top}:$${letter}$${end}`;
  const sums = [
    ["Cộng tiền hàng", `=SUM(${column("G")})`],
    ["Tiền đã về", `=SUMIFS(${column("G")},${column("H")},"x")`],
    ["Tiền chưa về", "=C3-C4"],
  ];
  for (const [name, formula] of sums) orders.add(as.sumLabel(name), as.sumLabel(), as.sum(formula));
  orders.add();
  orders.head(
    "Ngày",
    "Mã đơn",
    "Khách",
    "Món",
    "Số lượng",
    "Giá",
    "Thành tiền",
    "Đã trả",
    "Đã giao",
  );
  // Fills all 500 rows that the sums already cover, 8 to 507; those after the samples are blank
  // input.
  for (let row = 0; row < ROOM; row++) {
    const [
      date,
      code = null,
      who = null,
      what = null,
      count = null,
      price = null,
      paid = null,
      sent = null,
    ] = SAMPLES[row] ?? [];
    orders.add(
      as.typedDay(date ? day(date) : null),
      as.typedText(code),
      as.typedText(who),
      as.typedText(what),
      as.typedNumber(count),
      as.typedMoney(price),
      as.money("=E#*F#"),
      as.typedText(paid),
      as.typedText(sent),
    );
  }

  const goods = createSheet("Món hàng", [32, 11, 15, 15, 15, 11, 11, 16]);
  goods.add(as.title("Món hàng"));
  goods.add(as.note("Tên món ở đây và ở “Đơn hàng” phải viết giống hệt nhau."));
  const first =
    goods.head(
      "Món",
      "Đã nhập",
      "Giá nhập",
      "Giá bán",
      "Lãi mỗi món",
      "Đã bán",
      "Còn lại",
      "Lãi đã có",
    ) + 1;
  // `column` leaves out the sheet name, so it is added here. The first item is sold 2 + 1 = 3
  // times: 17 of 20 remain, and the profit is 3 × 65,000 = 195,000.
  const sold = `SUMIFS('Đơn hàng'!${column("E")},'Đơn hàng'!${column("D")},A#)`;
  for (const [name = null, bought = null, cost = null, price = null] of GOODS)
    goods.add(
      as.typedText(name),
      as.typedNumber(bought),
      as.typedMoney(cost),
      as.typedMoney(price),
      as.money("=D#-C#"),
      as.money(`=${sold}`),
      as.money("=B#-F#"),
      as.money("=E#*F#"),
    );
  goods.add(
    as.sumLabel("Cộng"),
    ...Array.from({ length: 6 }, () => as.sumLabel()),
    as.sum(`=SUM(H${first}:H${goods.rows.length})`),
  );
  return [orders, goods];
}
