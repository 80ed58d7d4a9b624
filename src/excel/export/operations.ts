/** The sheet of the period's operations. */
import { opTime } from '../../diary/document/moments';
import { OP_TYPES } from '../../diary/ledger/operations';
import { feeUsd } from '../../diary/ledger/trade-money';
import type { Op } from '../../diary/types';
import { isoToExcelSerial } from '../../foundation/time/days';
import { SHEETS, WORDS } from '../monthly/layout';
import type { Value } from '../write/sheet';
import type { Style } from '../write/styles';
import type { Workbook } from '../write/workbook';
import type { Entered } from './period';
import { russianNumber } from './russian';
import { DATE, F_CHG, F_PX, F_QTY, F_QTYCHG, F_USD, figure, fittingWidth, HDR, REMARK } from './styles';

/** What the journal on the screen says of an operation; the diary alone can't tell. */
export interface Journal {
  /** Signed, in dollars. */
  amount(op: Op): number | undefined;
  exchangeName(id: string): string;
  /** In a sum of portfolios: the one that an operation belongs to. */
  portfolioName(id: string): string | undefined;
}

// As written: the workbook's own words.
const SAID = { outside: 'внешние средства', none: 'За период операций нет', corrected: 'стало' };
const TEXT: Style = Object.freeze({ border: true, valign: 'center' });
/** Beside a figure: text on the left would touch it. */
const MIDDLE: Style = Object.freeze({ border: true, align: 'center' });

/** So many letters fit beside each other in the column of comments. */
const NOTE_LINE = 46;
const LINE_HEIGHT = 15;
const linesOf = (note: string): number => Math.ceil(note.length / NOTE_LINE);

/** `special`: the style of an operation that differs. */
type Column = [head: string, width: number, style: Style, of: (op: Op) => Value, special?: (op: Op) => Style | false];

const WRAPPED: Style = Object.freeze({ ...TEXT, wrap: true });

function columnsOf({ ops, asset, found }: Entered, journal: Journal): Column[] {
  const ticker = (id: string | undefined): string | undefined => id && (asset(id)?.ticker ?? id);
  const otherSide = ({ type, asset: of, qty, value, toAsset, toQty, fund }: Op): string | undefined =>
    type === 'transfer'
      ? `${russianNumber(toQty ?? qty ?? 0)} ${ticker(toAsset)}`
      : type === 'adjust'
        ? `${SAID.corrected} ${russianNumber(value ?? 0)} ${ticker(of)}`
        : fund === 'ext'
          ? SAID.outside
          : ticker(fund);
  // As written: the header of a column.
  const ofPortfolio: Column = ['Портфель', 20, MIDDLE, ({ pf }) => pf && journal.portfolioName(pf)];
  // As written: and the others.
  return [
    [WORDS.date, 12, DATE, ({ d }) => isoToExcelSerial(d)],
    ['Время', 8, MIDDLE, opTime],
    ['Операция', 16, TEXT, ({ type }) => (Object.hasOwn(OP_TYPES, type) ? OP_TYPES[type] : type)],
    ['Актив', 12, TEXT, (op) => ticker(op.asset)],
    [
      'Количество',
      14,
      figure(F_QTY),
      (op) => found(op) ?? Number(op.qty ?? op.value ?? NaN),
      ({ type }) => type === 'adjust' && figure(F_QTYCHG),
    ],
    ['Цена ($)', 12, figure(F_PX), ({ price }) => Number(price ?? NaN)],
    ['Комиссия ($)', 15, figure(F_USD), (op) => (op.fee ? feeUsd(op) : null)],
    ['Сумма ($)', 13, figure(F_CHG), journal.amount],
    ['Источник / назначение', 24, MIDDLE, otherSide],
    ['Биржа', 12, MIDDLE, ({ ex }) => ex && journal.exchangeName(ex)],
    ...(ops.some(({ pf }) => pf) ? [ofPortfolio] : []),
    ['Комментарий', 50, TEXT, ({ note }) => note, ({ note = '' }) => linesOf(note) > 1 && WRAPPED],
  ];
}

export function operationsSheet(workbook: Workbook, period: Entered, journal: Journal): void {
  const sheet = workbook.sheet(SHEETS.operations);
  const columns = columnsOf(period, journal);
  sheet.tab = '8FA1C4';
  sheet.freeze = { r: 1, c: 0 };
  for (const [at, [head, width, style, of, special]] of columns.entries()) {
    const values = period.ops.map(of);
    sheet.set(0, at, head, HDR).width(at, fittingWidth(width, values, style.fmt ?? ''));
    for (const [i, op] of period.ops.entries()) sheet.set(1 + i, at, values[i], special?.(op) || style);
  }
  for (const [i, { note = '' }] of period.ops.entries()) {
    const lines = linesOf(note);
    if (lines > 1) sheet.heights.set(1 + i, lines * LINE_HEIGHT);
  }
  if (period.ops.length === 0) sheet.set(1, 0, SAID.none, REMARK);
}
