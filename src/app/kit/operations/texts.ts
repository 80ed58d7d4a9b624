/** Operations in words. */
import { engine } from '../../../diary/engine';
import type { StakeChangeRecord, StakeEndRecord } from '../../../diary/staking/journal';
import type { DayView, Op } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { ex } from '../../../market/ex';
import { depCurOf } from '../country-deposits';
import { isStakeRecord, type JournalRecord } from './journal';
import { dayView, money, price } from '../money-shown';
import { fmtDate } from '../../../foundation/time/date-text';
import { num, fmtQty } from '../../../foundation/text/numbers';
import { moneyText, curSym } from '../../../foundation/text/money';

const IN_CATEGORY: ReadonlySet<string> = new Set(['buy', 'sell', 'deposit', 'withdraw', 'income', 'transfer']);

/** Empty for an asset that is gone. */
function ticker(id: string | undefined): string {
  return engine.asset(id)?.ticker ?? '';
}

function nameOf(id: string | undefined): string {
  return ticker(id) || (id ?? '');
}

function units(quantity: number | undefined, of = ''): string {
  return [fmtQty(quantity), of].filter(Boolean).join(' ');
}

function categoryName(name: string | undefined): string {
  return T(name ?? '');
}

export function opTitle(record: JournalRecord): string {
  const t = 'asset' in record ? nameOf(record.asset) : '';
  switch (record.type) {
    case 'buy':
      return T('Покупка {t}', { t });
    case 'sell':
      return T('Продажа {t}', { t });
    case 'deposit':
      return T('Пополнение {t}', { t });
    case 'withdraw':
      return T('Вывод {t}', { t });
    case 'transfer':
      return T('Конвертация {a} → {b}', { a: t, b: nameOf(record.toAsset) });
    case 'realloc':
      return `${categoryName(record.fromCat)} → ${categoryName(record.toCat)}`;
    case 'income':
      return T('Доход {t}', { t });
    case 'loss':
      return T('Убыток {t}', { t });
    case 'stake-end':
      return T('Стейкинг {t} завершён', { t });
    case 'stake-change':
      return T('Стейкинг {t}: изменение', { t });
    case 'valuation':
      return T('Оценка: {c}', { c: categoryName(record.cat) });
    case 'compose':
      return T('Состав: {c}', { c: categoryName(record.cat) });
    case 'adjust':
      return T('Корректировка {t}', { t });
    default:
      return T('Заметка');
  }
}

function tradeDetails(op: Op, view: DayView | null): (string | false)[] {
  const buy = op.type === 'buy';
  const fee = op.feeIn === 'asset' ? units(op.fee, ticker(op.asset)) : money(op.fee, view);
  const outside = buy ? T('внешние средства') : T('вывод');
  return [
    `${units(op.qty, ticker(op.asset))} × ${price(op.price, view)}`,
    Boolean(op.fee) && T('комиссия {v}', { v: fee }),
    Boolean(op.fund) && (op.fund === 'ext' ? outside : T(buy ? 'из {t}' : 'в {t}', { t: nameOf(op.fund) })),
  ];
}

function countryDepositDetails(op: Op, cur: string): (string | false)[] {
  const r = moneyText(op.rub, cur);
  const k = `${num(op.rubRate)} ${curSym(cur)}`;
  return [
    units(op.qty, ticker(op.asset)),
    T('за {r} по {k}', { r, k }),
    (op.rubFee ?? 0) > 0 && T('комиссия {v}', { v: moneyText(op.rubFee, cur) }),
  ];
}

function composition(parts: Op['parts']): string {
  const held = Object.entries(parts ?? {}).map(([id, quantity]) => units(quantity, nameOf(id)));
  return held.join(', ') || T('Активов нет');
}

function stakeEndDetails(record: StakeEndRecord): (string | false)[] {
  const { apr, term } = record;
  return [
    units(record.deposit || record.qty, ticker(record.asset)),
    `${num(apr, Number.isInteger(apr) ? 0 : 2)}%`,
    `${fmtDate(record.start, 'short')} — ${fmtDate(record.d, 'short')}`,
    term > 0 && T('{n} дн.', { n: term }),
    record.early && T('досрочно'),
    Boolean(record.ex) && ex.name(record.ex ?? ''),
  ];
}

function stakeChangeDetails({ asset, ch, auto, fix }: StakeChangeRecord): (string | false)[] {
  const changed = QZ.staking?.changeText(ch, engine.asset(asset)) ?? '';
  return [changed, auto ? T('новая ставка биржи') : fix ? T('исправлено с начала') : T('с этого дня')];
}

function typeDetails(op: Op): (string | false)[] {
  const view = dayView(op.d);
  const held = units(op.qty, ticker(op.asset));
  switch (op.type) {
    case 'buy':
    case 'sell':
      return tradeDetails(op, view);
    case 'deposit':
    case 'withdraw':
    case 'income':
    case 'loss': {
      const cur = depCurOf(op);
      if (cur) return countryDepositDetails(op, cur);
      return [op.price && op.price !== 1 ? `${held} × ${price(op.price, view)}` : held];
    }
    case 'transfer':
      return [op.toQty ? `${held} → ${units(op.toQty)}` : held];
    case 'realloc':
      return [op.asset ? held : T('Перераспределено {v}', { v: money(op.value, view) })];
    case 'compose':
      return [composition(op.parts)];
    case 'valuation':
      return [T('Новая стоимость {v}', { v: money(op.value, view) }), op.income === true && T('разница — доход')];
    case 'adjust':
      return [T('Новое количество {q}', { q: units(op.value) })];
    default:
      return [];
  }
}

/** One line: how much, at what price, from where. */
export function opDetails(record: JournalRecord): string {
  const details =
    record.type === 'stake-end'
      ? stakeEndDetails(record)
      : record.type === 'stake-change'
        ? stakeChangeDetails(record)
        : typeDetails(record);
  if (!isStakeRecord(record)) {
    details.push(
      Boolean(record.ex) && ex.name(record.ex ?? ''),
      Boolean(record.cat) && IN_CATEGORY.has(record.type) && T('в «{c}»', { c: categoryName(record.cat) }),
    );
  }
  return details.filter(Boolean).join(' · ');
}
