/*
 * Supplies a restaurant's example figures to the shared food plan and adds a sheet that turns
 * seats, sittings and occupancy into guests and takings. No formula ties that sheet to the menu,
 * but the examples agree: 90 guests at 62,500 and the menu's own prices and quantities both make
 * 5,625,000 a day. After a change on one side, the other has to be retyped to match.
 */
import { foodPlan } from "./food.mjs";
import { as, createSheet } from "./workbook.mjs";

/**
 * A part is ingredient, amount, unit and price per unit, so the first dish costs 150 × 130 + 120 ×
 * 20 + 3,000 = 24,900.
 */
const DISHES = [
  {
    name: "Cơm tấm sườn",
    price: 55_000,
    sold: 43,
    parts: [
      ["Sườn heo", 150, "g", 130],
      ["Gạo tấm", 120, "g", 20],
      ["Rau, đồ chua, nước mắm", 1, "phần", 3_000],
    ],
  },
  {
    name: "Bún thịt nướng",
    price: 50_000,
    sold: 33,
    parts: [
      ["Thịt heo", 110, "g", 130],
      ["Bún", 200, "g", 15],
      ["Rau, đậu phộng, nước mắm", 1, "phần", 3_500],
    ],
  },
  {
    name: "Canh chua cá",
    price: 90_000,
    sold: 14,
    parts: [
      ["Cá", 300, "g", 90],
      ["Rau nấu canh", 1, "phần", 8_000],
    ],
  },
  {
    name: "Trà đá",
    price: 5_000,
    sold: 70,
    parts: [["Trà, đá", 1, "ly", 800]],
  },
];

const COSTS = [
  ["Thuê mặt bằng", 25_000_000],
  ["Lương bếp", 18_000_000, "1 bếp chính, 1 phụ bếp"],
  ["Lương phục vụ", 12_000_000, "2 người"],
  ["Điện, nước, gas", 8_000_000],
  ["Mạng, phần mềm bán hàng", 500_000],
  ["Quảng cáo", 2_000_000],
  ["Sửa chữa, việc lặt vặt", 2_000_000],
];

/**
 * Name, quantity, unit price, remark. The rent of 25,000,000 also stands in `COSTS`, and 10 tables
 * with 40 chairs fit the 40 seats in `tables`; these are separate typed numbers.
 */
const ITEMS = [
  ["Đặt cọc mặt bằng (tháng)", 3, 25_000_000, "Hỏi rõ khi nào được trả lại cọc"],
  ["Tiền thuê tháng đầu", 1, 25_000_000],
  ["Sửa sang, sơn, điện nước", 1, 80_000_000, "Lấy ít nhất 2 báo giá"],
  ["Bếp, hút khói", 1, 45_000_000, "Hỏi trước về lối thoát khói của toà nhà"],
  ["Tủ đông, tủ mát", 2, 12_000_000],
  ["Nồi, chảo, dụng cụ bếp", 1, 15_000_000],
  ["Bàn 4 chỗ", 10, 1_200_000],
  ["Ghế", 40, 350_000],
  ["Bát, đĩa, ly", 1, 10_000_000],
  ["Bảng hiệu, thực đơn in", 1, 9_000_000],
  ["Nguyên liệu đợt đầu", 1, 15_000_000],
  ["Bình chữa cháy, đèn thoát hiểm", 1, 4_000_000],
  ["Giấy tờ, lệ phí", 1, 3_000_000],
];

/** How many guests the room can take, and how many are likely to come. */
function tables() {
  const sheet = createSheet("Số bàn", [30, 15, 17, 15, 15, 18]);
  sheet.add(as.title("Số bàn và số khách"));
  sheet.add(as.note("Số trong ô vàng là ví dụ. Bàn ít khi kín hết chỗ, nên tính cả phần trống."));
  const seats = sheet.add(as.label("Số chỗ ngồi"), as.typedNumber(40));
  sheet.add(as.label("Số bàn 4 chỗ"), as.number(`=ROUNDUP(B${seats}/4,0)`));
  const spent = sheet.add(as.label("Mỗi khách chi khoảng"), as.typedMoney(62_500));
  const first =
    sheet.head("Buổi", "Lượt bàn", "Chỗ có khách", "Số khách", "Mỗi khách chi", "Tiền bán") + 1;
  // Guests are seats × turns × occupancy: 40 × 1.5 × 0.7 is 42 at lunch, and dinner has 48. The
  // empty entry is a spare row whose guest cell holds empty text, so the takings formula checks
  // the turns cell before it multiplies.
  for (const [name = null, turns = null, taken = null] of [
    ["Trưa", 1.5, 0.7],
    ["Tối", 1.5, 0.8],
    [],
  ])
    sheet.add(
      as.typedText(name),
      as.typedNumber(turns),
      as.typedPercent(taken),
      as.number(`=IF(COUNT(B#)=0,"",$B$${seats}*B#*C#)`),
      as.money(`=IF(COUNT(B#)=0,0,$B$${spent})`),
      as.money("=IF(COUNT(B#)=0,0,D#*E#)"),
    );
  const last = sheet.rows.length;
  sheet.add(
    as.sumLabel("Cả ngày"),
    as.sumLabel(),
    as.sumLabel(),
    as.sumNumber(`=SUM(D${first}:D${last})`),
    as.sumLabel(),
    as.sum(`=SUM(F${first}:F${last})`),
  );
  sheet.add(as.note("Lượt bàn: trong buổi đó, mỗi chỗ ngồi đón mấy lượt khách."));
  return sheet;
}

/**
 * With these figures opening takes 466,000,000, and 117 portions a day cover the costs against 160
 * expected.
 */
export const nhaHang = () =>
  foodPlan({
    items: ITEMS,
    budget: 500_000_000,
    dishes: DISHES,
    share: 0.4,
    unit: "phần",
    costs: COSTS,
    days: 28,
    more: [tables()],
  });
