import { describe, expect, it } from 'vitest';
import '../../market/ex';
import type { ComputedDiary } from '../document/computed-diary';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation } from '../fixture';
import { createLiveView, storeLatestPricesInDiary } from './live-view';
import { listHoldingsByExchange, getMarketKeyOfAsset, getPrimaryExchange } from './exchange-holdings';
import { NO_BITCOIN_AND_USDC_PRICES } from '../rates/market-snapshot';
import type { Baseline, Diary, LiveView, PriceTable, Stake } from '../types';

const TODAY = '2024-03-10';

function live(doc: Diary, prices: PriceTable = {}, today = TODAY): LiveView {
  return createLiveView(computeDiaryOn(doc, today), prices, today, NO_BITCOIN_AND_USDC_PRICES);
}

const bitcoin = (day: string, qty: number) => createOperation(day, 'deposit', { asset: 'BTC', qty, price: 1000 });

describe('today', () => {
  it('counts the flows of all unclosed days, and of operations dated after today', () => {
    const doc = createDiary({
      ops: [
        bitcoin('2024-03-07', 1),
        createOperation('2024-03-08', 'deposit', { asset: 'USDT', qty: 500 }),
        createOperation('2024-03-11', 'withdraw', { asset: 'USDT', qty: 100 }),
      ],
      days: [createClosedDay('2024-03-07', { BTC: 1000 })],
    });
    expect(live(doc, { BTC: { p: 1040 } })).toMatchObject({
      usd: 1440,
      flow: 400,
      inflow: 400,
      pnl: 40,
      ret: 40 / 1400,
      prevUsd: 1000,
      rub: 143_460,
      btc: 1440 / 1040,
    });
  });

  it('on the first day shows the gain of the last 24 hours, and does not count deposits as income', () => {
    const doc = createDiary({
      ops: [bitcoin(TODAY, 1), createOperation(TODAY, 'deposit', { asset: 'USDT', qty: 100 })],
    });
    const view = live(doc, { BTC: { p: 1000, ch24: 0.25 } });
    expect(view).toMatchObject({ usd: 1100, pnl: 200, prevUsd: 900, ret: 200 / 900, flow: 0, inflow: 1100 });
  });

  it('on the first day, bitcoin earns nothing in bitcoin, and other assets earn what they gained against it', () => {
    const doc = createDiary({ ops: [bitcoin(TODAY, 2)] });
    expect(live(doc, { BTC: { p: 1000, ch24: -0.2 } }).cur['BTC']).toEqual({ pnl: 0, ret: 0 });
    doc.ops.push(createOperation(TODAY, 'deposit', { asset: 'ETH', qty: 1, price: 100 }));
    // One ETH was worth 0.08 BTC 24 hours ago.
    const { cur: currency } = live(doc, { BTC: { p: 1000, ch24: -0.2 }, ETH: { p: 100, ch24: 0 } });
    expect(currency['BTC']).toEqual({ pnl: expect.closeTo(0.02, 9), ret: expect.closeTo(0.02 / 2.08, 9) });
    expect(currency['RUB']?.ret).toBeCloseTo(-500 / 2600, 9);
  });

  it('values a debt between categories at the live price, not at the last close', () => {
    const doc = createDiary({
      ops: [
        createOperation('2024-03-07', 'deposit', { asset: 'ETH', qty: 1, price: 1000 }),
        createOperation('2024-03-08', 'buy', {
          asset: 'BTC',
          qty: 1,
          price: 3000,
          fund: 'ETH',
          fundPrice: 1000,
          cat: 'BTC',
        }),
        createOperation('2024-03-09', 'deposit', { asset: 'ETH', qty: 2, price: 1000 }),
      ],
      days: [createClosedDay('2024-03-09', { BTC: 3000, ETH: 1000 })],
    });
    const view = live(doc, { BTC: { p: 3000 }, ETH: { p: 1100 } });
    expect(view).toMatchObject({ usd: 3000, a: { BTC: { q: 1 } }, cats: { BTC: -300, ETH: 3300 } });
    expect(Object.keys(view.a)).toEqual(['BTC']);
  });

  it('has no income while no price is known', () => {
    const view = live(createDiary({ ops: [createOperation(TODAY, 'income', { asset: 'BTC', qty: 1 })] }));
    expect(view).toMatchObject({
      usd: 0,
      pnl: 0,
      ret: 0,
      prevUsd: null,
      btc: null,
      ohlc: { o: 0, h: 0, l: 0, c: 0 },
      a: { BTC: { p: 0, live: false, ch24: null, prevP: null } },
    });
  });

  it('values an asset bought today at its purchase price until the first quote, so that the purchase is no loss', () => {
    const doc = createDiary({
      ops: [
        createOperation('2024-03-09', 'deposit', { asset: 'USDT', qty: 500 }),
        createOperation(TODAY, 'buy', { asset: 'ETH', qty: 4, price: 100, fund: 'USDT' }),
      ],
      days: [createClosedDay('2024-03-09', {})],
    });
    expect(live(doc)).toMatchObject({ usd: 500, pnl: 0, a: { ETH: { p: 100, live: false } } });
  });

  it('uses the last close of an asset without a live price, and values cash at one dollar', () => {
    const doc = createDiary({
      ops: [bitcoin('2024-03-09', 1), createOperation('2024-03-09', 'deposit', { asset: 'USDT', qty: 5 })],
      days: [createClosedDay('2024-03-09', { BTC: 1000 })],
    });
    expect(live(doc, { BTC: { p: 0 } }).a).toMatchObject({
      BTC: { p: 1000, live: false, prevP: 1000 },
      USDT: { p: 1, live: true },
    });
  });

  it('counts the difference between the last report’s total and its holdings as a flow once, on the next day', () => {
    const baseline: Baseline = { d: '2024-03-08', q: { BTC: 1 }, alloc: { BTC: { a: { BTC: 1 } } }, flow: 50 };
    const report = { d: '2024-03-08', src: 'excel', usd: 950, assets: { BTC: { q: 1, p: 1000 } } };
    const open = createDiary({ baseline, days: [report] });
    expect(live(open, { BTC: { p: 1000 } })).toMatchObject({ usd: 1000, flow: 50, pnl: 0 });
    const done = createDiary({ baseline, days: [report, createClosedDay('2024-03-09', { BTC: 1000 })] });
    expect(live(done, { BTC: { p: 1000 } })).toMatchObject({ usd: 1000, flow: 0, pnl: 0 });
  });

  it('starts without income after reports that have no quantities', () => {
    const doc = createDiary({ days: [{ d: '2024-02-01', src: 'excel', usd: 50_000 }], ops: [bitcoin(TODAY, 1)] });
    expect(live(doc, { BTC: { p: 1000 } })).toMatchObject({
      usd: 1000,
      pnl: 0,
      flow: 0,
      ret: 0,
      cur: { RUB: { pnl: 0, ret: 0 } },
      ohlc: { o: 1000, h: 1000, l: 1000, c: 1000 },
    });
  });

  it('computes the return of a portfolio that was emptied and refilled from the new money', () => {
    const doc = createDiary({
      ops: [
        bitcoin('2024-01-01', 1),
        createOperation('2024-01-02', 'withdraw', { asset: 'BTC', qty: 1, price: 1000 }),
        bitcoin(TODAY, 2),
      ],
      days: [createClosedDay('2024-01-01', { BTC: 1000 }), createClosedDay('2024-01-02', { BTC: 1000 })],
    });
    const view = live(doc, { BTC: { p: 1050 } });
    expect(view).toMatchObject({ usd: 2100, flow: 2000, pnl: 100, ret: 0.05 });
    expect(view.cur['RUB']?.ret).toBeCloseTo(0.05, 12);
  });
});

function tick(computed: ComputedDiary, prices: PriceTable, day = TODAY): LiveView {
  const view = createLiveView(computed, prices, day, NO_BITCOIN_AND_USDC_PRICES);
  storeLatestPricesInDiary(computed, view, prices, 1);
  return view;
}

describe('the stored live data of today', () => {
  it('ignores prices received before midnight, with which the day would close at an old price', () => {
    const doc = createDiary({ ops: [bitcoin('2024-03-07', 1)], days: [createClosedDay('2024-03-09', { BTC: 1000 })] });
    const midnight = new Date(2024, 2, 10).getTime();
    const seen = (ts: number): unknown => {
      const prices = { BTC: { p: 1040, ts } };
      storeLatestPricesInDiary(computeDiaryOn(doc, TODAY), live(doc, prices), prices, midnight + 1000);
      return doc.live?.prices['BTC'];
    };
    expect([seen(midnight - 1), seen(midnight)]).toEqual([undefined, 1040]);
  });

  const doc = createDiary({ ops: [bitcoin('2024-03-09', 1)], days: [createClosedDay('2024-03-09', { BTC: 1000 })] });

  it('opens at the last close, and keeps the high and low after a restart', () => {
    const computed = computeDiaryOn(structuredClone(doc), TODAY);
    for (const p of [1010, 1100, 990]) tick(computed, { BTC: { p } });
    const restarted = computeDiaryOn(structuredClone(computed.doc), TODAY);
    expect(tick(restarted, { BTC: { p: 1020 } }).ohlc).toEqual({ o: 1000, h: 1100, l: 990, c: 1020 });
    expect(tick(restarted, { BTC: { p: 1020 } }, '2024-03-11').ohlc).toEqual({ o: 1000, h: 1020, l: 1000, c: 1020 });
    expect(restarted.doc.live).toMatchObject({ d: '2024-03-11', prices: { BTC: 1020 }, fx: 99.875, btcPx: 1020 });
  });

  it('keeps the prices of assets that were quoted earlier in the day', () => {
    const computed = computeDiaryOn(structuredClone(doc), TODAY);
    tick(computed, { BTC: { p: 1010 }, ETH: { p: 50 } });
    tick(computed, { BTC: { p: 1020 }, ETH: { p: 0 }, __BTC: { p: 1021 } });
    expect(computed.doc.live?.prices).toEqual({ BTC: 1020, ETH: 50, __BTC: 1021, __RUB: 99.875 });
  });

  it('keeps the high and low while a coin bought today has no price', () => {
    const bought = structuredClone(doc);
    bought.ops.push(createOperation(TODAY, 'buy', { asset: 'ETH', qty: 10, price: 50, fund: 'BTC', fundPrice: 1000 }));
    const computed = computeDiaryOn(bought, TODAY);
    tick(computed, { BTC: { p: 1000 } });
    expect(computed.doc.live?.ohlc).toBeUndefined();
    tick(computed, { BTC: { p: 1000 }, ETH: { p: 52 } });
    tick(computed, { BTC: { p: 1000 } });
    expect(computed.doc.live?.ohlc).toEqual({ o: 1000, h: 1020, l: 1000, c: 1020 });
  });
});

const buy = (qty: number, ex?: string) =>
  createOperation('2024-03-01', 'buy', { asset: 'BTC', qty, price: 1, fund: 'ext', ...(ex && { ex }) });

const stakeAt = (ex: string, qty: number): Stake => ({
  id: `${ex}-${qty}`,
  asset: 'BTC',
  qty,
  apr: 0,
  term: 0,
  start: '2024-03-01',
  payout: 'M',
  ex,
});

describe('the exchanges where an asset is held', () => {
  it.each<[name: string, doc: Partial<Diary>, expected: object[]]>([
    [
      'the rest is at its home exchange',
      { ops: [buy(10, 'okx'), buy(5)] },
      [
        { ex: 'okx', q: 10 },
        { ex: 'mexc', q: 5 },
      ],
    ],
    [
      'more was brought than is held',
      {
        ops: [
          buy(12, 'okx'),
          buy(8, 'htx'),
          createOperation('2024-03-02', 'sell', { asset: 'BTC', qty: 5, price: 1, fund: 'ext' }),
        ],
      },
      [
        { ex: 'okx', q: 9 },
        { ex: 'htx', q: 6 },
      ],
    ],
    [
      'a stake lies on its exchange',
      {
        ops: [buy(10)],
        stakes: [stakeAt('gate', 3)],
      },
      [
        { ex: 'mexc', q: 7 },
        { ex: 'gate', q: 3 },
      ],
    ],
    [
      'staked units have left the exchange where they were bought',
      { ops: [buy(10, 'okx')], stakes: [stakeAt('gate', 2), stakeAt('gate', 3), stakeAt('htx', 1)] },
      [
        { ex: 'gate', q: 5 },
        { ex: 'okx', q: 4 },
        { ex: 'htx', q: 1 },
      ],
    ],
    [
      'an exchange on which everything was sold again isn’t listed',
      {
        ops: [
          buy(300),
          ...[5000.1, 15_000.2].map((qty) => buy(qty, 'htx')),
          ...[5000.1, 15_000.2].map((qty) =>
            createOperation('2024-03-02', 'sell', { asset: 'BTC', qty, price: 1, fund: 'ext', ex: 'htx' }),
          ),
        ],
      },
      [{ ex: 'mexc', q: expect.closeTo(300) }],
    ],
    [
      'equal parts: home first',
      { ops: [buy(5, 'okx'), buy(5)] },
      [
        { ex: 'mexc', q: 5 },
        { ex: 'okx', q: 5 },
      ],
    ],
    [
      'a wallet is no exchange',
      { ops: [buy(2)], assets: [createCoin('BTC', { api: { ex: 'wallet', code: 'BTC' } })] },
      [{ ex: null, q: 2 }],
    ],
    ['nobody knows', { ops: [buy(2)], assets: [createCoin('BTC', { sym: null })] }, [{ ex: null, q: 2 }]],
  ])('%s', (_, fields, expected) => {
    const computed = computeDiaryOn(createDiary(fields), TODAY);
    expect(listHoldingsByExchange(computed, 'BTC', TODAY)).toEqual(expected);
    expect(getPrimaryExchange(computed, 'BTC', TODAY)).toBe(expected.map((one) => Object.values(one)[0])[0]);
  });

  it('do not change where its price comes from', () => {
    expect(getMarketKeyOfAsset(createCoin('BTC', { ex: 'okx' }))).toBe('aggregate:BTCUSDT');
    expect(getMarketKeyOfAsset(createCoin('BTC', { source: 'binance', sym: 'BTCUSDC' }))).toBe('binance:BTCUSDC');
    expect(getMarketKeyOfAsset(createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', sym: null }))).toBeNull();
  });
});
