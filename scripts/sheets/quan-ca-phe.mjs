/*
 * Feeds a café's example figures to the shared food plan, counted in cups and without an extra
 * sheet.
 */
import { foodPlan } from "./food.mjs";

/**
 * Part of all four drinks, so a change here moves each one's cost. The order is ingredient,
 * amount, unit, price per unit.
 */
const CUP = ["Ly, nắp, ống hút, đá", 1, "phần", 1_800];
const COFFEE = "Cà phê bột";

const DISHES = [
  {
    name: "Cà phê đen đá",
    price: 20_000,
    sold: 25,
    parts: [[COFFEE, 20, "g", 250], ["Đường", 10, "g", 25], CUP],
  },
  {
    name: "Cà phê sữa đá",
    price: 25_000,
    sold: 40,
    parts: [[COFFEE, 20, "g", 250], ["Sữa đặc", 35, "g", 60], CUP],
  },
  {
    name: "Bạc xỉu",
    price: 29_000,
    sold: 20,
    parts: [[COFFEE, 12, "g", 250], ["Sữa đặc", 40, "g", 60], ["Sữa tươi", 80, "ml", 35], CUP],
  },
  {
    name: "Trà đào",
    price: 35_000,
    sold: 15,
    parts: [["Trà", 5, "g", 300], ["Đào ngâm", 60, "g", 120], ["Nước đường", 25, "ml", 30], CUP],
  },
];

const COSTS = [
  ["Thuê mặt bằng", 12_000_000],
  ["Lương nhân viên", 12_000_000, "2 người"],
  ["Điện, nước", 3_500_000],
  ["Mạng, phần mềm bán hàng", 400_000],
  ["Quảng cáo", 1_000_000],
  ["Sửa chữa, việc lặt vặt", 1_000_000],
];

/**
 * The rent of 12,000,000 is typed twice here and once in `COSTS`; a new rent has to go into all
 * three.
 */
const ITEMS = [
  ["Đặt cọc mặt bằng (tháng)", 3, 12_000_000, "Hỏi rõ khi nào được trả lại cọc"],
  ["Tiền thuê tháng đầu", 1, 12_000_000],
  ["Sửa sang, sơn, điện nước", 1, 35_000_000, "Lấy ít nhất 2 báo giá"],
  ["Quầy pha chế", 1, 15_000_000],
  ["Máy pha cà phê", 1, 28_000_000, "Pha phin thì bỏ khoản này"],
  ["Máy xay cà phê", 1, 7_000_000],
  ["Tủ mát", 1, 9_000_000],
  ["Bàn", 8, 650_000],
  ["Ghế", 24, 280_000],
  ["Ly, tách, dụng cụ pha", 1, 6_000_000],
  ["Bảng hiệu", 1, 5_000_000],
  ["Nguyên liệu đợt đầu", 1, 8_000_000],
  ["Giấy tờ, lệ phí", 1, 1_500_000],
];

/**
 * With these figures opening takes 234,220,000 of the 250,000,000, and 59 cups a day cover the
 * costs against 100 expected.
 */
export const quanCaPhe = () =>
  foodPlan({
    items: ITEMS,
    budget: 250_000_000,
    dishes: DISHES,
    share: 0.35,
    unit: "ly",
    costs: COSTS,
    days: 30,
  });
