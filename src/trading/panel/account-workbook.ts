/** Exports a paper account as an Excel workbook. Like the diary's workbooks, it is always in Russian. */
import { getErrorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { getTimeZoneOffset } from '../../foundation/time/clock';
import { getToday } from '../../foundation/time/days';
import { DAY, MINUTE } from '../../foundation/time/durations';
import type { PaperAccount } from '../account/account';
import type { Fill, MoneyMove, GetPrice } from '../account/types';
import { getTradablePrice } from '../demo/prices';
import { toast } from '../../foundation/ui/toasts';

type WorkbookWriter = NonNullable<typeof QZ.xlsxw>;
type Workbook = InstanceType<WorkbookWriter['Workbook']>;
type Sheet = ReturnType<Workbook['sheet']>;
type Style = Parameters<Sheet['set']>[3];
type Column<Row> = readonly [title: string, width: number, style: Style, value: (row: Row) => string | number];

const HEADER_STYLE = {
  bold: true,
  color: 'FFFFFF',
  fill: '1F3864',
  align: 'center',
  border: true,
  borderColor: '2B4C8C',
};
const TEXT_STYLE = { border: true };
const TIME_STYLE = { ...TEXT_STYLE, fmt: 'dd.mm.yyyy hh:mm:ss', align: 'center' };
const PRICE_STYLE = { ...TEXT_STYLE, fmt: '#,##0.00######' };
const QUANTITY_STYLE = { ...TEXT_STYLE, fmt: '0.00000000' };
const DOLLAR_STYLE = { ...TEXT_STYLE, fmt: '#,##0.00' };
const PROFIT_STYLE = { ...TEXT_STYLE, fmt: '#,##0.00;[Red]-#,##0.00' };
const PERCENT_STYLE = { ...TEXT_STYLE, fmt: '0.00%;[Red]-0.00%' };
const NOTE_STYLE = { italic: true, color: '5B6B88' };
const LABEL_STYLE = { ...TEXT_STYLE, bold: true };
/** 1 January 1970 as an Excel date, which is a number of days. */
const UNIX_EPOCH_SERIAL = 25_569;

/** Converts a time to an Excel date in the time zone that the user has chosen. */
function toExcelTime({ at }: { at: number }): number {
  return (at + getTimeZoneOffset(at) * MINUTE) / DAY + UNIX_EPOCH_SERIAL;
}

/** Not translated: words for the workbook, which is always in Russian. */
const RUSSIAN_NAMES = {
  demo: 'Демотрейдинг',
  replay: 'Симулятор торговли',
  buy: 'Покупка',
  sell: 'Продажа',
  liq: 'Ликвидация',
  limit: 'Лимит',
  stop: 'Стоп',
  market: 'Рыночный',
  out: 'Вывод',
  fund: 'Депозит',
  in: 'Пополнение',
};

/** Not translated: the column titles, because the workbook is always in Russian. */
const FILL_COLUMNS: readonly Column<Fill>[] = [
  ['Дата и время', 20, TIME_STYLE, toExcelTime],
  ['Инструмент', 22, TEXT_STYLE, ({ title, key }) => title || key],
  ['Сторона', 12, TEXT_STYLE, ({ liq, side }) => RUSSIAN_NAMES[liq ? 'liq' : side]],
  ['Тип', 13, TEXT_STYLE, ({ type }) => RUSSIAN_NAMES[type]],
  ['Цена', 14, PRICE_STYLE, ({ price }) => price],
  ['Количество', 15, QUANTITY_STYLE, ({ qty }) => qty],
  ['Сумма ($)', 13, DOLLAR_STYLE, ({ qty, price }) => qty * price],
  ['Комиссия ($)', 13, DOLLAR_STYLE, ({ fee }) => fee],
  ['Результат ($)', 14, PROFIT_STYLE, ({ pnl }) => pnl],
  ['Плечо', 8, TEXT_STYLE, ({ lev }) => `${lev ?? 1}×`],
];

/** Not translated: the column titles, because the workbook is always in Russian. */
const MONEY_MOVE_COLUMNS: readonly Column<MoneyMove>[] = [
  ['Дата и время', 20, TIME_STYLE, toExcelTime],
  ['Операция', 16, TEXT_STYLE, ({ kind }) => RUSSIAN_NAMES[kind]],
  ['Сумма ($)', 14, PROFIT_STYLE, ({ kind, v }) => (kind === 'out' ? -v : v)],
];

function writeTable<Row>(sheet: Sheet, columns: readonly Column<Row>[], newestFirst: readonly Row[]): void {
  sheet.freeze = { r: 1, c: 0 };
  columns.forEach(([title, width, style, value], column) => {
    sheet.set(0, column, title, HEADER_STYLE).width(column, width);
    newestFirst.forEach((row, index) => sheet.set(newestFirst.length - index, column, value(row), style));
  });
}

/** Not translated: the names of the sheets and rows, because the workbook is always in Russian. */
function writeSheets(book: Workbook, account: PaperAccount, priceOf?: GetPrice): void {
  const { fills, moves = [], fee = 0 } = account.d;
  const trades = book.sheet('Сделки');
  writeTable(trades, FILL_COLUMNS, fills);
  if (fills.length === 0) trades.set(1, 0, 'Сделок нет', NOTE_STYLE);
  writeTable(book.sheet('Движение средств'), MONEY_MOVE_COLUMNS, moves);

  const summary = account.summary(priceOf);
  const totals = account.totals();
  const rows: [label: string, value: string | number, style: Style][] = [
    ['Счёт', RUSSIAN_NAMES[account.kind], TEXT_STYLE],
    ['Депозит ($)', summary.start, DOLLAR_STYLE],
    ['Баланс ($)', summary.cash, DOLLAR_STYLE],
    ['Эквити ($)', summary.equity, DOLLAR_STYLE],
    ['Результат ($)', summary.pnl, PROFIT_STYLE],
    ['Результат (%)', summary.pnlPct, PERCENT_STYLE],
    ['Комиссии ($)', totals.fees, DOLLAR_STYLE],
    ['Ставка комиссии (%)', fee, TEXT_STYLE],
    ['Сделок', totals.trades, TEXT_STYLE],
  ];
  const sheet = book.sheet('Итог').width(0, 26).width(1, 16);
  rows.forEach(([label, value, style], row) => sheet.set(row, 0, label, LABEL_STYLE).set(row, 1, value, style));
}

function getWorkbookWriter(): WorkbookWriter {
  if (!QZ.xlsxw) throw new Error('a build without Excel');
  return QZ.xlsxw;
}

/** Not translated: the file name, because the workbook is always in Russian. */
function getFileName({ kind }: PaperAccount): string {
  return `${RUSSIAN_NAMES[kind]} — сделки ${getToday()}.xlsx`;
}

/**
 * Returns the account's Excel workbook as the bytes of a file. Positions of the demo account are valued at live prices,
 * those of a replay at the replay's prices.
 */
export function createAccountWorkbook(account: PaperAccount, getReplayPrice?: GetPrice): Uint8Array<ArrayBuffer> {
  const book = new (getWorkbookWriter().Workbook)();
  writeSheets(book, account, account.kind === 'replay' ? getReplayPrice : getTradablePrice);
  return book.build();
}

/**
 * Saves the account's Excel workbook as a file. Returns null after an error, which is shown to the user. `ok` is false
 * if the user has cancelled.
 */
export async function saveAccountWorkbook(
  account: PaperAccount,
  getReplayPrice?: GetPrice,
): Promise<{ ok: boolean; name?: string } | null> {
  try {
    const result = await store.saveFile(
      getFileName(account),
      getWorkbookWriter().XLSX_TYPE,
      createAccountWorkbook(account, getReplayPrice),
    );
    if (result.ok) toast(T('Сохранено: {f}', { f: result.name }), 'ok', 3200);
    return result;
  } catch (error) {
    toast(T('Ошибка экспорта: {e}', { e: getErrorMessage(error) }), 'err');
    return null;
  }
}
