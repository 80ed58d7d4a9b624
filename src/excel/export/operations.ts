import { getOperationTime } from '../../diary/document/moments';
import { OPERATION_TYPE_NAMES } from '../../diary/ledger/operations';
import { getFeeInDollars } from '../../diary/ledger/trade-totals';
import type { Operation } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { isoToExcelSerial } from '../../foundation/time/days';
import { SHEET_NAMES, SHEET_LABELS } from '../monthly/layout';
import type { ExportedValue } from '../write/sheet';
import type { CellStyle } from '../write/styles';
import type { Workbook } from '../write/workbook';
import type { ExportedOperations } from './export-period';
import { formatRussianNumber } from './russian-format';
import {
  DATE_STYLE,
  DOLLAR_CHANGE_FORMAT,
  PRICE_FORMAT,
  QUANTITY_FORMAT,
  QUANTITY_CHANGE_FORMAT,
  DOLLAR_FORMAT,
  createNumberCellStyle,
  getColumnWidthForNumbers,
  HEADER_STYLE,
  REMARK_STYLE,
} from './styles';

/** Functions that return an operation's amount and names as the journal on the screen shows them. */
export interface OperationLabels {
  /**
   * The operation's amount in dollars, negative for purchases, withdrawals and losses. Undefined for operations without
   * an amount, such as conversions.
   */
  getAmount(op: Operation): number | undefined;
  getExchangeName(id: string): string;
  /** The name of the member portfolio that an operation of a combined portfolio belongs to. */
  getPortfolioName(id: string): string | undefined;
}

// Not translated: the texts of workbooks are Russian in every language.
const TEXTS = { outside: 'внешние средства', none: 'За период операций нет', corrected: 'стало' };
const TEXT_STYLE: CellStyle = Object.freeze({ border: true, valign: 'center' });
/** Centres the text, because a text at the left edge would touch the figure in the previous column. */
const CENTERED_STYLE: CellStyle = Object.freeze({ border: true, align: 'center' });

/** How many characters of an operation's comment fit on one line. Longer comments get a higher row. */
const NOTE_LINE_LENGTH = 46;
const LINE_HEIGHT = 15;
/** The greatest height that a row can have in Excel. */
const MAX_ROW_HEIGHT = 409;
const countNoteLines = (note: string): number =>
  sum(note.split('\n'), ({ length }) => Math.max(1, Math.ceil(length / NOTE_LINE_LENGTH)));

/**
 * A column of the sheet with operations. `of` returns the value of a cell, and `special` the style of a cell that
 * differs from the column's.
 */
type OperationColumn = [
  head: string,
  width: number,
  style: CellStyle,
  of: (op: Operation) => ExportedValue,
  special?: (op: Operation) => CellStyle | false,
];

/** The dollars of an operation on a category as a whole; undefined for operations on an asset. */
const getCategoryDollars = ({ type, value }: Operation): number | undefined =>
  type === 'realloc' || type === 'valuation' ? value : undefined;

const WRAPPED_STYLE: CellStyle = Object.freeze({ ...TEXT_STYLE, wrap: true });

function createColumns(
  { ops, getAsset, getCorrectionUnits }: ExportedOperations,
  labels: OperationLabels,
): OperationColumn[] {
  const getTicker = (id: string | undefined): string | undefined => id && (getAsset(id)?.ticker ?? id);
  const getCounterpart = (op: Operation): string | undefined => {
    const { type, asset: of, qty, value, toAsset, toQty, fund, cat, fromCat, toCat } = op;
    if (type === 'transfer') return `${formatRussianNumber(toQty ?? qty ?? 0)} ${getTicker(toAsset)}`;
    if (type === 'adjust') return `${TEXTS.corrected} ${formatRussianNumber(value ?? 0)} ${getTicker(of)}`;
    if (type === 'realloc') return `${fromCat} → ${toCat}`;
    if (type === 'valuation' || type === 'compose') return cat;
    return fund === 'ext' ? TEXTS.outside : getTicker(fund);
  };
  // Not translated: a column header, Russian in every language.
  const portfolioColumn: OperationColumn = [
    'Портфель',
    20,
    CENTERED_STYLE,
    ({ pf }) => pf && labels.getPortfolioName(pf),
  ];
  // Not translated: column headers, Russian in every language.
  return [
    [SHEET_LABELS.date, 12, DATE_STYLE, ({ d }) => isoToExcelSerial(d)],
    ['Время', 8, CENTERED_STYLE, getOperationTime],
    [
      'Операция',
      16,
      TEXT_STYLE,
      ({ type }) => (Object.hasOwn(OPERATION_TYPE_NAMES, type) ? OPERATION_TYPE_NAMES[type] : type),
    ],
    ['Актив', 12, TEXT_STYLE, (op) => getTicker(op.asset)],
    [
      'Количество',
      14,
      createNumberCellStyle(QUANTITY_FORMAT),
      (op) => getCorrectionUnits(op) ?? Number(op.qty ?? NaN),
      ({ type }) => type === 'adjust' && createNumberCellStyle(QUANTITY_CHANGE_FORMAT),
    ],
    ['Цена ($)', 12, createNumberCellStyle(PRICE_FORMAT), ({ price }) => Number(price ?? NaN)],
    ['Комиссия ($)', 15, createNumberCellStyle(DOLLAR_FORMAT), (op) => (op.fee ? getFeeInDollars(op) : null)],
    [
      'Сумма ($)',
      13,
      createNumberCellStyle(DOLLAR_CHANGE_FORMAT),
      (op) => labels.getAmount(op) ?? getCategoryDollars(op),
    ],
    ['Источник / назначение', 24, CENTERED_STYLE, getCounterpart],
    ['Биржа', 12, CENTERED_STYLE, ({ ex }) => ex && labels.getExchangeName(ex)],
    ...(ops.some(({ pf }) => pf) ? [portfolioColumn] : []),
    ['Комментарий', 50, TEXT_STYLE, ({ note }) => note, ({ note = '' }) => countNoteLines(note) > 1 && WRAPPED_STYLE],
  ];
}

export function writeOperationsSheet(
  workbook: Workbook,
  operations: ExportedOperations,
  labels: OperationLabels,
): void {
  const sheet = workbook.sheet(SHEET_NAMES.operations);
  const columns = createColumns(operations, labels);
  sheet.tab = '8FA1C4';
  sheet.freeze = { r: 1, c: 0 };
  for (const [column, [head, width, style, of, special]] of columns.entries()) {
    const values = operations.ops.map(of);
    sheet.set(0, column, head, HEADER_STYLE).width(column, getColumnWidthForNumbers(width, values, style.fmt ?? ''));
    for (const [i, op] of operations.ops.entries()) sheet.set(1 + i, column, values[i], special?.(op) || style);
  }
  for (const [i, { note = '' }] of operations.ops.entries()) {
    const lines = countNoteLines(note);
    if (lines > 1) sheet.heights.set(1 + i, Math.min(lines * LINE_HEIGHT, MAX_ROW_HEIGHT));
  }
  if (operations.ops.length === 0) sheet.set(1, 0, TEXTS.none, REMARK_STYLE);
}
