/** Exports a paper account as an Excel workbook. Like the diary's workbooks, it is always in Russian. */
import { errorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { dayNow } from '../../foundation/time/days';
import { DAY, MINUTE } from '../../foundation/time/durations';
import type { Account } from '../account/account';
import type { Fill, MoneyMove, GetPrice } from '../account/types';
import { livePrice } from '../demo/prices';
import { toast } from '../../foundation/ui/toasts';

type Writer = NonNullable<typeof QZ.xlsxw>;
type Book = InstanceType<Writer['Workbook']>;
type Sheet = ReturnType<Book['sheet']>;
type Style = Parameters<Sheet['set']>[3];
type Column<Row> = readonly [title: string, width: number, style: Style, value: (row: Row) => string | number];

const HDR = { bold: true, color: 'FFFFFF', fill: '1F3864', align: 'center', border: true, borderColor: '2B4C8C' };
const B = { border: true };
const DT = { ...B, fmt: 'dd.mm.yyyy hh:mm:ss', align: 'center' };
const PX = { ...B, fmt: '#,##0.00######' };
const Q = { ...B, fmt: '0.00000000' };
const USD = { ...B, fmt: '#,##0.00' };
const CHG = { ...B, fmt: '#,##0.00;[Red]-#,##0.00' };
const PCT = { ...B, fmt: '0.00%;[Red]-0.00%' };
const NOTE = { italic: true, color: '5B6B88' };
const LABEL = { ...B, bold: true };
/** 1 January 1970 as an Excel date, which is a number of days. */
const EPOCH = 25_569;

/** Converts a time to an Excel date in the device's time zone. */
function serial({ at }: { at: number }): number {
  return (at - new Date(at).getTimezoneOffset() * MINUTE) / DAY + EPOCH;
}

/** As written: these texts are Russian in every language. */
const WORDS = {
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

/** As written: column titles, which aren't translated. */
const FILLS: readonly Column<Fill>[] = [
  ['Дата и время', 20, DT, serial],
  ['Инструмент', 22, B, ({ title, key }) => title || key],
  ['Сторона', 12, B, ({ liq, side }) => WORDS[liq ? 'liq' : side]],
  ['Тип', 13, B, ({ type }) => WORDS[type]],
  ['Цена', 14, PX, ({ price }) => price],
  ['Количество', 15, Q, ({ qty }) => qty],
  ['Сумма ($)', 13, USD, ({ qty, price }) => qty * price],
  ['Комиссия ($)', 13, USD, ({ fee }) => fee],
  ['Результат ($)', 14, CHG, ({ pnl }) => pnl],
  ['Плечо', 8, B, ({ lev }) => `${lev ?? 1}×`],
];

/** As written: column titles, which aren't translated. */
const MOVES: readonly Column<MoneyMove>[] = [
  ['Дата и время', 20, DT, serial],
  ['Операция', 16, B, ({ kind }) => WORDS[kind]],
  ['Сумма ($)', 14, CHG, ({ kind, v }) => (kind === 'out' ? -v : v)],
];

function writeTable<Row>(sheet: Sheet, columns: readonly Column<Row>[], newestFirst: readonly Row[]): void {
  sheet.freeze = { r: 1, c: 0 };
  columns.forEach(([title, width, style, value], column) => {
    sheet.set(0, column, title, HDR).width(column, width);
    newestFirst.forEach((row, index) => sheet.set(newestFirst.length - index, column, value(row), style));
  });
}

/** As written: the names of the sheets and their rows aren't translated. */
function writeSheets(book: Book, account: Account, priceOf?: GetPrice): void {
  const { fills, moves = [], fee = 0 } = account.d;
  const trades = book.sheet('Сделки');
  writeTable(trades, FILLS, fills);
  if (fills.length === 0) trades.set(1, 0, 'Сделок нет', NOTE);
  writeTable(book.sheet('Движение средств'), MOVES, moves);

  const summary = account.summary(priceOf);
  const totals = account.totals();
  const rows: [label: string, value: string | number, style: Style][] = [
    ['Счёт', WORDS[account.kind], B],
    ['Депозит ($)', summary.start, USD],
    ['Баланс ($)', summary.cash, USD],
    ['Эквити ($)', summary.equity, USD],
    ['Результат ($)', summary.pnl, CHG],
    ['Результат (%)', summary.pnlPct, PCT],
    ['Комиссии ($)', totals.fees, USD],
    ['Ставка комиссии (%)', fee, B],
    ['Сделок', totals.trades, B],
  ];
  const sheet = book.sheet('Итог').width(0, 26).width(1, 16);
  rows.forEach(([label, value, style], row) => sheet.set(row, 0, label, LABEL).set(row, 1, value, style));
}

function writer(): Writer {
  if (!QZ.xlsxw) throw new Error('a build without Excel');
  return QZ.xlsxw;
}

/** As written: the file name isn't translated. */
function fileName({ kind }: Account): string {
  return `${WORDS[kind]} — сделки ${dayNow()}.xlsx`;
}

/** Creates the workbook. The demo account is valued at live prices, the account of a replay at the replay's prices. */
export function xlsx(account: Account, getReplayPrice?: GetPrice): Uint8Array<ArrayBuffer> {
  const book = new (writer().Workbook)();
  writeSheets(book, account, account.kind === 'replay' ? getReplayPrice : livePrice);
  return book.build();
}

/** Saves the workbook as a file. Returns null if that fails, after showing the error. */
export async function saveXlsx(
  account: Account,
  getReplayPrice?: GetPrice,
): Promise<{ ok: boolean; name?: string } | null> {
  try {
    const result = await store.saveFile(fileName(account), writer().XLSX_TYPE, xlsx(account, getReplayPrice));
    if (result.ok) toast(T('Сохранено: {f}', { f: result.name }), 'ok', 3200);
    return result;
  } catch (error) {
    toast(T('Ошибка экспорта: {e}', { e: errorMessage(error) }), 'err');
    return null;
  }
}
