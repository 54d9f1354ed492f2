/*
 * Builds a freelancer's sheets: the lowest hourly price that covers living and work, packages
 * priced from the chosen hourly price, and a quote to copy for each customer. `hourly` hands its
 * price cell to `packages` as a reference, so changing that cell reprices the packages. The quote
 * isn't linked to the other two; its prices are typed in.
 */
import { as, createSheet, ratio } from "./workbook.mjs";

/** The price below which an hour doesn't feed the person who works it. */
function hourly() {
  const sheet = createSheet("Giá mỗi giờ", [46, 18, 56]);
  sheet.add(as.title("Một giờ làm nên lấy bao nhiêu"));
  sheet.add(as.note("Số trong ô vàng là ví dụ. Gõ số của bạn vào, bảng tự tính lại."));
  sheet.head("Mỗi tháng", "Số", "Cách hiểu");
  const wanted = sheet.add(
    as.label("Tiền muốn mang về nhà"),
    as.typedMoney(15_000_000),
    as.remark("Đủ ăn ở, nuôi con và để dành."),
  );
  const costs = sheet.add(
    as.label("Chi cho nghề"),
    as.typedMoney(2_500_000),
    as.remark("Xăng xe, điện thoại, dụng cụ, phần mềm."),
  );
  // This is a share of income, not of costs, so the lowest price divides by 1 minus it instead of
  // adding 15% on top.
  const aside = sheet.add(
    as.label("Để riêng cho thuế, ốm đau, tháng vắng khách"),
    as.typedPercent(0.15),
    as.remark("Phần của số tiền thu được."),
  );
  const hours = sheet.add(as.label("Số giờ làm"), as.typedNumber(160));
  const paid = sheet.add(
    as.label("Phần giờ có khách trả tiền"),
    as.typedPercent(0.6),
    as.remark("Giờ tìm khách, báo giá, đi lại thì không ai trả."),
  );
  const sold = sheet.add(as.label("Số giờ khách trả tiền"), as.number(`=B${hours}*B${paid}`));
  // 17,500,000 / 0.85 is about 20,588,235 to earn; over 160 × 0.6 = 96 paid hours that is 214,461,
  // rounded up to 215,000.
  const least = sheet.add(
    as.sumLabel("Giá thấp nhất mỗi giờ"),
    as.sum(`=ROUNDUP(${ratio(`(B${wanted}+B${costs})/(1-B${aside})`, `B${sold}`)}/1000,0)*1000`),
    as.note("Dưới mức này là làm mà không đủ sống."),
  );
  const price = sheet.add(
    as.label("Giá mỗi giờ của bạn"),
    as.typedMoney(250_000),
    as.remark("“Gói dịch vụ” tính theo giá này."),
  );
  sheet.add(
    as.sumLabel("Hơn mức thấp nhất"),
    as.sum(`=B${price}-B${least}`),
    as.note("Số đỏ là còn thiếu."),
  );
  // Quoted because the sheet name has spaces, and pinned with `$` because each package row must
  // point to the same cell.
  return { sheet, price: `'${sheet.name}'!$B$${price}` };
}

function packages(price) {
  const sheet = createSheet("Gói dịch vụ", [24, 54, 10, 16, 16]);
  sheet.add(as.title("Gói dịch vụ"));
  sheet.add(as.note("Ba gói là ví dụ. Giá gói làm tròn lên 10.000 ₫."));
  sheet.head("Gói", "Khách nhận được", "Số giờ", "Vật tư, đi lại", "Giá gói");
  // A price is hours times the hourly price plus materials, rounded up: 6 × 250,000 + 200,000
  // gives 1,700,000. The note above states the 10,000 step in words, so both have to change
  // together.
  for (const [name = null, what = null, hours = null, costs = null] of [
    ["Xem và tư vấn", "Đến xem, nói rõ cần làm gì và hết bao nhiêu", 1, 30_000],
    ["Làm trọn việc", "Làm xong một việc, kiểm tra cùng khách, sửa lại nếu chưa đạt", 6, 200_000],
    ["Giữ hằng tháng", "Mỗi tháng hai buổi, được ưu tiên khi gấp", 8, 100_000],
    ...Array(5).fill([]),
  ])
    sheet.add(
      as.typedText(name),
      as.typedText(what),
      as.typedNumber(hours),
      as.typedMoney(costs),
      as.money(`=ROUNDUP((C#*${price}+D#)/10000,0)*10000`),
    );
  return sheet;
}

function quote() {
  const sheet = createSheet("Báo giá", [46, 20, 17, 18]);
  sheet.add(as.title("Báo giá"));
  sheet.add(as.note("Các dòng là ví dụ. Chép trang này cho mỗi khách rồi sửa."));
  sheet.add(as.label("Khách"), as.typedText("Ví dụ: chị Hoa"));
  sheet.add(as.label("Giá giữ đến ngày"), as.typedDay());
  const first = sheet.head("Việc", "Số lượng", "Đơn giá", "Thành tiền") + 1;
  // The 1,700,000 equals the second package at 250,000 an hour, but stays as typed when that price
  // changes.
  for (const [name = null, count = null, price = null] of [
    ["Làm trọn việc", 1, 1_700_000],
    ["Vật tư thêm", 2, 120_000],
    ...Array(6).fill([]),
  ])
    sheet.add(as.typedText(name), as.typedNumber(count), as.typedMoney(price), as.money("=B#*C#"));
  const total = sheet.add(
    as.sumLabel("Cộng"),
    as.sumLabel(),
    as.sumLabel(),
    as.sum(`=SUM(D${first}:D${sheet.rows.length})`),
  );
  // `B#` is this row's own percentage. The final payment is the total minus this amount, so the
  // two add up to the total.
  const ahead = sheet.add(
    as.label("Trả trước khi bắt đầu"),
    as.typedPercent(0.5),
    as.label(),
    as.money(`=D${total}*B#`),
  );
  sheet.add(
    as.label("Trả khi xong việc"),
    as.label(),
    as.label(),
    as.money(`=D${total}-D${ahead}`),
  );
  return sheet;
}

export function freelancer() {
  const { sheet, price } = hourly();
  return [sheet, packages(price), quote()];
}
