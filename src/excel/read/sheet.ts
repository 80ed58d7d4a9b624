import { excelSerialToIso } from '../../foundation/time/days';
import { type ImportBudget, ITEM_MEMORY_COST } from '../zip/import-budget';
import { splitRef } from './references';
import { XmlTagReader } from './xml-tag-reader';
import { decodeCellText } from './decode-text';

/** A day is the text "YYYY-MM-DD"; a formula without a stored result has null. */
export type Value = string | number | boolean | null;

export interface ImportedCell {
  v: Value;
  /** The type as the file has it; "d" for a day. */
  t: string;
  f?: string;
}

/** What the sheets of one workbook share. */
export interface SharedWorkbookData {
  strings: readonly string[];
  dateStyles: ReadonlySet<number>;
  /** Days to add to a serial of this workbook's date system. */
  dateShift: number;
  allowance: ImportBudget;
}

const ROWS = 1_048_576;
const COLUMNS = 16_384;
/** A row takes more memory than several of its cells. */
const ROW_COST = 4 * ITEM_MEMORY_COST;
/** From 1954 to 2119. Other numbers under a date's format are times of day, or no dates at all. */
const SERIALS = { after: 20_000, before: 80_000 };

export class ImportedSheet {
  /** Only cells with a value or a formula, by row and column from 0. Walk these: the last may be XFD1048576. */
  readonly rows = new Map<number, Map<number, ImportedCell>>();
  readonly merged: string[] = [];
  maxRow = -1;
  maxCol = -1;

  constructor(
    readonly name: string,
    readonly state: string,
  ) {}

  get(row: number, column: number): Value {
    return this.rows.get(row)?.get(column)?.v ?? null;
  }

  cell(reference: string): Value {
    const place = splitRef(reference);
    return place && this.get(place.r, place.c);
  }

  put(row: number, column: number, cell: ImportedCell): void {
    const cells = this.rows.get(row);
    if (cells) cells.set(column, cell);
    else this.rows.set(row, new Map([[column, cell]]));
    this.maxRow = Math.max(this.maxRow, row);
    this.maxCol = Math.max(this.maxCol, column);
  }
}

/** A cell as it is spelt. */
interface Spelt {
  type: string;
  style: number;
  value?: string;
  inline?: string;
  formula?: string;
}

function numberOrDay({ type: t, style, value }: Spelt, shared: SharedWorkbookData): ImportedCell {
  if (!value) return { v: null, t };
  if (t === 'd' && /^\d{4}-\d\d-\d\d/.test(value)) return { v: value.slice(0, 10), t };
  const number = Number(value);
  const serial = number + shared.dateShift;
  const isDay = shared.dateStyles.has(style) && serial > SERIALS.after && serial < SERIALS.before;
  return isDay ? { v: excelSerialToIso(serial), t: 'd' } : { v: number, t };
}

function typed(spelt: Spelt, shared: SharedWorkbookData): ImportedCell {
  const { type: t, value } = spelt;
  switch (t) {
    case 's':
      return { v: value ? (shared.strings[Number(value)] ?? null) : null, t };
    case 'inlineStr':
      return { v: spelt.inline ?? '', t };
    case 'str':
    case 'e':
      return { v: value === undefined ? null : decodeCellText(value), t };
    case 'b':
      return { v: value === '1', t };
    default:
      return numberOrDay(spelt, shared);
  }
}

function keep(
  sheet: ImportedSheet,
  { r, c }: { r: number; c: number },
  spelt: Spelt,
  shared: SharedWorkbookData,
): void {
  const cell = typed(spelt, shared);
  if (spelt.formula) cell.f = decodeCellText(spelt.formula);
  if ((cell.v === null && !cell.f) || r < 0 || r >= ROWS || c >= COLUMNS) return;
  // One long shared string may be named by a million cells, and whoever reads them works through it each time.
  if (typeof cell.v === 'string') shared.allowance.spend(cell.v.length);
  if (!sheet.rows.has(r)) shared.allowance.spend(ROW_COST);
  sheet.put(r, c, cell);
}

function readCells(sheet: ImportedSheet, tags: XmlTagReader, shared: SharedWorkbookData): void {
  let place = { r: 0, c: -1 };
  let open: Spelt | null = null;
  while (tags.next() && tags.name !== '/sheetData') {
    const { name, empty } = tags;
    if (name === 'c') {
      // Kept or not: one that is dropped takes as long to read.
      shared.allowance.spend(ITEM_MEMORY_COST);
      const reference = tags.attribute('r');
      const at = reference === null ? { r: place.r, c: place.c + 1 } : splitRef(reference);
      open = at && { type: tags.attribute('t') ?? 'n', style: Number(tags.attribute('s')) };
      place = at ?? place;
    }
    if (!open) continue;
    if (name === 'v') open.value ??= tags.text();
    else if (name === 'f' && !empty) open.formula ??= tags.text();
    else if (name === 'is') open.inline ??= tags.runs();
    else if (name === '/c' || (name === 'c' && empty)) {
      keep(sheet, place, open, shared);
      open = null;
    }
  }
}

/** Takes the cells and the merged ranges out of a sheet's part. */
export function readSheetCells(sheet: ImportedSheet, xml: string, shared: SharedWorkbookData): void {
  const tags = new XmlTagReader(xml);
  while (tags.next()) {
    if (tags.name === 'sheetData' && !tags.empty) readCells(sheet, tags, shared);
    const range = tags.name === 'mergeCell' && tags.attribute('ref');
    if (!range) continue;
    shared.allowance.spend(ITEM_MEMORY_COST);
    sheet.merged.push(range);
  }
}
