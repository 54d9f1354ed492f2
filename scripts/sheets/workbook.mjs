// Writes .xlsx files that a person goes on with in Excel: yellow cells to type in, formulas for the rest.
import { crc32 } from "node:zlib";
import { daySerial, evaluate } from "./formula.mjs";

/**
 * A format's place here gives its id in the file: styles() numbers them from 164, where a
 * workbook's own formats begin, so percent, the fourth, gets 167. Sections stand for positive,
 * negative and zero; the empty third one of money and number leaves a zero cell blank, while sum
 * shows the 0.
 */
const FORMATS = {
  money: '#,##0;[Red]-#,##0;""',
  sum: "#,##0;[Red]-#,##0",
  number: 'General;-General;""',
  percent: "0%",
  day: "dd/mm/yyyy",
  month: "mm/yyyy",
};
/**
 * The position is the fontId. The first font must stay the ordinary one, since the Normal style
 * and the look of all untouched cells point to font 0.
 */
const FONTS = {
  plain: '<sz val="11"/><color rgb="FF23201C"/>',
  strong: '<b/><sz val="11"/><color rgb="FF23201C"/>',
  title: '<b/><sz val="16"/><color rgb="FF1F6B4A"/>',
  soft: '<i/><sz val="10"/><color rgb="FF6A6259"/>',
  head: '<b/><sz val="11"/><color rgb="FFFFFFFF"/>',
};
/**
 * Excel keeps fills 0 and 1 for itself, as "none" and "gray125", whatever the file says there. The
 * two null entries hold those places, so typed, the first real colour, gets id 2.
 */
const FILLS = { none: null, unused: null, typed: "FFFFF8DF", head: "FF1F6B4A", sum: "FFE8F2EC" };
/**
 * An empty line becomes a bare bottom element in styles(); it comes first because border 0 is that
 * of plain cells.
 */
const LINES = { none: "", thin: '<bottom style="thin"><color rgb="FFE7DFD3"/></bottom>' };

/** What a cell is for decides how it looks. */
const LOOKS = {
  free: { side: "general" }, // the first is that of all cells outside
  text: {},
  title: { font: "title" },
  note: { font: "soft" },
  remark: { font: "soft", line: "thin", wrap: true },
  head: { font: "head", fill: "head", wrap: true },
  numberHead: { font: "head", fill: "head", wrap: true, side: "right" },
  label: { line: "thin", wrap: true },
  typedText: { fill: "typed", line: "thin", wrap: true },
  typedMoney: { fill: "typed", line: "thin", format: "money" },
  typedNumber: { fill: "typed", line: "thin", format: "number" },
  typedPercent: { fill: "typed", line: "thin", format: "percent" },
  typedDay: { fill: "typed", line: "thin", format: "day", side: "left" },
  money: { line: "thin", format: "money" },
  number: { line: "thin", format: "number" },
  percent: { line: "thin", format: "percent" },
  month: { line: "thin", format: "month", side: "left" },
  sumLabel: { font: "strong", fill: "sum" },
  sum: { font: "strong", fill: "sum", format: "sum" },
  sumNumber: { font: "strong", fill: "sum", format: "number" },
  sumPercent: { font: "strong", fill: "sum", format: "percent" },
};

/**
 * Dates carry a format too, but they stand on the left, so they don't count as numbers. A missing
 * look, as below the last row, gives false.
 */
const isNumber = (look) => look?.format !== undefined && look.side !== "left";
const HEIGHTS = { title: 30, head: 34 };

/** One maker for each look: `as.money("=B#*C#")`, where # is the cell's own row. */
export const as = Object.fromEntries(
  Object.keys(LOOKS).map((look) => [look, (value = null) => ({ look, value })]),
);

/** A division that shows nothing, in place of an error, while a number still has to be typed. */
export const ratio = (part, whole) => `IF(${whole}>0,${part}/${whole},0)`;

/** A sheet that is filled from the top; `add` answers the number of the new row. */
export function createSheet(name, widths) {
  const rows = [];
  return {
    name,
    widths,
    rows,
    frozen: 0,
    add(...cells) {
      // push answers the new length, which is also the row's number as Excel counts, from 1: the
      // third call gives 3, ready for use in a formula.
      return rows.push(cells);
    },
    /** The head of a list stays in sight. */
    head(...texts) {
      // Everything down to this row is frozen, so a title in row 1 and a head in row 3 give 3. A
      // second head on the same sheet moves the border down to itself. It has to be called on the
      // sheet, because it writes to `this`.
      this.frozen = rows.push(texts.map((text) => as.head(text)));
      return this.frozen;
    },
  };
}

/**
 * The ampersand has to go first; later it would also catch those of the new entities and turn &lt;
 * into &amp;lt;. Quotes are replaced because the result also goes into attributes, such as sheet
 * names and format codes.
 */
const escaped = (text) =>
  text.replace(/&/g, "&amp;").replace(/</g, "&lt;").replace(/>/g, "&gt;").replace(/"/g, "&quot;");
/**
 * Column 1 gives A and column 26 gives Z. One letter is all it makes, so a sheet has to stay
 * within 26 columns.
 */
const letterOf = (column) => String.fromCharCode(64 + column);
const HEADER = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
const MAIN = 'xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"';
const RELATIONS = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
const PACKAGE = "http://schemas.openxmlformats.org/package/2006";
const TYPES = "application/vnd.openxmlformats-officedocument.spreadsheetml";

/**
 * Builds the style tables, in which everything is found by position. The entries of cellXfs follow
 * the order of LOOKS, and sheetXml writes that same position as a cell's `s`; so a new look may go
 * anywhere but first, as long as both read the one table.
 */
function styles() {
  // A name that the table lacks gives -1, which no style table has, so each name used in LOOKS
  // must be a key of its table.
  const place = (table, name) => Object.keys(table).indexOf(name);
  const list = (tag, entries) => `<${tag} count="${entries.length}">${entries.join("")}</${tag}>`;
  const looks = Object.values(LOOKS).map(
    ({ font = "plain", fill = "none", line = "none", format, wrap = false, side }) => {
      const numFmt = format ? 164 + place(FORMATS, format) : 0;
      // A side named in the look wins; without one, cells with a format go right and the others
      // left. So money stands right, while typedDay, with its own side, stands left.
      const align = `horizontal="${side ?? (format ? "right" : "left")}" indent="1"`;
      return `<xf numFmtId="${numFmt}" fontId="${place(FONTS, font)}" fillId="${place(FILLS, fill)}" borderId="${place(LINES, line)}" xfId="0" applyNumberFormat="1" applyFont="1" applyFill="1" applyBorder="1" applyAlignment="1"><alignment ${align} vertical="center"${wrap ? ' wrapText="1"' : ""}/></xf>`;
    },
  );
  const fills = Object.entries(FILLS).map(([name, colour]) =>
    colour
      ? `<fill><patternFill patternType="solid"><fgColor rgb="${colour}"/></patternFill></fill>`
      : `<fill><patternFill patternType="${name === "none" ? "none" : "gray125"}"/></fill>`,
  );
  // The schema fixes the order of these lists, and Excel may refuse a file in which they are
  // swapped.
  return `${HEADER}<styleSheet ${MAIN}>${[
    list(
      "numFmts",
      Object.values(FORMATS).map(
        (code, at) => `<numFmt numFmtId="${164 + at}" formatCode="${escaped(code)}"/>`,
      ),
    ),
    list(
      "fonts",
      Object.values(FONTS).map((font) => `<font>${font}<name val="Calibri"/></font>`),
    ),
    list("fills", fills),
    list(
      "borders",
      Object.values(LINES).map(
        (line) => `<border><left/><right/><top/>${line || "<bottom/>"}</border>`,
      ),
    ),
    '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
    list("cellXfs", looks),
    '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>',
  ].join("")}</styleSheet>`;
}

/**
 * Works out formulas on demand and stores each result beside the formula, so that a program that
 * doesn't calculate can show it as well. The returned function hands itself to evaluate, so a
 * formula can fetch cells that stand further down or on another sheet, and each cell is worked out
 * once.
 */
function calculated(sheets) {
  const results = new Map();
  const cellAt = (name, row, column) => {
    const key = `${name}!${row}:${column}`;
    if (results.has(key)) return results.get(key);
    const sheet = sheets.find((one) => one.name === name);
    if (!sheet) throw new Error(`no sheet ${name}`);
    // This has to be stored before evaluate runs: a circle of formulas then meets the marker
    // instead of calling cellAt without end.
    results.set(key, Number.NaN); // a formula that needs itself has no result
    // Rows and columns count from 1 here and from 0 in the arrays. A cell outside the filled part
    // reads as null, like an empty one.
    const value = sheet.rows[row - 1]?.[column - 1]?.value ?? null;
    const result =
      typeof value === "string" && value.startsWith("=")
        ? evaluate(value.slice(1).replaceAll("#", row), name, cellAt)
        : value;
    results.set(key, result);
    return result;
  };
  return cellAt;
}

function sheetXml(sheet, cellAt, isFirst) {
  const { name, widths, rows, frozen } = sheet;
  /** A column's head stands on the side where its cells stand. */
  const lookOf = ({ look }, rowAt, at) =>
    look === "head" && isNumber(LOOKS[rows[rowAt + 1]?.[at]?.look]) ? "numberHead" : look;
  const body = rows.map((cells, rowAt) => {
    const row = rowAt + 1;
    const written = cells.map((cell, at) => {
      // The position in LOOKS is the style number, the same order in which styles() lists them.
      const look = Object.keys(LOOKS).indexOf(lookOf(cell, rowAt, at));
      const place = `r="${letterOf(at + 1)}${row}" s="${look}"`;
      const { value } = cell;
      // An empty cell is still written, for otherwise its yellow fill or line would be lost.
      if (value === null) return `<c ${place}/>`;
      if (typeof value === "number") return `<c ${place}><v>${value}</v></c>`;
      if (!value.startsWith("="))
        return `<c ${place} t="inlineStr"><is><t xml:space="preserve">${escaped(value)}</t></is></c>`;
      const result = cellAt(name, row, at + 1);
      // The file wants the formula without its equals sign. The # is replaced just as in
      // calculated(), so "=B#*C#" in row 5 is both stored and worked out as B5*C5.
      const formula = `<f>${escaped(value.slice(1).replaceAll("#", row))}</f>`;
      // A text result needs t="str"; without a type Excel would read it as a number.
      return typeof result === "string"
        ? `<c ${place} t="str">${formula}<v>${escaped(result)}</v></c>`
        : `<c ${place}>${formula}<v>${result}</v></c>`;
    });
    // The first cell decides for the whole row. It is asked for the look it was given, so a head
    // that lookOf turns into numberHead keeps its 34.
    const height = HEIGHTS[cells[0]?.look];
    return `<row r="${row}"${height ? ` ht="${height}" customHeight="1"` : ""}>${written.join("")}</row>`;
  });
  // With frozen at 3 the lower part begins at A4; 0 means that nothing is frozen.
  const pane = frozen
    ? `<pane ySplit="${frozen}" topLeftCell="A${frozen + 1}" activePane="bottomLeft" state="frozen"/>`
    : "";
  const columns = widths.map(
    (width, at) => `<col min="${at + 1}" max="${at + 1}" width="${width}" customWidth="1"/>`,
  );
  // Widths of 30, 40 and 30 add up to 100, above 95, and so print across. The sum has no start
  // value, so a sheet needs at least one width. The page is fitted to the paper's width and may
  // run on over as many pages as its rows need.
  return `${HEADER}<worksheet ${MAIN}><sheetPr><pageSetUpPr fitToPage="1"/></sheetPr><sheetViews><sheetView showGridLines="0"${isFirst ? ' tabSelected="1"' : ""} workbookViewId="0">${pane}</sheetView></sheetViews><sheetFormatPr defaultRowHeight="18"/><cols>${columns.join("")}</cols><sheetData>${body.join("")}</sheetData><pageMargins left="0.5" right="0.5" top="0.6" bottom="0.6" header="0.3" footer="0.3"/><pageSetup paperSize="9" orientation="${widths.reduce((a, b) => a + b) > 95 ? "landscape" : "portrait"}" fitToHeight="0"/></worksheet>`;
}

/** The whole file. Its parts lie in it as they are, so equal sheets give equal bytes everywhere. */
export function workbook(sheets) {
  // All sheets share this one lookup, so a result that one sheet asked for is there for the next.
  const cellAt = calculated(sheets);
  const ids = sheets.map((_, at) => at + 1);
  // Ids follow the order of the entries. The workbook lists its sheets before the styles, so sheet
  // 2 is rId2 there, as xl/workbook.xml expects, and with two sheets the styles get rId3.
  const relations = (entries) =>
    `${HEADER}<Relationships xmlns="${PACKAGE}/relationships">${entries.map(([type, target], at) => `<Relationship Id="rId${at + 1}" Type="${RELATIONS}/${type}" Target="${target}"/>`).join("")}</Relationships>`;
  const override = (part, type) =>
    `<Override PartName="/xl/${part}.xml" ContentType="${TYPES}.${type}+xml"/>`;
  return zip({
    "[Content_Types].xml": `${HEADER}<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>${override("workbook", "sheet.main")}${override("styles", "styles")}${ids.map((id) => override(`worksheets/sheet${id}`, "worksheet")).join("")}</Types>`,
    "_rels/.rels": relations([["officeDocument", "xl/workbook.xml"]]),
    "xl/workbook.xml": `${HEADER}<workbook ${MAIN} xmlns:r="${RELATIONS}"><sheets>${sheets.map(({ name }, at) => `<sheet name="${escaped(name)}" sheetId="${ids[at]}" r:id="rId${ids[at]}"/>`).join("")}</sheets></workbook>`,
    "xl/_rels/workbook.xml.rels": relations([
      ...ids.map((id) => ["worksheet", `worksheets/sheet${id}.xml`]),
      ["styles", "styles.xml"],
    ]),
    "xl/styles.xml": styles(),
    ...Object.fromEntries(
      sheets.map((sheet, at) => [
        `xl/worksheets/sheet${ids[at]}.xml`,
        sheetXml(sheet, cellAt, at === 0),
      ]),
    ),
  });
}

/**
 * Packs the files uncompressed: first each file behind its header, then a directory that repeats
 * the headers with their offsets, then an end record that says where the directory lies.
 */
function zip(files) {
  // A fixed day keeps the bytes equal between runs; the clock's would change them.
  const DATE = 0x5c21; // 1 January 2026
  const parts = [];
  const directory = [];
  let offset = 0;
  for (const [path, text] of Object.entries(files)) {
    // Lengths and offsets count bytes, so both texts become buffers before anything is measured.
    const [name, data] = [Buffer.from(path), Buffer.from(text)];
    // These 26 bytes stand alike in a file's own header and in its directory entry. What isn't
    // written stays 0, which for the method means stored and for the time midnight.
    const common = Buffer.alloc(26);
    common.writeUInt16LE(20, 0);
    common.writeUInt16LE(0x0800, 2); // names in UTF-8
    common.writeUInt16LE(DATE, 8);
    common.writeUInt32LE(crc32(data), 10);
    // Both sizes, packed and unpacked, are the same because nothing is compressed.
    common.writeUInt32LE(data.length, 14);
    common.writeUInt32LE(data.length, 18);
    common.writeUInt16LE(name.length, 22);
    const entry = Buffer.alloc(14);
    entry.writeUInt32LE(offset, 10);
    directory.push(Buffer.from("PK\x01\x02\x14\x00", "latin1"), common, entry, name);
    parts.push(Buffer.from("PK\x03\x04", "latin1"), common, name, data);
    // The header takes 30 bytes, 4 of signature and 26 in common. The first name has 19 bytes, so
    // with 500 bytes of data the next file starts at 549.
    offset += 30 + name.length + data.length;
  }
  const listed = Buffer.concat(directory);
  const end = Buffer.alloc(22);
  end.write("PK\x05\x06", "latin1");
  end.writeUInt16LE(Object.keys(files).length, 8);
  end.writeUInt16LE(Object.keys(files).length, 10);
  end.writeUInt32LE(listed.length, 12);
  // After the loop, offset is the length of all files together, and that is where the directory
  // begins.
  end.writeUInt32LE(offset, 16);
  return Buffer.concat([...parts, listed, end]);
}

export const day = daySerial;
