// The results that are stored beside a sheet's formulas, so that viewers which don't calculate show them too.

const DAY_MS = 86_400_000;
/**
 * Starting from 30 December 1899 makes the serials match Excel's from March 1900 on. UTC keeps
 * time zones out of the count.
 */
const DAY_ZERO = Date.UTC(1899, 11, 30);

/** A day as sheets count it; "2026-01-05" becomes 46027. */
export const daySerial = (isoDay) => (Date.parse(isoDay) - DAY_ZERO) / DAY_MS;

const numbers = (args) => args.flat(Infinity).filter((value) => typeof value === "number");
/**
 * Rounds away from zero, so -2.1 gives -3. Taking off 1e-9 absorbs floating-point excess: (0.1 +
 * 0.2) * 10 lies just above 3 and would otherwise become 4.
 */
const roundAway = (value, digits) => {
  const scale = 10 ** digits;
  return (Math.sign(value) * Math.ceil(Math.abs(value) * scale - 1e-9)) / scale;
};

/**
 * The criterion is text such as `>=46027`. Without an operator, or with `<>`, the texts are
 * compared exactly and a blank cell equals empty text; order comparisons reject whatever isn't a
 * number.
 */
function meets(value, criterion) {
  const [, sign, wanted] = /^(>=|<=|<>|>|<)?(.*)$/s.exec(String(criterion));
  if (!sign) return String(value ?? "") === wanted;
  if (sign === "<>") return String(value ?? "") !== wanted;
  if (typeof value !== "number") return false;
  const limit = Number(wanted);
  return { ">=": value >= limit, "<=": value <= limit, ">": value > limit, "<": value < limit }[
    sign
  ];
}

/**
 * `criteria` alternates range and criterion, so each even position is tested against the one after
 * it. Ranges are flat lists and must have the same shape for their rows to line up.
 */
function rowsThatMeet(criteria) {
  const [first] = criteria;
  return first.map((_, row) =>
    criteria.every((range, at) => at % 2 === 1 || meets(range[row], criteria[at + 1])),
  );
}

const FUNCTIONS = {
  SUM: (...args) => numbers(args).reduce((sum, value) => sum + value, 0),
  MIN: (...args) => Math.min(...numbers(args)),
  COUNT: (...args) => numbers(args).length,
  // Both branches arrive already calculated. A NaN or Infinity in the one not chosen does no harm,
  // since `evaluate` checks the final result.
  IF: (isTrue, yes, no) => (isTrue ? yes : no),
  INT: Math.floor,
  ROUNDUP: roundAway,
  SUMIFS: (sums, ...criteria) =>
    numbers(sums.filter((_, row) => rowsThatMeet(criteria)[row])).reduce((a, b) => a + b, 0),
  COUNTIFS: (...criteria) => rowsThatMeet(criteria).filter(Boolean).length,
  // Day 0 of the month after is the target month's last day, which caps the result: 31 January
  // 2026 plus one month gives 28 February.
  EDATE: (day, months) => {
    const date = new Date(DAY_ZERO + day * DAY_MS);
    const last = new Date(Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + months + 1, 0));
    last.setUTCDate(Math.min(date.getUTCDate(), last.getUTCDate()));
    return (last.getTime() - DAY_ZERO) / DAY_MS;
  },
  DAY: (day) => new Date(DAY_ZERO + day * DAY_MS).getUTCDate(),
};

/**
 * Sticky, so matching stops at the first thing it doesn't know. A cell needs digits after its
 * letters and a function needs `(`, which tells them apart; `$` is read and dropped.
 */
const TOKEN =
  /\s*(?:"(?<text>[^"]*)"|(?:'(?<sheet>[^']+)'!)?\$?(?<column>[A-Z]+)\$?(?<row>\d+)(?::\$?(?<toColumn>[A-Z]+)\$?(?<toRow>\d+))?|(?<name>[A-Z]+)\(|(?<number>\d[\d.]*)|(?<sign><>|<=|>=|[-+*/=<>&(),]))/gy;

/** From the loosest to the tightest. */
const OPERATORS = [
  {
    "=": (a, b) => a === b,
    "<>": (a, b) => a !== b,
    "<=": (a, b) => a <= b,
    ">=": (a, b) => a >= b,
    "<": (a, b) => a < b,
    ">": (a, b) => a > b,
  },
  { "&": (a, b) => `${a ?? ""}${b ?? ""}` },
  { "+": (a, b) => a + b, "-": (a, b) => a - b },
  { "*": (a, b) => a * b, "/": (a, b) => a / b },
];

const columnNumber = (letters) =>
  [...letters].reduce((number, letter) => number * 26 + letter.charCodeAt(0) - 64, 0);

/** Answers what a formula gives; `cellAt(sheet, row, column)` gives the value of another cell. */
export function evaluate(formula, ownSheet, cellAt) {
  const tokens = [...formula.matchAll(TOKEN)];
  // Text that no token covers makes the joined tokens differ from the formula, so unknown syntax
  // fails here.
  if (tokens.map(([token]) => token).join("") !== formula)
    throw new Error(`not understood: ${formula} in ${ownSheet}`);
  // The nested functions share this cursor; each moves it past the tokens it uses.
  let next = 0;
  const isNext = (sign) => tokens[next]?.groups.sign === sign;

  function values({ sheet = ownSheet, column, row, toColumn, toRow }) {
    const [left, top] = [columnNumber(column), Number(row)];
    if (!toColumn) return cellAt(sheet, top, left);
    const all = [];
    for (let at = top; at <= Number(toRow); at++)
      for (let across = left; across <= columnNumber(toColumn); across++)
        all.push(cellAt(sheet, at, across));
    return all;
  }

  function single() {
    const token = tokens[next++].groups;
    const { text, column, name, number, sign } = token;
    if (text !== undefined) return text;
    if (number) return Number(number);
    if (column) return values(token);
    if (sign === "-") return -single();
    const args = [];
    while (!isNext(")")) {
      args.push(binary(0));
      if (isNext(",")) next++;
    }
    next++;
    return name ? FUNCTIONS[name](...args) : args[0];
  }

  // Operands come from the next tighter level, while the loop handles this level's operators, so
  // equal ones group from the left: 10-4-3 is 3.
  function binary(level) {
    const operators = OPERATORS[level];
    if (!operators) return single();
    let value = binary(level + 1);
    for (;;) {
      const operator = operators[tokens[next]?.groups.sign];
      if (!operator) return value;
      next++;
      value = operator(value, binary(level + 1));
    }
  }

  const result = binary(0);
  // Leftover tokens mean the reading ended too early; a number that isn't finite comes from, say,
  // a division by zero or MIN over no numbers.
  if (next !== tokens.length || (typeof result === "number" && !Number.isFinite(result)))
    throw new Error(`no result: ${formula} in ${ownSheet}`);
  return result;
}
