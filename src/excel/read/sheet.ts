import { excelSerialToIso } from '../../foundation/time/days';
import { type ImportMemoryBudget, ITEM_MEMORY_COST } from '../zip/import-budget';
import { parseCellReference } from './references';
import { XmlTagReader } from './xml-tag-reader';
import { decodeExcelEscapes } from './decode-text';

/**
 * The value of a cell. A date is the text "YYYY-MM-DD". Null means an empty cell, or a formula without a stored result.
 */
export type ImportedValue = string | number | boolean | null;

export interface ImportedCell {
  v: ImportedValue;
  /** The cell's type as in the file, such as "s" for a text. Dates have "d". */
  t: string;
  f?: string;
}

/**
 * What reading a sheet needs from the rest of the workbook, such as the shared texts and the styles that show dates.
 */
export interface SharedWorkbookData {
  strings: readonly string[];
  dateStyles: ReadonlySet<number>;
  /** The days to add to a date's number, because some workbooks count dates from 1904. */
  dateShift: number;
  budget: ImportMemoryBudget;
}

const MAX_ROWS = 1_048_576;
const MAX_COLUMNS = 16_384;
/** The estimated memory of a row without its cells, in bytes, which is more than that of several cells. */
const ROW_MEMORY_COST = 4 * ITEM_MEMORY_COST;
/**
 * The numbers that are read as dates, from 1954 to 2119. Other numbers with a date format are times of day or no dates
 * at all.
 */
const DAY_SERIALS = { after: 20_000, before: 80_000 };

export class ImportedSheet {
  /**
   * The cells with a value or a formula, by row and column from 0. Loop over these instead of counting up to the last
   * cell, which may be XFD1048576.
   */
  readonly rows = new Map<number, Map<number, ImportedCell>>();
  readonly merged: string[] = [];
  maxRow = -1;
  maxCol = -1;

  constructor(
    readonly name: string,
    readonly state: string,
  ) {}

  get(row: number, column: number): ImportedValue {
    return this.rows.get(row)?.get(column)?.v ?? null;
  }

  cell(reference: string): ImportedValue {
    const place = parseCellReference(reference);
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

/** A cell as it is stored in the XML. */
interface RawCell {
  type: string;
  style: number;
  value?: string;
  inline?: string;
  formula?: string;
}

function parseNumberOrDay({ type: t, style, value }: RawCell, shared: SharedWorkbookData): ImportedCell {
  if (!value) return { v: null, t };
  if (t === 'd' && /^\d{4}-\d\d-\d\d/.test(value)) return { v: value.slice(0, 10), t };
  const number = Number(value);
  const serial = number + shared.dateShift;
  const isDay = shared.dateStyles.has(style) && serial > DAY_SERIALS.after && serial < DAY_SERIALS.before;
  return isDay ? { v: excelSerialToIso(serial), t: 'd' } : { v: number, t };
}

function parseCell(raw: RawCell, shared: SharedWorkbookData): ImportedCell {
  const { type: t, value } = raw;
  switch (t) {
    case 's':
      return { v: value ? (shared.strings[Number(value)] ?? null) : null, t };
    case 'inlineStr':
      return { v: raw.inline ?? '', t };
    case 'str':
    case 'e':
      return { v: value === undefined ? null : decodeExcelEscapes(value), t };
    case 'b':
      return { v: value === '1', t };
    default:
      return parseNumberOrDay(raw, shared);
  }
}

function storeCell(
  sheet: ImportedSheet,
  { r, c }: { r: number; c: number },
  raw: RawCell,
  shared: SharedWorkbookData,
): void {
  const cell = parseCell(raw, shared);
  if (raw.formula) cell.f = decodeExcelEscapes(raw.formula);
  if ((cell.v === null && !cell.f) || r < 0 || r >= MAX_ROWS || c >= MAX_COLUMNS) return;
  // A million cells may refer to one long text, and each of them takes time to process, so the text counts for every
  // cell.
  if (typeof cell.v === 'string') shared.budget.spend(cell.v.length);
  if (!sheet.rows.has(r)) shared.budget.spend(ROW_MEMORY_COST);
  sheet.put(r, c, cell);
}

function readCells(sheet: ImportedSheet, tags: XmlTagReader, shared: SharedWorkbookData): void {
  let position = { r: 0, c: -1 };
  let rawCell: RawCell | null = null;
  while (tags.next() && tags.name !== '/sheetData') {
    const { name, isSelfClosing: empty } = tags;
    if (name === 'c') {
      // Cells that are ignored count, too, because reading them takes as long.
      shared.budget.spend(ITEM_MEMORY_COST);
      const reference = tags.getAttribute('r');
      const at = reference === null ? { r: position.r, c: position.c + 1 } : parseCellReference(reference);
      rawCell = at && { type: tags.getAttribute('t') ?? 'n', style: Number(tags.getAttribute('s')) };
      position = at ?? position;
    }
    if (!rawCell) continue;
    if (name === 'v') rawCell.value ??= tags.readText();
    else if (name === 'f' && !empty) rawCell.formula ??= tags.readText();
    else if (name === 'is') rawCell.inline ??= tags.readRichText();
    else if (name === '/c' || (name === 'c' && empty)) {
      storeCell(sheet, position, rawCell, shared);
      rawCell = null;
    }
  }
}

/** Reads the cells and the merged ranges from a sheet's XML. */
export function readSheetCells(sheet: ImportedSheet, xml: string, shared: SharedWorkbookData): void {
  const tags = new XmlTagReader(xml);
  while (tags.next()) {
    if (tags.name === 'sheetData' && !tags.isSelfClosing) readCells(sheet, tags, shared);
    const range = tags.name === 'mergeCell' && tags.getAttribute('ref');
    if (!range) continue;
    shared.budget.spend(ITEM_MEMORY_COST);
    sheet.merged.push(range);
  }
}
