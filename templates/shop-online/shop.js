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
/**
 * The sessionStorage key under which keepOrder() writes the order and keptOrder() finds it.
 */
const KEPT = "don-hang";

const byId = (id) => document.getElementById(id);
const code = byId("code");
const labels = byId("labels").dataset;
/**
 * Each input's name is the key of its value in order.customer, and its label's text heads its line
 * in orderText().
 */
const customerFields = [...byId("customer").querySelectorAll("input")];

/* "150.000 ₫" là 150000. */
const amountOf = (text) =>
  Math.round(Number(String(text ?? "").replace(/[^\d,]/g, "").replace(",", "."))) || 0;
const money = (amount) =>
  `${new Intl.NumberFormat(document.documentElement.lang).format(amount)} {{currencySymbol}}`;

/* Ngân hàng chỉ nhận chữ không dấu. */
const plain = (text) =>
  text
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .replaceAll("đ", "d")
    .replaceAll("Đ", "D");

/* Các món đang bán đứng sẵn trong trang. Món không có giá thì khách nhắn để hỏi. */
const goods = [...byId("goods").children].map((card) => ({
  card,
  name: card.querySelector("h2").textContent.trim(),
  price: amountOf(card.querySelector(".price")?.textContent),
}));

/* Khách mở ứng dụng ngân hàng rồi quay lại thì đơn, mã đơn và địa chỉ vẫn còn. */
function keptOrder() {
  try {
    // With nothing stored, getItem gives null and JSON.parse(null) gives null, so the check below
    // falls through to a new order. A stored object that lacks one of the three parts is dropped
    // as well.
    const kept = JSON.parse(sessionStorage.getItem(KEPT));
    if (kept?.code && kept.counts && kept.customer) return kept;
  } catch {
    /* trình duyệt không cho nhớ thì bắt đầu đơn mới */
  }
  return newOrder();
}
/**
 * The remainder lies between 0 and 89999, so the code is "DH" and five digits, from DH10000 to
 * DH99999. keptOrder() uses this constant, so it may be called only after this line has run.
 */
const newOrder = () => ({
  code: `DH${10_000 + (crypto.getRandomValues(new Uint32Array(1))[0] % 90_000)}`,
  counts: {},
  customer: {},
});
let order = keptOrder();

function keepOrder() {
  try {
    sessionStorage.setItem(KEPT, JSON.stringify(order));
  } catch {
    /* không nhớ được thì đơn vẫn dùng được cho đến khi đóng trang */
  }
}

const [startService, startAccount] = code.dataset.account.split("/image/");
let site = {
  bankBin: startAccount.split("-")[0],
  accountNumber: startAccount.split("-")[1],
  accountName: code.dataset.owner,
};

/**
 * The ordered goods with their counts, worked out anew on each call. Counts are kept by the good's
 * name, so a renamed good starts at 0 even in a kept order.
 */
const lines = () =>
  goods
    .filter(({ price }) => price > 0)
    .map((good) => ({ ...good, count: order.counts[good.name] ?? 0 }))
    .filter(({ count }) => count > 0);
const totalOf = (ordered) => ordered.reduce((sum, { price, count }) => sum + price * count, 0);

/**
 * The order code serves as the transfer note, so a payment can be matched to its order. It needs
 * no encoding, being letters and digits.
 */
function codeAddress(total) {
  const owner = encodeURIComponent(plain(site.accountName).toUpperCase());
  const account = `${encodeURIComponent(site.bankBin)}-${encodeURIComponent(site.accountNumber)}`;
  return `${startService}/image/${account}-compact2.png?amount=${total}&addInfo=${order.code}&accountName=${owner}`;
}

/**
 * Redraws the page from order and site, then stores the order. Whatever changes a count or
 * replaces either object must call it afterwards.
 */
function show() {
  const ordered = lines();
  const total = totalOf(ordered);
  const isEmpty = ordered.length === 0;
  byId("order").hidden = isEmpty;
  byId("bar").hidden = isEmpty;
  // The text written for an earlier state of the order is hidden, as its lines or total may no
  // longer hold.
  byId("copied").hidden = true;
  byId("order-text").hidden = true;
  byId("bar-count").textContent = ordered.reduce((sum, { count }) => sum + count, 0);
  byId("bar-total").textContent = money(total);
  byId("total").textContent = money(total);
  byId("amount").textContent = money(total);
  byId("note").textContent = order.code;
  byId("bank-row").hidden = !BANKS[site.bankBin];
  byId("bank").textContent = BANKS[site.bankBin] ?? "";
  byId("lines").replaceChildren(
    ...ordered.map(({ name, price, count }) => {
      const line = document.createElement("li");
      line.className = "row";
      for (const text of [`${count} × ${name}`, money(price * count)])
        line.appendChild(document.createElement("span")).textContent = text;
      return line;
    }),
  );
  for (const { card, name, price } of goods) {
    // A good without a price got no quantity controls in addQuantity(), so the lookups below would
    // find nothing and throw.
    if (price === 0) continue;
    const count = order.counts[name] ?? 0;
    card.querySelector("output").textContent = count;
    card.querySelector("[data-change='-1']").disabled = count === 0;
    card.querySelector("[data-change='1']").disabled = count === MOST;
  }
  const address = codeAddress(total);
  // An empty order asks for no picture, and an unchanged address does not load it again.
  if (!isEmpty && code.src !== address) code.src = address;
  keepOrder();
}

/**
 * Puts the quantity buttons on a card, or the invitation to ask when the price is 0. It has to run
 * before the first show(), which writes into the controls added here.
 */
function addQuantity({ card, name, price }) {
  if (price === 0) {
    card.querySelector(".price")?.remove();
    card.append(byId("ask-price").content.cloneNode(true));
    return;
  }
  card.append(byId("quantity").content.cloneNode(true));
  for (const button of card.querySelectorAll("[data-change]")) {
    const by = Number(button.dataset.change);
    button.setAttribute("aria-label", `${by > 0 ? labels.more : labels.less}: ${name}`);
    button.addEventListener("click", () => {
      // A good not yet ordered counts as 0. The result stays between 0 and 99, and at 0 the good
      // leaves lines().
      order.counts[name] = Math.min(MOST, Math.max(0, (order.counts[name] ?? 0) + by));
      show();
    });
  }
}

/**
 * Builds the message the customer sends: the code, one line for each good such as "2 × Áo: 300.000
 * ₫", the total, then the customer's fields under their own labels.
 */
function orderText() {
  const ordered = lines();
  const customer = customerFields.map(
    (field) => `${field.labels[0].textContent.trim()}: ${field.value.trim()}`,
  );
  return [
    order.code,
    ...ordered.map(({ name, price, count }) => `${count} × ${name}: ${money(price * count)}`),
    `${byId("total").previousElementSibling.textContent}: ${money(totalOf(ordered))}`,
    ...customer,
  ].join("\n");
}

for (const field of customerFields) {
  field.value = order.customer[field.name] ?? "";
  field.addEventListener("input", () => {
    order.customer[field.name] = field.value;
    // The text made earlier no longer matches the fields, so it is hidden until the form is
    // submitted again.
    byId("copied").hidden = true;
    byId("order-text").hidden = true;
    keepOrder();
  });
}

byId("customer").addEventListener("submit", async (event) => {
  event.preventDefault();
  const text = byId("order-text");
  text.value = orderText();
  // Shown before the copy is tried, because the fallback below selects the text in this box and a
  // hidden one would be of no use.
  text.hidden = false;
  try {
    await navigator.clipboard.writeText(text.value);
    byId("copied").hidden = false;
  } catch {
    text.select();
  }
});

byId("clear").addEventListener("click", () => {
  // The next order gets a fresh code and no goods, but the customer need not type the address
  // again.
  order = { ...newOrder(), customer: order.customer };
  show();
  scrollTo({ top: 0 });
});

for (const button of document.querySelectorAll("[data-copy]")) {
  // Taken before any click, so a second click within two seconds still restores the real label.
  const label = button.textContent;
  button.addEventListener("click", async () => {
    const source = byId(button.dataset.copy);
    try {
      await navigator.clipboard.writeText(source.textContent.trim());
      button.textContent = labels.done;
      setTimeout(() => (button.textContent = label), 2000);
    } catch {
      getSelection().selectAllChildren(source);
    }
  });
}

function showCode(isThere) {
  code.hidden = !isThere;
  byId("code-missing").hidden = isThere;
}
code.addEventListener("load", () => showCode(true));
code.addEventListener("error", () => showCode(false));

/* Khi trang đã ở trên mạng, tài khoản lấy từ site.config.json. Mở thẳng từ máy thì trình duyệt không
   cho đọc tệp đó, và trang giữ tài khoản đã ghi sẵn. */
async function readConfig() {
  if (!location.protocol.startsWith("http")) return;
  const answer = await fetch("site.config.json", { cache: "no-cache" });
  if (!answer.ok) return;
  site = await answer.json();
  for (const element of document.querySelectorAll("[data-site]"))
    element.textContent = site[element.dataset.site];
  show();
}

// The cards get their controls first, then the kept order is drawn, and only then may the config
// replace the account and draw again.
goods.forEach(addQuantity);
show();
readConfig().catch(() => {});
