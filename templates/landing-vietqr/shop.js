"use strict";

const BANKS = {
  970403: "Sacombank",
  970405: "Agribank",
  970407: "Techcombank",
  970415: "VietinBank",
  970416: "ACB",
  970418: "BIDV",
  970422: "MB",
  970423: "TPBank",
  970432: "VPBank",
  970436: "Vietcombank",
};
const MOST = 99;

const byId = (id) => document.getElementById(id);
const code = byId("code");

/* Mã trên trang cho biết giá và tài khoản lúc trang được tạo. */
const start = new URL(code.src);
/**
 * Everything before "/image/" in the page's own picture address, so codeAddress() asks the same
 * service again.
 */
const service = start.href.slice(0, start.href.indexOf("/image/"));
/**
 * A last path segment such as "970436-0123456-compact2.png" splits at the hyphens into bank
 * "970436" and account "0123456"; the rest is dropped.
 */
const [startBank, startAccount] = start.pathname.split("/").at(-1).split("-");
let site = {
  price: Number(start.searchParams.get("amount")),
  bankBin: startBank,
  accountNumber: startAccount,
  accountName: start.searchParams.get("accountName") ?? "",
  product: start.searchParams.get("addInfo") ?? "",
};
let count = 1;

/* Ngân hàng chỉ nhận chữ không dấu. */
const plain = (text) =>
  text
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .replaceAll("đ", "d")
    .replaceAll("Đ", "D");

const money = (amount) =>
  `${new Intl.NumberFormat(document.documentElement.lang).format(amount)} {{currencySymbol}}`;

function codeAddress() {
  // Accents go first, since the next step would turn accented letters into spaces. "Áo đỏ - size
  // M" becomes "Ao do size M", and the cut to 50 characters comes last.
  const note = plain(site.product)
    .replace(/[^A-Za-z0-9 ]+/g, " ")
    .replace(/ +/g, " ")
    .trim()
    .slice(0, 50);
  // A price of 150000 with a count of 2 gives 300000. Without a price the amount stays empty and
  // the transfer names no sum.
  const parts = {
    amount: site.price > 0 ? Math.round(site.price * count) : "",
    addInfo: note,
    accountName: plain(site.accountName).toUpperCase(),
  };
  const query = Object.entries(parts).map(([key, value]) => `${key}=${encodeURIComponent(value)}`);
  const account = `${encodeURIComponent(site.bankBin)}-${encodeURIComponent(site.accountNumber)}`;
  return `${service}/image/${account}-compact2.png?${query.join("&")}`;
}

function show() {
  const hasPrice = site.price > 0;
  byId("quantity").hidden = !hasPrice;
  byId("price").hidden = !hasPrice;
  byId("total-row").hidden = !hasPrice;
  byId("price").textContent = money(site.price);
  byId("total").textContent = money(site.price * count);
  byId("count").textContent = String(count);
  byId("less").disabled = count === 1;
  byId("more").disabled = count === MOST;
  const bank = BANKS[site.bankBin];
  byId("bank-row").hidden = !bank;
  byId("bank").textContent = bank ?? "";
  const address = codeAddress();
  // Compared first, so that a redraw with nothing changed does not load the picture again.
  if (code.src !== address) code.src = address;
}

function change(by) {
  // Keeps the count between 1 and 99, the two ends at which show() disables a button.
  count = Math.min(MOST, Math.max(1, count + by));
  show();
}
byId("less").addEventListener("click", () => change(-1));
byId("more").addEventListener("click", () => change(1));

function showCode(isThere) {
  code.hidden = !isThere;
  byId("code-missing").hidden = isThere;
}
code.addEventListener("load", () => showCode(true));
code.addEventListener("error", () => showCode(false));
// The picture may have ended loading before the listeners were added. A failed one is complete
// too, so its width tells the two apart.
if (code.complete) showCode(code.naturalWidth > 0);

const photo = byId("photo");
const showPhoto = () => (photo.hidden = photo.naturalWidth === 0);
photo.addEventListener("load", showPhoto);
if (photo.complete) showPhoto();

for (const button of document.querySelectorAll("[data-copy]")) {
  // Read once before any click; reading it inside the handler could take the "done" text for the
  // label on a quick second click.
  const label = button.textContent;
  button.addEventListener("click", async () => {
    const source = byId(button.dataset.copy);
    try {
      await navigator.clipboard.writeText(source.textContent.trim());
      button.textContent = button.dataset.done;
      setTimeout(() => (button.textContent = label), 2000);
    } catch {
      // When the clipboard refuses, the text is selected so that the visitor can copy it by hand.
      getSelection().selectAllChildren(source);
    }
  });
}

/* Khi trang đã ở trên mạng, site.config.json là nơi duy nhất cần sửa. Mở thẳng từ máy thì trình
   duyệt không cho đọc tệp đó, và trang giữ thông tin đã ghi sẵn. */
async function readConfig() {
  if (!location.protocol.startsWith("http")) return;
  const answer = await fetch("site.config.json", { cache: "no-cache" });
  if (!answer.ok) return;
  site = await answer.json();
  for (const element of document.querySelectorAll("[data-site]"))
    element.textContent = site[element.dataset.site];
  show();
}

// Draws from the values in the page first. If the config cannot be fetched or parsed, site is not
// replaced and this drawing stays.
show();
readConfig().catch(() => {});
