// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startTestApp } from '../app/test-app-fixture';
import { createClosedDay, createCoin, createDiary, createOperation } from '../diary/fixture';
import type { Diary, Operation } from '../diary/types';
import { DAY } from '../foundation/time/durations';

const SPLIT = Date.UTC(2024, 2, 6);

beforeEach(() => void vi.useFakeTimers({ now: new Date('2024-03-09T12:00') }));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Starts the app with a stock that had a 10-for-1 split on 6 March and costs 100 dollars since that day. `before` is
 * the stock's closing price in the diary on the days before the split.
 */
async function start(ops: Operation[], before: number) {
  const doc = createDiary({
    ops,
    days: [4, 5, 6, 7, 8].map((n) => createClosedDay(`2024-03-0${n}`, { AAPL: n < 6 ? before : 100 })),
  });
  const share = createCoin('AAPL', { sym: null, source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', cat: 'BTC' });
  doc.assets.push(share);
  const { engine } = await startTestApp(doc);
  const { candles } = await import('../market/candles');
  vi.spyOn(candles, 'splits').mockReturnValue([[SPLIT, 10]]);
  vi.spyOn(candles, 'settledTo').mockReturnValue(SPLIT + 2 * DAY);
  vi.spyOn(candles, 'tail').mockReturnValue([[SPLIT - 5 * DAY, 100, 100, 100, 100, 1]]);
  return { engine, share, ...(await import('./missed-splits')) };
}

const bought = (qty: number, price: number, cat: string): Operation =>
  createOperation('2024-03-04', 'buy', { asset: 'AAPL', qty, price, fund: 'ext', cat });

it('a missed split is added to every category before later purchases, and is no income', async () => {
  const later = createOperation('2024-03-06', 'buy', {
    asset: 'AAPL',
    qty: 4,
    price: 100,
    fund: 'ext',
    cat: 'BTC',
    time: '10:00',
  });
  const ops = [bought(3, 1000, 'BTC'), bought(2, 1000, 'ETH'), later];
  const { engine, share, findFirstMissedSplit, createSplitCorrection } = await start(ops, 1000);
  const missed = findFirstMissedSplit(share);
  expect(missed).toMatchObject({ d: '2024-03-06', before: 5, after: 50 });
  if (missed) engine.addOp(createSplitCorrection(missed));
  expect([engine.catQty('BTC', 'AAPL'), engine.catQty('ETH', 'AAPL'), engine.avgPrice('AAPL')]).toEqual([34, 20, 100]);
  expect(engine.views().map(({ pnl }) => pnl)).toEqual([0, 0, 0, 0, 0]);
  expect(findFirstMissedSplit(share)).toBeNull();

  // A purchase from before the split is multiplied, too, when it is entered afterwards.
  engine.addOp(bought(1, 1000, 'USDT'));
  expect([engine.catQty('BTC', 'AAPL'), engine.catQty('ETH', 'AAPL'), engine.catQty('USDT', 'AAPL')]).toEqual([
    34, 20, 10,
  ]);
  expect([engine.avgPrice('AAPL'), ...engine.views().map(({ pnl }) => pnl)]).toEqual([100, 0, 0, 0, 0, 0]);
});

it('while the split is missing, the card of an earlier purchase shows no loss, and that of a later one its result', async () => {
  const later = createOperation('2024-03-07', 'buy', { asset: 'AAPL', qty: 4, price: 80, fund: 'ext', cat: 'BTC' });
  const purchases = [bought(3, 1000, 'BTC'), later];
  const { engine, share, findFirstMissedSplit, createSplitCorrection } = await start([...purchases], 1000);
  const { getTradeCardData, getTradeCardResult } = await import('./trade-card/trade-card-data');
  const getResults = () =>
    purchases.map(({ id }) => {
      const card = getTradeCardData(id);
      return card && getTradeCardResult(card)?.pnl;
    });
  expect(getResults()).toEqual([undefined, 80]);
  const missed = findFirstMissedSplit(share);
  if (missed) engine.addOp(createSplitCorrection(missed));
  expect(getResults()).toEqual([0, 80]);
});

it.each<[name: string, typed: Partial<Operation>, units: number, put: string[]]>([
  ['the quantity after the split', { value: 50 }, 50, ['2024-03-06']],
  ['the quantity after the split in one category', { value: 30, cat: 'BTC' }, 50, ['2024-03-06']],
  ['slightly less, since a fraction of a share was paid out', { value: 49.5 }, 49.5, ['2024-03-06', '2024-03-09']],
  ['the quantity after the split, counted as a deposit', { value: 50, asFlow: true }, 50, ['2024-03-06']],
  [
    'the quantity after the split, with a note',
    { value: 50, note: 'По отчёту брокера' },
    50,
    ['2024-03-06', '2024-03-09'],
  ],
  ['another quantity', { value: 20 }, 20, ['2024-03-09']],
  ['the quantity after the split, dated before it', { value: 50, d: '2024-03-05' }, 50, ['2024-03-05']],
])(
  'a manual correction adds the missed split on the split’s own day if that explains the new quantity: %s',
  async (_, typed, units, put) => {
    const { engine, share, ...split } = await start([bought(3, 1000, 'BTC'), bought(2, 1000, 'ETH')], 1000);
    const missed = split.findFirstMissedSplit(share);
    const offered = missed && split.createSplitCorrection(missed);
    split.addOperationAndDetectedSplits(createOperation('2024-03-09', 'adjust', { asset: 'AAPL', ...typed }));
    const added = engine.get()?.ops.slice(2) ?? [];
    expect([engine.qtyNow()['AAPL'], added.map(({ d }) => d)]).toEqual([units, put]);
    // The added split equals the offered one, so that both count once if another device has accepted the offer.
    expect(added.filter(({ times }) => times)).toEqual(put[0] === offered?.d ? [offered] : []);
  },
);

it('a correction adds two missed splits in their order, with the shares bought between them', async () => {
  const since = createOperation('2024-03-07', 'buy', { asset: 'AAPL', qty: 4, price: 200, fund: 'ext', cat: 'BTC' });
  const { engine, share, findMissedSplits, addOperationAndDetectedSplits } = await start(
    [bought(5, 2000, 'BTC'), since],
    2000,
  );
  const { candles } = await import('../market/candles');
  vi.spyOn(candles, 'splits').mockReturnValue([
    [SPLIT, 10],
    [SPLIT + 2 * DAY, 2],
  ]);
  expect(findMissedSplits(share).map(({ before, after }) => [before, after])).toEqual([
    [5, 50],
    [54, 108],
  ]);
  addOperationAndDetectedSplits(createOperation('2024-03-09', 'adjust', { asset: 'AAPL', value: 108 }));
  expect([findMissedSplits(share), engine.qtyNow()['AAPL'], engine.get()?.ops.length]).toEqual([[], 108, 4]);
});

it('a correction entered days after a split restores the value of the days between', async () => {
  const { engine, addOperationAndDetectedSplits } = await start([bought(5, 1000, 'BTC')], 1000);
  expect(engine.views().map(({ usd }) => usd)).toEqual([5000, 5000, 500, 500, 500]);
  const counted = createOperation('2024-03-09', 'adjust', { asset: 'AAPL', value: 50 });
  // The result must be the same if the user deletes the correction and enters it again.
  engine.removeOp(addOperationAndDetectedSplits(counted).id);
  addOperationAndDetectedSplits(counted);
  expect(engine.views().map(({ usd }) => usd)).toEqual([5000, 5000, 5000, 5000, 5000]);
  const live = engine.liveView({ AAPL: { p: 100 } });
  expect([live.usd, live.pnl]).toEqual([5000, 0]);
});

it('a missed split is also found for income whose closing prices were downloaded after the split', async () => {
  const { share, findFirstMissedSplit } = await start(
    [createOperation('2024-03-04', 'income', { asset: 'AAPL', qty: 5 })],
    100,
  );
  expect(findFirstMissedSplit(share)).toMatchObject({ before: 5, after: 50 });
});

it('a combined portfolio reports a missed split while one of its members lacks it', async () => {
  const { engine, share, findFirstMissedSplit, createSplitCorrection } = await start([bought(5, 1000, 'BTC')], 1000);
  const { buildCombinedPortfolio } = await import('../diary/combined/build-portfolio');
  const own = structuredClone(engine.get()) as Diary;
  const missed = findFirstMissedSplit(share);
  if (missed) engine.addOp(createSplitCorrection(missed));
  const [right, sum] = [structuredClone(engine.get()) as Diary, { members: ['a', 'b'], created: 0 }];
  engine.set(
    buildCombinedPortfolio(createDiary({ pfId: 'sum', sum }), (id) => structuredClone(id === 'a' ? right : own)),
  );
  expect(findFirstMissedSplit(engine.asset('AAPL') ?? share)).toMatchObject({ before: 5, after: 50 });
  engine.set(buildCombinedPortfolio(createDiary({ pfId: 'sum', sum }), () => structuredClone(right)));
  expect(findFirstMissedSplit(engine.asset('AAPL') ?? share)).toBeNull();
});

it.each([
  ['the purchase was entered in units after the split', [bought(50, 100, 'BTC')], 100],
  [
    'the new shares were entered as income',
    [bought(5, 1000, 'BTC'), createOperation('2024-03-07', 'income', { asset: 'AAPL', qty: 45 })],
    1000,
  ],
  [
    'the stock was sold before the split',
    [bought(5, 1000, 'BTC'), createOperation('2024-03-05', 'sell', { asset: 'AAPL', qty: 5, price: 1000 })],
    1000,
  ],
])('no missed split is reported when %s', async (_, ops, before) => {
  const { share, findFirstMissedSplit } = await start(ops, before);
  expect(findFirstMissedSplit(share)).toBeNull();
});

it('a spin-off isn’t reported as a missed split, though it has divided past prices', async () => {
  const { engine, share, findMissedSplits, addOperationAndDetectedSplits } = await start(
    [bought(100, 175.42, 'BTC')],
    175.42,
  );
  const { candles } = await import('../market/candles');
  const { adjustLiveViewForMissedSplits } = await import('../alerts/check/adjust-for-splits');
  vi.spyOn(candles, 'splits').mockReturnValue([[SPLIT, 1.253]]);
  const seenByAlerts = () => adjustLiveViewForMissedSplits(engine.liveView({ AAPL: { p: 140 } })).usd;
  expect([findMissedSplits(share), seenByAlerts()]).toEqual([[], 14_000]);
  // A correction to 125.3 shares is stored as it is, without a split.
  expect(
    addOperationAndDetectedSplits(createOperation('2024-03-09', 'adjust', { asset: 'AAPL', value: 125.3 })),
  ).toMatchObject({
    d: '2024-03-09',
  });
});
