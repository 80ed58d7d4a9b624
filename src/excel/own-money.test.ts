import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { getOperationAmount, convertOperationDollarsToDisplayCurrency } from '../app/kit/operations/amounts';
import { convertDollars } from '../app/kit/format-money';
import { state } from '../app/state';
import { engine } from '../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation } from '../diary/fixture';
import { buildCombinedPortfolio } from '../diary/combined/build-portfolio';
import type { Diary, NewOperation, OperationType } from '../diary/types';
import { sum } from '../foundation/lists';
import { sumDepositsAndWithdrawalsByBucket, convertInflowFromDollars } from '../views/analytics/figures/inflow';
import { exporter } from './exporter';
import { parseTotals } from './import/totals';
import { SHEET_NAMES } from './monthly/layout';
import { readWorkbook } from './read/workbook';

const TODAY = '2024-03-07';
const DAYS = ['2024-03-04', '2024-03-05', '2024-03-06', TODAY] as const;
const DOLLARS = 10_000;
const USDT = 30_000;

/**
 * The currency in which the portfolio is shown. Its exchange rate is different on each day and in the tested operation,
 * so that a figure converted at the wrong rate is noticed.
 */
interface Money {
  code: string;
  /**
   * How many units of the currency one dollar costs: at the end of each past day and now (`rates`), and in the tested
   * operation (`paid`).
   */
  rates: Readonly<Record<(typeof DAYS)[number], number>>;
  paid: number;
  held: number;
}

const rated = ([first, second, third, now]: readonly [number, number, number, number]): Money['rates'] => ({
  '2024-03-04': first,
  '2024-03-05': second,
  '2024-03-06': third,
  [TODAY]: now,
});
const ROUBLES: Money = { code: 'RUB', rates: rated([100, 104, 101, 98]), paid: 80, held: 4_000_000 };
const BITCOIN: Money = {
  code: 'BTC',
  rates: rated([1 / 40_000, 1 / 43_000, 1 / 41_000, 1 / 39_000]),
  paid: 1 / 50_000,
  held: 2,
};

beforeEach(() => void vi.useFakeTimers({ now: new Date(`${TODAY}T18:00`) }));
afterEach(() => {
  vi.useRealTimers();
  state.live = null;
  state.prices = {};
});

const first = (asset: string, qty: number) => createOperation('2024-03-04', 'deposit', { asset, qty, time: '08:00' });

function holding({ code, rates, held }: Money, moved: NewOperation): Diary {
  const onDay = (d: (typeof DAYS)[number]) =>
    code === 'RUB' ? createClosedDay(d, {}, { fx: rates[d] }) : createClosedDay(d, { BTC: 1 / rates[d] });
  const doc = createDiary({
    ops: [first(code, held), first('USDT', USDT), createOperation(moved.d, moved.type, moved)],
    days: DAYS.slice(0, -1).map(onDay),
  });
  const roubles = { source: 'tv', tv: 'FX_IDC:RUBUSD', cur: 'USD', sym: null, cat: 'RUB' } as const;
  doc.assets.push(createCoin('RUB', roubles), createCoin('CASH', roubles));
  Object.assign(doc.settings, {
    curList: ['USD', code],
    displayCur: code,
    fxMode: 'cbr',
    fxCbr: { value: ROUBLES.rates[TODAY], ts: Date.now() },
  });
  return doc;
}

function open(doc: Diary, { code, rates }: Money): void {
  engine.set(doc);
  state.prices = { [code]: { p: 1 / rates[TODAY] }, __BTC: { p: 1 / BITCOIN.rates[TODAY] } };
  state.live = engine.liveView(state.prices);
}

/**
 * The expected effects of an operation, in units of the currency except for `dollars`. Missing fields mean 0, but
 * without `listed` the list of operations shows no amount.
 */
interface Did {
  /** The units that the operation adds to the holdings. Negative if it removes them. */
  units: number;
  dollars?: number;
  /** The flow: money brought into the portfolio from outside. Negative if money is taken out. */
  came?: number;
  /** The gain or loss that the table of assets shows for the currency today, if the operation is dated today. */
  gained?: number;
  /** The amount in the list of operations. */
  listed?: number;
}

type Way = [OperationType, Partial<NewOperation>, Did];

function waysOf({ code, paid, held }: Money): Way[] {
  const price = 1 / paid;
  const qty = DOLLARS * paid;
  const prices = { [code]: price, CASH: price, USDT: 1 };
  const more = { cat: code, parts: { [code]: held + qty }, prices };
  const inTwo = { ...more, parts: { [code]: held + 1, CASH: qty - 1 } };
  return [
    ['deposit', { qty, price }, { units: qty, came: qty, listed: qty }],
    ['withdraw', { qty, price }, { units: -qty, came: -qty, listed: -qty }],
    ['buy', { qty, price, fund: 'ext' }, { units: qty, came: qty, listed: -qty }],
    [
      'buy',
      { qty, price, fund: 'ext', fee: 10 },
      { units: qty, came: qty + 10 * paid, gained: -10 * paid, listed: -qty - 10 * paid },
    ],
    ['sell', { qty, price, fund: 'ext' }, { units: -qty, came: -qty, listed: qty }],
    ['sell', { qty: held, price, fund: 'ext' }, { units: -held, came: -held, listed: held }],
    ['adjust', { value: held + qty, price, asFlow: true }, { units: qty, came: qty }],
    ['adjust', { value: held - qty, price, asFlow: true }, { units: -qty, came: -qty }],
    ['adjust', { value: held - qty }, { units: -qty, gained: -qty }],
    ['compose', { ...more, source: 'ext' }, { units: qty, came: qty }],
    ...(code === 'RUB' ? ([['compose', { ...inTwo, source: 'ext' }, { units: qty, came: qty }]] satisfies Way[]) : []),
    ['compose', { ...more, source: 'fund' }, { units: qty, dollars: -DOLLARS }],
    ['buy', { qty, price, fund: 'USDT' }, { units: qty, dollars: -DOLLARS, listed: -qty }],
    ['sell', { qty, price, fund: 'USDT' }, { units: -qty, dollars: DOLLARS, listed: qty }],
    ['transfer', { qty, toAsset: 'USDT', toQty: DOLLARS }, { units: -qty, dollars: DOLLARS }],
    ['transfer', { asset: 'USDT', qty: DOLLARS, toAsset: code, toQty: qty }, { units: qty, dollars: -DOLLARS }],
    ['income', { qty }, { units: qty, gained: qty, listed: qty }],
    ['income', { qty, price }, { units: qty, gained: qty, listed: qty }],
    ['loss', { qty }, { units: -qty, gained: -qty, listed: -qty }],
  ];
}

/** Returns a matcher for amounts in this currency, which is precise to a hundredth of a kopeck or of a satoshi. */
const nearIn = (code: string) => (value: number) => expect.closeTo(value, code === 'BTC' ? 10 : 4);

describe.each([ROUBLES, BITCOIN])(
  'in a portfolio shown in $code, units of that currency count as they are, whatever the exchange rate of an operation',
  (money) => {
    const { code, rates, held } = money;
    const near = nearIn(code);
    describe.each(waysOf(money))(
      '%s %j',
      (type, fields, { units, dollars = 0, came = 0, gained = 0, listed = null }) => {
        const worth = (d: (typeof DAYS)[number], did = true): number =>
          held + (USDT + (did ? dollars : 0)) * rates[d] + (did ? units : 0);

        it.each([
          ['today', TODAY, '2024-03-06'],
          ['for an earlier day', '2024-03-05', '2024-03-04'],
        ] as const)('%s', (_, day, before) => {
          const own = holding(money, { asset: code, ...fields, d: day, type });
          const whole = createDiary({
            pfId: 'sum',
            sum: { members: ['a'], created: 0 },
            settings: structuredClone(own.settings),
          });
          for (const doc of [own, buildCombinedPortfolio(whole, () => structuredClone(own))]) {
            open(doc, money);
            const all = engine.allViews(state.live);
            const view = all.find(({ d }) => d === day);
            const earned = worth(day) - worth(before, false) - came;
            expect(engine.pnlIn(view ?? null, code)).toEqual(near(earned));

            const items = engine.flowItems(day, day);
            const counting = { all, cur: code, convert: convertDollars };
            expect(sum(items, (item) => convertInflowFromDollars(counting, item, item.flow))).toEqual(near(came));
            const inflow = sumDepositsAndWithdrawalsByBucket(counting, items, { from: null, to: null }, 'M');
            expect(sum(inflow, ({ inn, out }) => inn + out)).toEqual(near(came));

            const record = doc.ops.at(-1);
            const amount = record && getOperationAmount(record)?.v;
            expect(record && convertOperationDollarsToDisplayCurrency(record, amount)).toEqual(
              listed === null ? null : near(listed),
            );

            const { byName } = readWorkbook(exporter.build(null, null, { live: state.live, charts: false }));
            const totals = byName.get(SHEET_NAMES.totals);
            const written = totals && parseTotals(totals)?.find(({ d }) => d === day);
            expect(written).toMatchObject({ [code === 'RUB' ? 'rub' : 'btc']: near(worth(day)) });

            if (!state.live) continue;
            const rows = [...engine.assetRows(state.live, code), ...engine.soldRows(state.live, code)];
            const change = (id: string): number => (rows.find((row) => row.id === id)?.dayAbs ?? 0) * rates[TODAY];
            expect(change(code)).toEqual(near(day === TODAY ? gained : 0));
            expect(sum(rows, ({ id }) => change(id))).toEqual(near(engine.pnlIn(state.live, code) ?? NaN));
          }
        });
      },
    );
  },
);
