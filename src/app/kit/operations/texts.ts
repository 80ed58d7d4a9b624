/** The title and the details in an operation's row of the journal. */
import { engine } from '../../../diary/engine';
import { UNIT_EPSILON } from '../../../diary/ledger/allocation';
import { findPortfolioEntry } from '../../../diary/registry/portfolio-registry';
import type { StakeChangeRecord, StakeEndRecord } from '../../../diary/staking/journal';
import type { DayRates } from '../../../diary/rates/day-in-currency';
import type { Operation, OperationType } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { ex } from '../../../market/ex';
import { getDepositCurrency } from '../fiat-deposits';
import { getDisplayCurrency } from '../../rates/display-currency';
import { convertOperationDollarsToDisplayCurrency } from './amounts';
import { isStakeRecord, type JournalRecord } from './journal';
import {
  getRatesOfPastDay,
  formatConvertedDollars,
  formatMoneyInCurrency,
  formatUnitPrice,
  formatPriceInCurrency,
} from '../format-money';
import { formatDateWithYearUnlessCurrent } from '../../../foundation/time/date-text';
import { MINUS, formatNumber, formatPrice, formatQuantity } from '../../../foundation/text/numbers';
import { formatMoney, getCurrencySign } from '../../../foundation/text/money';

/** Whether an operation's row names the category after the other details, by type of operation. */
const NAMES_CATEGORY: Record<OperationType, boolean> = {
  buy: true,
  sell: true,
  deposit: true,
  withdraw: true,
  transfer: true,
  realloc: false,
  income: true,
  loss: false,
  valuation: false,
  compose: false,
  adjust: false,
  note: false,
};

/** The asset's ticker; empty for an asset that no longer exists. */
function ticker(id: string | undefined): string {
  return engine.asset(id)?.ticker ?? '';
}

function getAssetName(id: string | undefined): string {
  return ticker(id) || (id ?? '');
}

function formatUnits(quantity: number | undefined, of = ''): string {
  return [formatQuantity(quantity), of].filter(Boolean).join(' ');
}

function categoryName(name: string | undefined): string {
  return T(name ?? '');
}

const TITLES: Record<OperationType, (op: Operation, t: string) => string> = {
  buy: (_, t) => T('Покупка {t}', { t }),
  sell: (_, t) => T('Продажа {t}', { t }),
  deposit: (_, t) => T('Пополнение {t}', { t }),
  withdraw: (_, t) => T('Вывод {t}', { t }),
  transfer: ({ toAsset }, a) => T('Конвертация {a} → {b}', { a, b: getAssetName(toAsset) }),
  realloc: ({ fromCat, toCat }) => `${categoryName(fromCat)} → ${categoryName(toCat)}`,
  income: (_, t) => T('Доход {t}', { t }),
  loss: (_, t) => T('Убыток {t}', { t }),
  valuation: ({ cat }) => T('Оценка: {c}', { c: categoryName(cat) }),
  compose: ({ cat }) => T('Состав: {c}', { c: categoryName(cat) }),
  adjust: (_, t) => T('Корректировка {t}', { t }),
  note: () => T('Заметка'),
};

/** The title of an operation's row, for example "Purchase BTC". */
export function getOperationTitle(record: JournalRecord): string {
  const t = getAssetName(record.asset);
  if (record.type === 'stake-end') return T('Стейкинг {t} завершён', { t });
  if (record.type === 'stake-change') return T('Стейкинг {t}: изменение', { t });
  // A diary from a newer version may contain a type that isn't known here.
  return (TITLES[record.type] ?? TITLES.note)(record, t);
}

function unitPrice(op: Operation, view: DayRates | null): string {
  const currency = getDisplayCurrency();
  // A price in bitcoin would always be 1 for bitcoin itself, so it is shown in dollars, as for all other assets.
  const own = engine.isFiat(currency) ? (engine.opRates(op)?.[currency] ?? 0) * (op.price ?? 0) : 0;
  return own ? formatPriceInCurrency(currency, own) : formatUnitPrice(op.price, view);
}

function tradeDetails(op: Operation, view: DayRates | null): (string | false)[] {
  const buy = op.type === 'buy';
  const fee =
    op.feeIn === 'asset'
      ? formatUnits(op.fee, ticker(op.asset))
      : formatMoneyInCurrency(getDisplayCurrency(), convertOperationDollarsToDisplayCurrency(op, op.fee));
  const outside = buy ? T('внешние средства') : T('вывод');
  return [
    `${formatUnits(op.qty, ticker(op.asset))} × ${unitPrice(op, view)}`,
    Boolean(op.fee) && T('комиссия {v}', { v: fee }),
    Boolean(op.fund) && (op.fund === 'ext' ? outside : T(buy ? 'из {t}' : 'в {t}', { t: getAssetName(op.fund) })),
  ];
}

function countryDepositDetails(op: Operation, cur: string): (string | false)[] {
  const r = formatMoney(op.rub, cur);
  const k = `${formatPrice(op.rubRate)} ${getCurrencySign(cur)}`;
  return [
    formatUnits(op.qty, ticker(op.asset)),
    T('за {r} по {k}', { r, k }),
    (op.rubFee ?? 0) > 0 && T('комиссия {v}', { v: formatMoney(op.rubFee, cur) }),
  ];
}

function describeParts(parts: Operation['parts']): string {
  const held = Object.entries(parts ?? {}).map(([id, quantity]) => formatUnits(quantity, getAssetName(id)));
  return held.join(', ') || T('Активов нет');
}

function stakeEndDetails(record: StakeEndRecord): (string | false)[] {
  const { apr, term } = record;
  return [
    formatUnits(record.deposit || record.qty, ticker(record.asset)),
    `${formatNumber(apr, Number.isInteger(apr) ? 0 : 2)}%`,
    `${formatDateWithYearUnlessCurrent(record.start)} — ${formatDateWithYearUnlessCurrent(record.d)}`,
    term > 0 && T('{n} дн.', { n: term }),
    term > 0 && record.early && T('досрочно'),
    Boolean(record.ex) && ex.name(record.ex ?? ''),
  ];
}

function stakeChangeDetails({ asset, ch, auto, fix }: StakeChangeRecord): (string | false)[] {
  const changed = QZ.staking?.changeText(ch, engine.asset(asset)) ?? '';
  return [changed, auto ? T('новая ставка биржи') : fix ? T('исправлено с начала') : T('с этого дня')];
}

function formatHeldUnits(op: Operation): string {
  return formatUnits(op.qty, ticker(op.asset));
}

function movedDetails(op: Operation, view: DayRates | null): (string | false)[] {
  const cur = getDepositCurrency(op);
  if (cur) return countryDepositDetails(op, cur);
  return [op.price && op.price !== 1 ? `${formatHeldUnits(op)} × ${unitPrice(op, view)}` : formatHeldUnits(op)];
}

/** By how many units a correction changed the quantity, with a sign. False if it changed nothing. */
function describeDifference(op: Operation): string | false {
  const moved = engine.unitsMoved(op);
  return (
    Math.abs(moved) > UNIT_EPSILON && `${moved > 0 ? '+' : MINUS}${formatUnits(Math.abs(moved), ticker(op.asset))}`
  );
}

const DETAILS: Record<OperationType, (op: Operation, view: DayRates | null) => (string | false)[]> = {
  buy: tradeDetails,
  sell: tradeDetails,
  deposit: movedDetails,
  withdraw: movedDetails,
  income: movedDetails,
  loss: movedDetails,
  transfer: (op) => [op.toQty ? `${formatHeldUnits(op)} → ${formatUnits(op.toQty)}` : formatHeldUnits(op)],
  realloc: (op, view) => [
    op.asset ? formatHeldUnits(op) : T('Перераспределено {v}', { v: formatConvertedDollars(op.value, view) }),
  ],
  compose: ({ parts, changed }) => [describeParts(changed ?? parts)],
  valuation: ({ value, income }, view) => [
    T('Новая стоимость {v}', { v: formatConvertedDollars(value, view) }),
    income === true && T('разница — доход'),
  ],
  adjust: (op) => [describeDifference(op), T('Новое количество {q}', { q: formatUnits(engine.unitsSet(op)) })],
  note: () => [],
};

/**
 * The exchange of an operation. Empty for those of a linked account, whose row names the portfolio if the account isn't
 * the open one.
 */
function exchangeName(op: Operation): string {
  const isLinkedAccount = findPortfolioEntry(op.pf ?? '')?.ex === op.ex;
  return op.ex && !isLinkedAccount ? ex.name(op.ex) : '';
}

/** The details in a journal row as one line, for example the quantity, the price and the fee of a purchase. */
export function getOperationDetails(record: JournalRecord): string {
  const details =
    record.type === 'stake-end'
      ? stakeEndDetails(record)
      : record.type === 'stake-change'
        ? stakeChangeDetails(record)
        : (DETAILS[record.type] ?? DETAILS.note)(record, getRatesOfPastDay(record.d));
  if (!isStakeRecord(record)) {
    details.push(
      exchangeName(record),
      Boolean(record.cat) && NAMES_CATEGORY[record.type] && T('в «{c}»', { c: categoryName(record.cat) }),
    );
  }
  return details.filter(Boolean).join(' · ');
}
