import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { opAmount, opMoney } from '../app/kit/operations/amounts';
import { conv } from '../app/kit/money-shown';
import { state } from '../app/state';
import { engine } from '../diary/engine';
import { closed, coin, diary, op } from '../diary/fixture';
import { build } from '../diary/sum/build';
import type { Diary, NewOp, OpType } from '../diary/types';
import { sum } from '../foundation/lists';
import { inflowBuckets, inflowIn } from '../views/analytics/figures/inflow';
import { exporter } from './exporter';
import { parseTotals } from './import/totals';
import { SHEETS } from './monthly/layout';
import { readWorkbook } from './read/workbook';

const TODAY = '2024-03-07';
/** Each day ends at a rate of its own, and money moves at yet another one. */
const RATES = { '2024-03-04': 100, '2024-03-05': 104, '2024-03-06': 101, [TODAY]: 98 };
const PRICE = 1 / 80;
const QTY = 800_000;
const DOLLARS = QTY * PRICE;
const HELD = { RUB: 4_000_000, USDT: 30_000 };

beforeEach(() => void vi.useFakeTimers({ now: new Date(`${TODAY}T18:00`) }));
afterEach(() => {
  vi.useRealTimers();
  state.live = null;
  state.prices = {};
});

const first = (asset: string, qty: number) => op('2024-03-04', 'deposit', { asset, qty, time: '08:00' });

function holding(moved: NewOp): Diary {
  const doc = diary({
    ops: [first('RUB', HELD.RUB), first('USDT', HELD.USDT), op(moved.d, moved.type, moved)],
    days: ['2024-03-04', '2024-03-05', '2024-03-06'].map((d) => closed(d, {}, { fx: RATES[d as keyof typeof RATES] })),
  });
  const roubles = { source: 'tv', tv: 'FX_IDC:RUBUSD', cur: 'USD', sym: null, cat: 'RUB' } as const;
  doc.assets.push(coin('RUB', roubles), coin('CASH', roubles));
  Object.assign(doc.settings, {
    curList: ['USD', 'RUB'],
    displayCur: 'RUB',
    fxMode: 'cbr',
    fxCbr: { value: RATES[TODAY], ts: Date.now() },
  });
  return doc;
}

function open(doc: Diary): void {
  engine.set(doc);
  state.prices = { RUB: { p: 1 / RATES[TODAY] } };
  state.live = engine.liveView(state.prices);
}

/** What an operation did, in roubles but for `dollars`; what isn't named is nothing. */
interface Did {
  /** Units of each that joined the holdings. */
  roubles: number;
  dollars?: number;
  /** From outside. */
  came?: number;
  /** The day's change in the money's own row. */
  gained?: number;
  /** The amount in the list of operations. */
  listed?: number;
}

const prices = { RUB: PRICE, CASH: PRICE, USDT: 1 };
const more = { cat: 'RUB', parts: { RUB: HELD.RUB + QTY }, prices };
const WAYS: [OpType, Partial<NewOp>, Did][] = [
  ['deposit', { qty: QTY, price: PRICE }, { roubles: QTY, came: QTY, listed: QTY }],
  ['withdraw', { qty: QTY, price: PRICE }, { roubles: -QTY, came: -QTY, listed: -QTY }],
  ['buy', { qty: QTY, price: PRICE, fund: 'ext' }, { roubles: QTY, came: QTY, listed: -QTY }],
  [
    'buy',
    { qty: QTY, price: PRICE, fund: 'ext', fee: 10 },
    { roubles: QTY, came: QTY + 800, gained: -800, listed: -QTY - 800 },
  ],
  ['sell', { qty: QTY, price: PRICE, fund: 'ext' }, { roubles: -QTY, came: -QTY, listed: QTY }],
  ['sell', { qty: HELD.RUB, price: PRICE, fund: 'ext' }, { roubles: -HELD.RUB, came: -HELD.RUB, listed: HELD.RUB }],
  ['adjust', { value: HELD.RUB + QTY, price: PRICE, asFlow: true }, { roubles: QTY, came: QTY }],
  ['adjust', { value: HELD.RUB - QTY, price: PRICE, asFlow: true }, { roubles: -QTY, came: -QTY }],
  ['adjust', { value: HELD.RUB - QTY }, { roubles: -QTY, gained: -QTY }],
  ['compose', { ...more, source: 'ext' }, { roubles: QTY, came: QTY }],
  ['compose', { ...more, parts: { RUB: HELD.RUB + 1, CASH: QTY - 1 }, source: 'ext' }, { roubles: QTY, came: QTY }],
  ['compose', { ...more, source: 'fund' }, { roubles: QTY, dollars: -DOLLARS }],
  ['buy', { qty: QTY, price: PRICE, fund: 'USDT' }, { roubles: QTY, dollars: -DOLLARS, listed: -QTY }],
  ['sell', { qty: QTY, price: PRICE, fund: 'USDT' }, { roubles: -QTY, dollars: DOLLARS, listed: QTY }],
  ['transfer', { qty: QTY, toAsset: 'USDT', toQty: DOLLARS }, { roubles: -QTY, dollars: DOLLARS }],
  ['transfer', { asset: 'USDT', qty: DOLLARS, toAsset: 'RUB', toQty: QTY }, { roubles: QTY, dollars: -DOLLARS }],
  ['income', { qty: QTY }, { roubles: QTY, gained: QTY, listed: QTY }],
  ['income', { qty: QTY, price: PRICE }, { roubles: QTY, gained: QTY, listed: QTY }],
  ['loss', { qty: QTY }, { roubles: -QTY, gained: -QTY, listed: -QTY }],
];

const near = (value: number) => expect.closeTo(value, 4);

describe('money is its number, however and whenever it came or went', () => {
  describe.each(WAYS)('%s %j', (type, fields, { roubles, dollars = 0, came = 0, gained = 0, listed = null }) => {
    const worth = (d: keyof typeof RATES, did = true): number =>
      HELD.RUB + (HELD.USDT + (did ? dollars : 0)) * RATES[d] + (did ? roubles : 0);

    it.each([
      ['today', TODAY, '2024-03-06'],
      ['for an earlier day', '2024-03-05', '2024-03-04'],
    ] as const)('%s', (_, day, before) => {
      const own = holding({ asset: 'RUB', ...fields, d: day, type });
      const whole = diary({
        pfId: 'sum',
        sum: { members: ['a'], created: 0 },
        settings: structuredClone(own.settings),
      });
      for (const doc of [own, build(whole, () => structuredClone(own))]) {
        open(doc);
        const all = engine.allViews(state.live);
        const view = all.find(({ d }) => d === day);
        const earned = worth(day) - worth(before, false) - came;
        expect(engine.pnlIn(view ?? null, 'RUB')).toEqual(near(earned));

        const items = engine.flowItems(day, day);
        const counting = { all, cur: 'RUB', convert: conv };
        expect(sum(items, (item) => inflowIn(counting, item, item.flow))).toEqual(near(came));
        const inflow = inflowBuckets(counting, items, { from: null, to: null }, 'M');
        expect(sum(inflow, ({ inn, out }) => inn + out)).toEqual(near(came));

        const record = doc.ops.at(-1);
        const amount = record && opAmount(record)?.v;
        expect(record && opMoney(record, amount)).toEqual(listed === null ? null : near(listed));

        const { byName } = readWorkbook(exporter.build(null, null, { live: state.live, charts: false }));
        const totals = byName.get(SHEETS.totals);
        const written = totals && parseTotals(totals)?.find(({ d }) => d === day);
        expect(written).toMatchObject({ rub: near(worth(day)) });

        if (!state.live) continue;
        const rows = [...engine.assetRows(state.live, 'RUB'), ...engine.soldRows(state.live, 'RUB')];
        const change = (id: string): number => (rows.find((row) => row.id === id)?.dayAbs ?? 0) * RATES[TODAY];
        expect(change('RUB')).toEqual(near(day === TODAY ? gained : 0));
        expect(sum(rows, ({ id }) => change(id))).toEqual(near(engine.pnlIn(state.live, 'RUB') ?? NaN));
      }
    });
  });
});
