import { array, assert, boolean, constantFrom, integer, property, record } from 'fast-check';
import { describe, expect, it } from 'vitest';
import { getAverageUnitCost, getCostBasis, setManualAveragePrice, findSaleResult } from './cost-basis';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation } from '../fixture';
import { createLiveView } from '../days/live-view';
import { NO_BITCOIN_AND_USDC_PRICES } from '../rates/market-snapshot';
import { calculateRealizedGain, listAssetRows, sortAssetRows } from './asset-rows';
import type { Diary, NewOperation, Operation, OperationType, PriceTable } from '../types';
import { sum } from '../../foundation/lists';

const TODAY = '2024-03-10';

/** Creates an operation on bitcoin on a day of March 2024. */
function btc(date: number, type: OperationType, fields: Partial<NewOperation>): Operation {
  return createOperation(`2024-03-${String(date).padStart(2, '0')}`, type, { asset: 'BTC', ...fields });
}

const buy = (date: number, qty: number, price: number, fields: Partial<NewOperation> = {}) =>
  btc(date, 'buy', { qty, price, fund: 'ext', ...fields });
const sell = (date: number, qty: number, price: number, fields: Partial<NewOperation> = {}) =>
  btc(date, 'sell', { qty, price, fund: 'ext', ...fields });

const report = (d: string, q: number, p: number) => ({ d, src: 'excel', usd: q * p, assets: { BTC: { q, p } } });

function basis(ops: Operation[], id = 'BTC', fields: Partial<Diary> = {}) {
  return getCostBasis(computeDiaryOn(createDiary({ ops, ...fields }), TODAY))[id];
}

describe('the cost of an asset', () => {
  it.each<[name: string, ops: Operation[], expected: object]>([
    ['fees belong to the cost', [buy(1, 2, 100, { fee: 2 }), buy(2, 2, 200)], { q: 4, cost: 602, since: '2024-03-01' }],
    ['a fee in units makes the others dearer', [buy(1, 10, 5, { fee: 0.1, feeIn: 'asset' })], { q: 9.9, cost: 50 }],
    ['what is sold takes its share along', [buy(1, 4, 100), sell(2, 1, 500)], { q: 3, cost: 300 }],
    [
      'what is lost leaves its cost to the rest',
      [buy(1, 4, 100), btc(2, 'loss', { qty: 1 }), sell(3, 1, 500)],
      { q: 2, cost: (400 * 2) / 3 },
    ],
    ['a correction that finds fewer does too', [buy(1, 4, 100), btc(2, 'adjust', { value: 2 })], { q: 2, cost: 400 }],
    ['income costs nothing', [buy(1, 4, 100), btc(2, 'income', { qty: 1, price: 300 })], { q: 5, cost: 400 }],
    [
      'all sold: the next purchase begins anew',
      [buy(1, 4, 100), sell(2, 4, 500), buy(5, 1, 90)],
      { q: 1, cost: 90, since: '2024-03-05' },
    ],
    ['more sold than held', [buy(1, 1, 100), sell(2, 4, 500), buy(5, 5, 90)], { q: 5, cost: 450 }],
    ['a deposit at its price', [btc(1, 'deposit', { qty: 2, price: 70 })], { q: 2, cost: 140 }],
    [
      'a deposit of units that had cost less',
      [btc(1, 'deposit', { qty: 2, price: 70, cost: 20 })],
      { q: 2, cost: 40, cc: { BTC: 2 } },
    ],
    [
      'a purchase that an earlier version of the app made of such a deposit',
      [buy(1, 2, 70, { cost: 20 })],
      { q: 2, cost: 140 },
    ],
  ])('%s', (_, ops, expected) => {
    expect(basis(ops)).toMatchObject(expected);
  });

  it.each<[name: string, ops: Operation[], id: string, expected: object]>([
    [
      'a converted coin costs what was given for it',
      [buy(1, 1, 100), btc(2, 'transfer', { qty: 1, toAsset: 'ETH', toQty: 20, prices: { BTC: 300 } })],
      'ETH',
      { q: 20, cost: 300 },
    ],
    [
      'a coin taken for a sale costs its price of that moment',
      [buy(1, 1, 100), sell(2, 1, 300, { fund: 'ETH', fundPrice: 10 })],
      'ETH',
      { q: 30, cost: 300 },
    ],
    ['a dollar costs a dollar', [buy(1, 1, 100), sell(2, 1, 300, { fund: 'USDT' })], 'USDT', { q: 300, cost: 300 }],
  ])('%s', (_, ops, id, expected) => {
    expect(basis(ops, id)).toMatchObject(expected);
  });

  it('comes from the imported reports as long as these have quantities', () => {
    const days = [report('2024-03-01', 1, 100), report('2024-03-02', 3, 200), report('2024-03-03', 1.5, 400)];
    const baseline = { d: '2024-03-03', q: { BTC: 1.5 }, alloc: { BTC: { a: { BTC: 1.5 } } }, flow: 0 };
    const ops = [buy(2, 50, 1), buy(4, 1, 100)];
    expect(basis(ops, 'BTC', { days, baseline })).toMatchObject({ q: 2.5, cost: 250 + 100, since: '2024-03-01' });
  });

  it('is kept in every currency at the rate of the purchase day, and today’s part stays in dollars until the day has a rate', () => {
    const days = [
      createClosedDay('2024-03-01', { BTC: 100 }, { fx: 80 }),
      createClosedDay('2024-03-02', { BTC: 100 }, { fx: 90 }),
    ];
    expect(basis([buy(1, 1, 100), buy(2, 1, 100), buy(10, 1, 100)], 'BTC', { days })).toMatchObject({
      cc: { RUB: 17_000, BTC: 3 },
      pc: { RUB: 100 },
    });
  });

  it('of a currency held as an asset is its own amount with the fee, whatever the day’s exchange rate was', () => {
    const euros = createCoin('EUR', { source: 'tv', tv: 'FX_IDC:EURUSD', cur: 'USD', sym: null });
    const doc = createDiary({
      ops: [
        createOperation('2024-03-01', 'deposit', { asset: 'EUR', qty: 5000, price: 1.25 }),
        createOperation('2024-03-02', 'buy', { asset: 'EUR', qty: 100, price: 1.25, fee: 5, fund: 'ext' }),
        createOperation('2024-03-02', 'income', { asset: 'EUR', qty: 10 }),
        createOperation(TODAY, 'deposit', { asset: 'EUR', qty: 1000, price: 1.1 }),
      ],
      days: [
        createClosedDay('2024-03-01', {}, { fxs: { EUR: 0.9 } }),
        createClosedDay('2024-03-02', {}, { fxs: { EUR: 0.7 } }),
      ],
    });
    doc.assets.push(euros);
    doc.settings.curList = ['USD', 'EUR'];
    const { cc, pc, cost } = getCostBasis(computeDiaryOn(doc, TODAY))['EUR'] ?? {};
    expect([cc?.['EUR'], pc?.['EUR'], cost]).toEqual([expect.closeTo(5000 + 104 + 1000), undefined, 6250 + 130 + 1100]);

    // The cost of assets bought with euros is counted in euros, too.
    doc.ops.push(createOperation('2024-03-02', 'transfer', { asset: 'EUR', qty: 500, toAsset: 'BTC', toQty: 2 }));
    doc.ops.push(createOperation('2024-03-02', 'sell', { asset: 'EUR', qty: 300, price: 1.3, fund: 'USDT' }));
    const given = getCostBasis(computeDiaryOn(doc, TODAY));
    expect(['BTC', 'USDT'].map((id) => given[id]?.cc['EUR'])).toEqual([expect.closeTo(500), expect.closeTo(300)]);
  });

  it('of a coin deposited for rubles is what was paid, while dollars cost the rate of their day', () => {
    const paid = { qty: 2, cur: 'RUB', rub: 9000 };
    const ops = [
      createOperation('2024-03-01', 'deposit', { ...paid, asset: 'BTC', price: 50 }),
      createOperation('2024-03-01', 'deposit', { ...paid, asset: 'USDT', price: 1 }),
    ];
    const days = [createClosedDay('2024-03-01', { BTC: 50 }, { fx: 80 })];
    expect(basis(ops, 'BTC', { days })).toMatchObject({ cost: 100, cc: { RUB: 9000, BTC: 2 } });
    expect(basis(ops, 'USDT', { days })).toMatchObject({ cost: 2, cc: { RUB: 160 } });
  });

  it("follows the user's own average price from its moment on", () => {
    const doc = createDiary({
      ops: [buy(1, 10, 100), buy(10, 10, 90, { time: '09:00' }), buy(10, 5, 80, { time: '15:00' })],
    });
    const computed = computeDiaryOn(doc, TODAY);
    expect(getAverageUnitCost(computed, 'BTC')).toBeCloseTo((1000 + 900 + 400) / 25, 9);
    setManualAveragePrice(computed, 'BTC', 50, new Date(2024, 2, 10, 12).getTime());
    const own = { q: 25, cost: 20 * 50 + 400, own: true, since: '2024-03-01' };
    expect(getCostBasis(computed)['BTC']).toMatchObject({ ...own, cc: { BTC: 25 } });
    // The price also stays when the quantity of an earlier purchase is corrected.
    doc.ops[0] = buy(1, 14, 100);
    expect(getCostBasis(computeDiaryOn(doc, TODAY))['BTC']?.cost).toBeCloseTo(24 * 50 + 400, 9);
    setManualAveragePrice(computed, 'BTC', 0, 0);
    expect(getAverageUnitCost(computed, 'BTC')).toBeCloseTo(92, 9);
  });

  const anything = record({
    date: integer({ min: 1, max: 9 }),
    type: constantFrom<OperationType[]>(
      'buy',
      'sell',
      'deposit',
      'withdraw',
      'transfer',
      'income',
      'loss',
      'adjust',
      'valuation',
      'compose',
      'realloc',
    ),
    asset: constantFrom('BTC', 'ETH', 'USDT', 'gone'),
    toAsset: constantFrom('BTC', 'ETH', 'USDT'),
    fund: constantFrom('USDT', 'ETH', 'ext'),
    qty: integer({ min: 0, max: 20 }),
    price: integer({ min: 0, max: 3 }),
    value: integer({ min: 0, max: 20 }),
    fee: integer({ min: 0, max: 5 }),
    cat: constantFrom('BTC', 'ETH', 'Валютный фонд'),
    income: boolean(),
    asFlow: boolean(),
  });

  it('is a finite amount and never negative, after any history', () => {
    assert(
      property(array(anything, { maxLength: 25 }), (all) => {
        const computed = computeDiaryOn(
          createDiary({ ops: all.map(({ date, type, ...fields }) => btc(date, type, fields)) }),
          TODAY,
        );
        for (const entry of Object.values(getCostBasis(computed))) {
          for (const sum of [entry.q, entry.cost, ...Object.values(entry.cc), ...Object.values(entry.pc)]) {
            expect(sum).toBeGreaterThanOrEqual(0);
            expect(sum).toBeLessThan(Infinity);
          }
        }
      }),
    );
  });
});

describe('a sale', () => {
  it('is compared with the average price before it', () => {
    const ops = [
      buy(1, 2, 100, { fee: 2 }),
      buy(2, 2, 200),
      sell(3, 1, 300, { fee: 1 }),
      btc(4, 'withdraw', { qty: 1 }),
    ];
    const computed = computeDiaryOn(createDiary({ ops }), TODAY);
    expect(findSaleResult(computed, ops[2]?.id ?? '')).toEqual({
      avg: 150.5,
      qty: 1,
      proceeds: 299,
      cost: 150.5,
      pnl: 148.5,
      pct: 148.5 / 150.5,
    });
    expect(findSaleResult(computed, ops[3]?.id ?? '')).toBeNull();
  });

  it('of units that were never bought has no result', () => {
    const ops = [sell(3, 1, 300)];
    expect(findSaleResult(computeDiaryOn(createDiary({ ops }), TODAY), ops[0]?.id ?? '')).toMatchObject({
      avg: null,
      proceeds: 300,
      pnl: null,
      pct: null,
    });
  });
});

function computeLiveView(doc: Partial<Diary>, prices: PriceTable, fx: number) {
  const full = createDiary(doc);
  Object.assign(full.settings, { fxMode: 'manual', fxManual: fx });
  const computed = computeDiaryOn(full, TODAY);
  return { computed, view: createLiveView(computed, prices, TODAY, NO_BITCOIN_AND_USDC_PRICES) };
}

function rows(doc: Partial<Diary>, prices: PriceTable, currency?: string, fx = 100) {
  const { computed, view } = computeLiveView(doc, prices, fx);
  return listAssetRows(computed, view, currency);
}

it.each<[deed: string, sales: Operation[], averagePrice?: number]>([
  ['nothing is done', []],
  ['everything is sold', [sell(9, 0.5, 110), sell(10, 0.5, 110)]],
  ['a part is converted', [sell(9, 0.5, 110), btc(10, 'transfer', { qty: 0.5, toAsset: 'USDT', toQty: 55 })]],
  ['the average price is confirmed', [], 100],
])('a loss in rubles that is a gain in dollars remains both when %s', (_, sales, averagePrice) => {
  const days = [createClosedDay('2024-03-01', {}, { fx: 100 }), createClosedDay('2024-03-09', {}, { fx: 80 })];
  const { computed, view } = computeLiveView({ ops: [buy(1, 1, 100), ...sales], days }, { BTC: { p: 110 } }, 80);
  setManualAveragePrice(computed, 'BTC', averagePrice, new Date(2024, 2, 10, 12).getTime());
  const figures = (currency?: string) =>
    calculateRealizedGain(computed, 'BTC', view, currency) ?? listAssetRows(computed, view, currency)[0];
  expect(figures()).toMatchObject({ gain: expect.closeTo(10), cost: 100 });
  // 10,000 rubles were paid for what is worth 8,800 rubles now.
  expect(figures('RUB')).toMatchObject({ gain: expect.closeTo(-1200 / 80), cost: expect.closeTo(10_000 / 80) });
});

it.each([
  ['confirmed', 3],
  ['entered in the dollars of today', 3.75],
])('a share for which 300 rubles were paid has cost 300 rubles when this price is %s', (_, price) => {
  const doc = {
    assets: [createCoin('SBER', { source: 'tv', tv: 'MOEX:SBER', cur: 'RUB', sym: null })],
    ops: [buy(1, 1, 3, { asset: 'SBER' })],
    days: [createClosedDay('2024-03-01', {}, { fx: 100 }), createClosedDay('2024-03-09', {}, { fx: 80 })],
  };
  const { computed, view } = computeLiveView(doc, { SBER: { p: 4 } }, 80);
  setManualAveragePrice(computed, 'SBER', price, new Date(2024, 2, 10, 12).getTime());
  expect(listAssetRows(computed, view, 'RUB')[0]).toMatchObject({ cost: expect.closeTo(300 / 80) });
});

it.each([
  ['RUB', 9600, 50],
  ['RUB', 9600, 200],
  ['USDC', 120, 50],
])('%s for which bitcoin was sold neither gains nor loses anything when bitcoin moves', (money, toQty, p) => {
  const doc = {
    assets: [
      createCoin('BTC'),
      createCoin('USDC'),
      createCoin('RUB', { source: 'tv', tv: 'FX_IDC:RUBUSD', cur: 'USD', sym: null }),
    ],
    ops: [buy(9, 2, 100), btc(10, 'transfer', { qty: 1, toAsset: money, toQty })],
    days: [createClosedDay('2024-03-09', { BTC: 100, USDC: 1 }, { fx: 80 })],
  };
  const { computed, view } = computeLiveView(doc, { BTC: { p }, USDC: { p: 1 }, RUB: { p: 1 / 90 } }, 90);
  const held = listAssetRows(computed, view, 'RUB').find(({ id }) => id === money);
  expect(held).toMatchObject({ dayAbs: expect.closeTo(0), gain: expect.closeTo(0) });
  // The bitcoin was sold for 120 dollars.
  expect(calculateRealizedGain(computed, 'BTC', view)).toEqual({ gain: expect.closeTo(20), cost: 100 });
});

it('the gains of held and of closed positions add up to everything that the portfolio has earned', () => {
  const amount = integer({ min: 1, max: 500 }).map((n) => n / 100);
  const deed = record({
    date: integer({ min: 2, max: 10 }),
    type: constantFrom<OperationType[]>('buy', 'sell', 'transfer', 'income', 'loss', 'deposit'),
    toAsset: constantFrom('ETH', 'USDT'),
    fund: constantFrom('USDT', 'ext'),
    qty: amount,
    toQty: amount,
    price: amount,
    fee: constantFrom(0, 0.1),
  });
  assert(
    property(array(deed, { maxLength: 15 }), (deeds) => {
      const ops = deeds.map(({ date, type, ...fields }) => btc(date, type, fields));
      // In the end, all bitcoins that remain are lost.
      ops.unshift(buy(1, 99, 3), btc(10, 'adjust', { value: 0, time: '23:00' }));
      const { computed, view } = computeLiveView({ ops }, { BTC: { p: 5 }, ETH: { p: 2 } }, 80);
      const open = sum(listAssetRows(computed, view), ({ gain }) => gain);
      const closed = sum(['BTC', 'ETH', 'USDT'], (id) => calculateRealizedGain(computed, id, view)?.gain ?? 0);
      expect(open + closed).toBeCloseTo(view.usd - sum(computed.ledger.steps, ({ flow }) => flow), 6);
    }),
  );
});

describe('the rows of the asset tables', () => {
  it('show today’s change and the gain since the purchase', () => {
    const doc = { ops: [buy(9, 2, 100)], days: [createClosedDay('2024-03-09', { BTC: 110 })] };
    expect(rows(doc, { BTC: { p: 121 } })[0]).toMatchObject({
      id: 'BTC',
      q: 2,
      v: 242,
      share: 1,
      dayAbs: 22,
      cost: 200,
      gain: 42,
      gainPct: 0.21,
      avg: 100,
      since: '2024-03-09',
      ownAvg: false,
    });
    expect(rows(doc, { BTC: { p: 121 } })[0]?.dayPct).toBeCloseTo(0.1, 12);
    expect(rows(doc, {})[0]).toMatchObject({ p: 110, live: false, dayPct: null, dayAbs: null });
  });

  // At the last close the portfolio held 10 BTC at 100 dollars and 5000 dollars. Today one BTC costs 110.
  it.each<[name: string, change: Operation, dayAbs: number, dayPct: number, usdt?: number]>([
    ['a purchase', createOperation(TODAY, 'buy', { asset: 'BTC', qty: 10, price: 110, fund: 'USDT' }), 100, 100 / 2100],
    [
      'a purchase with a fee',
      createOperation(TODAY, 'buy', { asset: 'BTC', qty: 1, price: 105, fee: 2, fund: 'USDT' }),
      103,
      103 / 1107,
    ],
    [
      'a purchase from outside',
      createOperation(TODAY, 'buy', { asset: 'BTC', qty: 10, price: 100, fund: 'ext' }),
      200,
      0.1,
    ],
    ['a sale', createOperation(TODAY, 'sell', { asset: 'BTC', qty: 9, price: 110, fund: 'USDT' }), 100, 0.1],
    [
      'a sale that brings less than its fee',
      createOperation(TODAY, 'sell', { asset: 'BTC', qty: 1, price: 110, fee: 150, fund: 'USDT' }),
      -50,
      -50 / 1040,
    ],
    ['a withdrawal', createOperation(TODAY, 'withdraw', { asset: 'BTC', qty: 5, price: 110 }), 100, 0.1],
    ['a reward', createOperation(TODAY, 'income', { asset: 'BTC', qty: 1 }), 210, 0.21],
    ['a loss', createOperation(TODAY, 'loss', { asset: 'BTC', qty: 1 }), -10, -0.01],
    [
      'a conversion',
      createOperation(TODAY, 'transfer', { asset: 'BTC', toAsset: 'USDT', qty: 1, toQty: 108 }),
      98,
      0.098,
    ],
    ['rewards in money', createOperation(TODAY, 'income', { asset: 'USDT', qty: 7 }), 100, 0.1, 7],
  ])('show what the asset earned on a day with %s', (_, change, dayAbs, dayPct, usdt = 0) => {
    const doc = {
      ops: [buy(9, 10, 100), createOperation('2024-03-09', 'deposit', { asset: 'USDT', qty: 5000 }), change],
      days: [createClosedDay('2024-03-09', { BTC: 100 })],
    };
    expect(Object.fromEntries(rows(doc, { BTC: { p: 110 } }).map((row) => [row.id, row]))).toMatchObject({
      BTC: { dayAbs: expect.closeTo(dayAbs, 9), dayPct: expect.closeTo(dayPct, 9) },
      USDT: { dayAbs: usdt },
    });
  });

  it('relate the day’s gain to the largest amount invested during the day, however much was sold again', () => {
    const trades = [
      createOperation(TODAY, 'buy', { asset: 'BTC', qty: 10, price: 100, fund: 'ext' }),
      createOperation(TODAY, 'sell', { asset: 'BTC', qty: 5, price: 110, fund: 'ext' }),
      createOperation(TODAY, 'sell', { asset: 'BTC', qty: 4, price: 112.5, fund: 'ext' }),
    ];
    const days = [createClosedDay('2024-03-09', { BTC: 100, ETH: 1 })];
    const day = (ops: Operation[]) => rows({ ops: [buy(9, 10, 100), ...ops], days }, { BTC: { p: 110 } })[0];
    expect(day(trades.slice(0, 2))).toMatchObject({ dayAbs: 200, dayPct: 0.1, pricePct: expect.closeTo(0.1, 9) });
    // Together, the two sales return the whole 1000 dollars that were invested today.
    expect(day(trades)).toMatchObject({ dayAbs: 210, dayPct: 0.105, pricePct: expect.closeTo(0.1, 9) });
  });

  it.each([
    ['a split isn’t shown as a loss: ten times the units at a tenth of the price', 100, 101, 100, 0.01],
    ['found units are a gain, but no higher price', 15, 1010, 5150, 0.01],
  ])('after a correction of the quantity, %s', (_, value, p, dayAbs, pricePct) => {
    const doc = {
      ops: [buy(9, 10, 1000), createOperation(TODAY, 'adjust', { asset: 'BTC', value })],
      days: [createClosedDay('2024-03-09', { BTC: 1000 })],
    };
    const change = { dayAbs, dayPct: dayAbs / 10_000, pricePct: expect.closeTo(pricePct, 9) };
    expect(rows(doc, { BTC: { p } })[0]).toMatchObject(change);
  });

  it('show the change of the price separately from the gain of a purchase made today', () => {
    const doc = {
      ops: [buy(9, 1, 100), createOperation(TODAY, 'buy', { asset: 'BTC', qty: 9, price: 110, fund: 'ext' })],
      days: [createClosedDay('2024-03-09', { BTC: 100 })],
    };
    expect(rows(doc, { BTC: { p: 110 } })[0]).toMatchObject({
      dayAbs: expect.closeTo(10, 9),
      dayPct: expect.closeTo(10 / 1090, 9),
      pricePct: expect.closeTo(0.1, 9),
    });
  });

  it('are computed in the chosen currency: dollars gain when the ruble falls', () => {
    const doc = {
      ops: [createOperation('2024-03-09', 'deposit', { asset: 'USDT', qty: 920 })],
      days: [createClosedDay('2024-03-09', {}, { fx: 90 })],
    };
    const row = rows(doc, {}, 'RUB', 92)[0];
    expect(row?.dayPct).toBeCloseTo(92 / 90 - 1, 12);
    expect(row?.dayAbs).toBeCloseTo(20, 9);
    expect(row?.cost).toBeCloseTo(900, 9);
    expect(row?.gain).toBeCloseTo(20, 9);
    // The average price is shown in dollars beside the market price, so it is what was paid in dollars.
    expect(row?.avg).toBe(1);
    expect(rows(doc, {}, 'EUR', 92)[0]).toMatchObject({ dayPct: 0, dayAbs: 0, gain: 0 });
  });

  it('show no change today for a coin without an earlier price, and sort it last', () => {
    const list = rows(
      { ops: [buy(10, 2, 100), createOperation(TODAY, 'deposit', { asset: 'ETH', qty: 1, price: 5 })] },
      { BTC: { p: 90, ch24: -0.1 }, ETH: { p: 7 } },
    );
    expect(list.map((row) => [row.id, row.dayPct && Number(row.dayPct.toFixed(9))])).toEqual([
      ['BTC', -0.1],
      ['ETH', null],
    ]);
    const order = (key: string, dir: string) => sortAssetRows(list, key, dir).map((row) => row.id);
    expect([order('dayPct', 'desc'), order('dayPct', 'asc'), order('name', 'desc'), order('?', 'desc')]).toEqual([
      ['BTC', 'ETH'],
      ['ETH', 'BTC'],
      ['ETH', 'BTC'],
      ['BTC', 'ETH'],
    ]);
  });
});
