/*
 * Checks how a replayed candle becomes a price path, how that path is cut into ticks, and how a
 * paper account fills orders as the price moves. The path tests use generated candles and small
 * fixed ones. The order tests place limit orders on a new account and pass price moves to
 * `processPriceMove`, whose fills they compare.
 */
import { expect, it } from 'vitest';
import { createRandomCandles } from '../../charts/indicators/fixture';
import { PaperAccount } from '../account/account';
import { createPaperRecord } from '../account/record';
import { createCandlePricePath, splitPathIntoTicks } from './candle-path';
import { processPriceMove } from './price-move';

it('the price path of a candle goes from the open through both extremes to the close, and is always the same', () => {
  for (const bar of createRandomCandles(300)) {
    // Flat lower candles never reach the bar's extremes, so the path must insert them.
    const flat = { ...bar, h: bar.o, l: bar.o, c: bar.o };
    for (const path of [
      createCandlePricePath(bar),
      createCandlePricePath(bar, [flat, flat]),
      createCandlePricePath(bar, createRandomCandles(3)),
    ])
      expect([path[0], Math.max(...path), Math.min(...path), path.at(-1)]).toEqual([bar.o, bar.h, bar.l, bar.c]);
    // A copy must give the same path, so the randomness can't depend on the object's identity.
    expect(createCandlePricePath(bar)).toEqual(createCandlePricePath({ ...bar }));
  }
  const rising = createCandlePricePath({ t: 0, o: 100, h: 110, l: 95, c: 105 });
  expect(rising.indexOf(95)).toBeLessThan(rising.indexOf(110));
});

it('the prices after the open are divided among price updates, and there are never more updates than prices', () => {
  // The opening 1 is left out, so the ticks cover 2 to 3 and 4 to 5.
  expect(splitPathIntoTicks([1, 2, 3, 4, 5], 2)).toMatchObject([
    { p: 3, hi: 3, lo: 2, f: 0.5 },
    { p: 5, hi: 5, lo: 4, f: 1 },
  ]);
  // Only two prices follow the open, so 67 requested ticks become two.
  expect(splitPathIntoTicks([1, 2, 3], 67).map(({ p }) => p)).toEqual([2, 3]);
});

it('a price jump beyond an order and its stop loss fills both at the price after the jump', () => {
  const account = new PaperAccount(createPaperRecord(1000));
  account.place({ key: 'k', side: 'buy', type: 'limit', qty: 1, price: 95, sl: 92, mkt: 100 });
  // The second move starts at 80, already below the stop at 92, so the stop fills at 80 too.
  const fills = [...processPriceMove(account, 'k', 80, 80, 0), ...processPriceMove(account, 'k', 80, 99, 0)];
  expect(fills.map(({ price }) => price)).toEqual([80, 80]);
});

it('orders that could not be paid for are returned with the fills', () => {
  const account = new PaperAccount(createPaperRecord(100));
  // Buying at 95 leaves too little of the 100 for the orders at 90 and 80.
  for (const price of [95, 90, 80]) account.place({ key: 'k', side: 'buy', type: 'limit', qty: 1, price, mkt: 100 });
  const fills = processPriceMove(account, 'k', 100, 70, 0);
  expect([fills.length, fills.unpaid]).toEqual([
    1,
    [expect.stringContaining('нужно 90,09'), expect.stringContaining('нужно 80,08')],
  ]);
});

// The liquidation price, 95 * 0.905 = 85.975, lies below the stop at 92 but above the one at 80,
// so a falling price reaches it between them.
it.each([
  ['its stop, made on the way', { sl: 92 }, [95, 92]],
  ['the liquidation before a stop beyond it', { sl: 80 }, [95, 95 * 0.905]],
])('a falling price fills an order and then %s', (_, brackets, prices) => {
  const account = new PaperAccount(createPaperRecord(1000, { lev: 10 }));
  account.place({ key: 'k', side: 'buy', type: 'limit', qty: 1, price: 95, mkt: 100, ...brackets });
  expect(processPriceMove(account, 'k', 100, 70, 0).map(({ price }) => price)).toEqual(
    prices.map((price) => expect.closeTo(price)),
  );
});
