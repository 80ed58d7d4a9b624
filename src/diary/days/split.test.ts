import { describe, expect, it } from 'vitest';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation } from '../fixture';
import { getCostBasis } from '../figures/cost-basis';
import { listAssetRows } from '../figures/asset-rows';
import { NO_BITCOIN_AND_USDC_PRICES } from '../rates/market-snapshot';
import type { Diary, Operation, PriceTable } from '../types';
import { createLiveView } from './live-view';
import { correctQuoteNearSplit } from './price-on-day';
import { recomputeChangedDays } from './compute-diary';

const TODAY = '2024-03-08';
const share = createCoin('AAPL', { sym: null, source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', cat: 'BTC' });
const bought = createOperation('2024-03-03', 'buy', { asset: 'AAPL', qty: 5, price: 1000, fund: 'ext' });
const splitOn = (d: string): Operation =>
  createOperation(d, 'adjust', { id: 'split', asset: 'AAPL', value: 50, times: 10, time: '00:00' });

/**
 * Creates a diary with five AAPL shares. `closes` are their closing prices from 3 March on, with 0 for a missing price.
 */
function holding(closes: readonly number[], ...ops: Operation[]): Diary {
  const days = closes.map((p, i) => createClosedDay(`2024-03-0${3 + i}`, p ? { AAPL: p } : {}));
  const doc = createDiary({ ops: [bought, ...ops], days });
  doc.assets.push(share);
  return doc;
}

function seen(doc: Diary, prices: PriceTable = {}) {
  const computed = computeDiaryOn(doc, TODAY);
  const live = createLiveView(computed, prices, TODAY, NO_BITCOIN_AND_USDC_PRICES);
  return { book: computed, live, all: [...computed.views, live] };
}

describe('a ten-to-one share split does not change the value of the holding', () => {
  it.each([
    ['today, without a line', [1000, 1000, 1000, 1000, 1000], TODAY],
    ['while the app was away', [1000, 1000, 0, 0, 0], '2024-03-06'],
    ['before the next close', [1000, 1000, 0, 0, 100], '2024-03-06'],
    ['on a day whose price came', [1000, 1000, 1000, 100, 100], '2024-03-06'],
    ['before any close', [0, 0, 0, 0, 0], '2024-03-06'],
  ])('%s', (_, closes, day) => {
    const { all, live, book: computed } = seen(holding(closes, splitOn(day)));
    expect(all.map(({ usd }) => usd)).toEqual(Array(6).fill(expect.closeTo(5000, 6)));
    expect(all.slice(1).map(({ pnl }) => pnl)).toEqual(Array(5).fill(expect.closeTo(0, 6)));
    expect(live.a['AAPL']).toMatchObject({ q: 50, p: expect.closeTo(100, 8), prevP: expect.closeTo(100, 8) });
    expect(computed.index.getLastPrice('AAPL') || 100).toBeCloseTo(100, 8);
  });

  it('units deposited without a price before or after the split are valued in the units of their day', () => {
    const gifts = ['2024-03-05', '2024-03-07'].map((d) => createOperation(d, 'deposit', { asset: 'AAPL', qty: 1 }));
    const { all, book: computed } = seen(holding([1000, 1000, 0, 0, 0], splitOn('2024-03-06'), ...gifts));
    expect(all.map(({ flow }) => flow)).toEqual([5000, 0, 1000, 0, expect.closeTo(100, 8), 0]);
    expect(all.slice(1).map(({ pnl }) => pnl)).toEqual(Array(5).fill(expect.closeTo(0, 6)));
    expect(getCostBasis(computed)['AAPL']).toMatchObject({ q: 61, cost: expect.closeTo(6100, 6) });
  });

  it('the asset’s row shows the right gain if units are also bought on the day of the split', () => {
    const more = createOperation(TODAY, 'buy', { asset: 'AAPL', qty: 10, price: 100, fund: 'ext' });
    const { book: computed, live } = seen(holding([1000, 1000, 1000, 1000, 1000], splitOn(TODAY), more), {
      AAPL: { p: 101 },
    });
    expect(listAssetRows(computed, live)[0]).toMatchObject({
      pricePct: expect.closeTo(0.01),
      dayAbs: expect.closeTo(60, 6),
    });
  });
});

it('adding, moving or deleting a split changes the interpolated prices between two closes at once', () => {
  const gift = createOperation('2024-03-05', 'deposit', { asset: 'AAPL', qty: 1 });
  const doc = holding([1000, 0, 0, 0, 100], gift);
  let computed = computeDiaryOn(doc, TODAY);
  for (const ops of [[splitOn('2024-03-06')], [splitOn('2024-03-05')], [splitOn('2024-03-07')], []]) {
    doc.ops = [bought, gift, ...ops];
    computed = recomputeChangedDays(computed, NO_BITCOIN_AND_USDC_PRICES, TODAY);
    expect(computed.views.map(({ usd, flow }) => [usd, flow])).toEqual(
      computeDiaryOn(doc, TODAY).views.map(({ usd, flow }) => [usd, flow]),
    );
  }
});

it.each([
  ['a tenth more shares in place of a dividend, on a good day', 1.1, 1000, 1000],
  ['and on a bad one', 1.1, 860, 860],
  ['three of two, on the worst day of the year', 1.5, 570, 570],
  ['three of two, and a fall by a fifth', 1.5, 533, 533],
  ['three of two that its market doesn’t count yet', 1.5, 1000, 1000 / 1.5],
  ['one of ten', 0.1, 9000, 9000],
  ['one of ten that its market doesn’t count yet', 0.1, 1000, 10_000],
])('a quote near a split is converted only if too far from the last price: %s', (_, times, quote, counted) => {
  const made = { ...splitOn(TODAY), value: 5 * times, times };
  const computed = computeDiaryOn(holding([1000, 1000, 1000, 1000, 1000], made), TODAY);
  expect(correctQuoteNearSplit(computed, 'AAPL', quote, TODAY)).toBeCloseTo(counted, 6);
});

it('on the days after a split, the market’s last close tells in which units a quote counts', () => {
  const made = { ...splitOn('2024-03-07'), value: 7.5, times: 1.5 };
  const fallen = computeDiaryOn(holding([1000, 1000, 1000, 1000, 470], made), TODAY);
  expect(correctQuoteNearSplit(fallen, 'AAPL', 460, TODAY)).toBe(460);
});
