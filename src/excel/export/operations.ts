import { opTime } from '../../diary/document/moments';
import { OP_TYPES } from '../../diary/ledger/operations';
import { feeUsd } from '../../diary/ledger/trade-totals';
import type { Operation } from '../../diary/types';
import { isoToExcelSerial } from '../../foundation/time/days';
import { SHEET_NAMES, SHEET_LABELS } from '../monthly/layout';
import type { Value } from '../write/sheet';
import type { CellStyle } from '../write/styles';
import type { Workbook } from '../write/workbook';
import type { ExportedOperations } from './export-period';
import { formatRussianNumber } from './russian-format';
import { DATE, F_CHG, F_PX, F_QTY, F_QTYCHG, F_USD, figure, fitColumnWidth, HDR, REMARK_STYLE } from './styles';

/** Texts and amounts that need more than the diary itself. They are the same as in the journal on the screen. */
export interface OperationLabels {
  /** The amount in dollars, negative for money spent. */
  amount(op: Operation): number | undefined;
  exchangeName(id: string): string;
  /** The name of the member portfolio that an operation of a combined portfolio belongs to. */
  portfolioName(id: string): string | undefined;
}

// As written: the texts of workbooks are Russian in every language.
const SAID = { outside: 'внешние средства', none: 'За период операций нет', corrected: 'стало' };
const TEXT: CellStyle = Object.freeze({ border: true, valign: 'center' });
/** Centred, because a text at the left edge would touch the figure in the column before. */
const MIDDLE: CellStyle = Object.freeze({ border: true, align: 'center' });

/** How many characters fit on one line of a comment. */
const NOTE_LINE = 46;
const LINE_HEIGHT = 15;
const linesOf = (note: string): number => Math.ceil(note.length / NOTE_LINE);

/** `special` returns the style for operations that need a different one. */
type Column = [
  head: string,
  width: number,
  style: CellStyle,
  of: (op: Operation) => Value,
  special?: (op: Operation) => CellStyle | false,
];

const WRAPPED: CellStyle = Object.freeze({ ...TEXT, wrap: true });

function columnsOf(
  { ops, asset: getAsset, found: getCorrectionUnits }: ExportedOperations,
  labels: OperationLabels,
): Column[] {
  const getTicker = (id: string | undefined): string | undefined => id && (getAsset(id)?.ticker ?? id);
  const getCounterpart = ({ type, asset: of, qty, value, toAsset, toQty, fund }: Operation): string | undefined =>
    type === 'transfer'
      ? `${formatRussianNumber(toQty ?? qty ?? 0)} ${getTicker(toAsset)}`
      : type === 'adjust'
        ? `${SAID.corrected} ${formatRussianNumber(value ?? 0)} ${getTicker(of)}`
        : fund === 'ext'
          ? SAID.outside
          : getTicker(fund);
  // As written: a column header, Russian in every language.
  const portfolioColumn: Column = ['Портфель', 20, MIDDLE, ({ pf }) => pf && labels.portfolioName(pf)];
  // As written: column headers, Russian in every language.
  return [
    [SHEET_LABELS.date, 12, DATE, ({ d }) => isoToExcelSerial(d)],
    ['Время', 8, MIDDLE, opTime],
    ['Операция', 16, TEXT, ({ type }) => (Object.hasOwn(OP_TYPES, type) ? OP_TYPES[type] : type)],
    ['Актив', 12, TEXT, (op) => getTicker(op.asset)],
    [
      'Количество',
      14,
      figure(F_QTY),
      (op) => getCorrectionUnits(op) ?? Number(op.qty ?? op.value ?? NaN),
      ({ type }) => type === 'adjust' && figure(F_QTYCHG),
    ],
    ['Цена ($)', 12, figure(F_PX), ({ price }) => Number(price ?? NaN)],
    ['Комиссия ($)', 15, figure(F_USD), (op) => (op.fee ? feeUsd(op) : null)],
    ['Сумма ($)', 13, figure(F_CHG), labels.amount],
    ['Источник / назначение', 24, MIDDLE, getCounterpart],
    ['Биржа', 12, MIDDLE, ({ ex }) => ex && labels.exchangeName(ex)],
    ...(ops.some(({ pf }) => pf) ? [portfolioColumn] : []),
    ['Комментарий', 50, TEXT, ({ note }) => note, ({ note = '' }) => linesOf(note) > 1 && WRAPPED],
  ];
}

export function writeOperationsSheet(
  workbook: Workbook,
  operations: ExportedOperations,
  labels: OperationLabels,
): void {
  const sheet = workbook.sheet(SHEET_NAMES.operations);
  const columns = columnsOf(operations, labels);
  sheet.tab = '8FA1C4';
  sheet.freeze = { r: 1, c: 0 };
  for (const [column, [head, width, style, of, special]] of columns.entries()) {
    const values = operations.ops.map(of);
    sheet.set(0, column, head, HDR).width(column, fitColumnWidth(width, values, style.fmt ?? ''));
    for (const [i, op] of operations.ops.entries()) sheet.set(1 + i, column, values[i], special?.(op) || style);
  }
  for (const [i, { note = '' }] of operations.ops.entries()) {
    const lines = linesOf(note);
    if (lines > 1) sheet.heights.set(1 + i, lines * LINE_HEIGHT);
  }
  if (operations.ops.length === 0) sheet.set(1, 0, SAID.none, REMARK_STYLE);
}
