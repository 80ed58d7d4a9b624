/** The whole way from a market key to prices and candles, over a market that speaks each exchange's own language. */
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { askOver } from '../../server/market/ask';
import { simulatedMarket } from '../../server/simulated';
import { net } from '../foundation/net';
import { ex } from './ex';
import { LIST, symFor } from './exchanges/exchanges';
import { intervalMs } from './bars/intervals';
import { align } from './bars/timeframes';
import type { Timeframe } from './types';

const NOW = Date.UTC(2026, 11, 23, 15, 42, 7);

beforeAll(() => {
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] });
  const ask = askOver(simulatedMarket());
  vi.spyOn(net, 'json').mockImplementation((url, timeoutMs = 1000) => ask(url, timeoutMs));
});

function gaps(tf: Timeframe, times: readonly number[]): number {
  const step = intervalMs(tf) ?? 0;
  return times.slice(1).filter((t, i) => t - (times[i] ?? t) !== step).length;
}

describe.each(LIST.map(([id]) => [id] as const))('%s', (id) => {
  const key = ex.key(id, symFor(id, 'BTC'));

  it('quotes, lists its pairs and gives long ranges without a hole', async () => {
    const { p, open, ch24 } = await ex.ticker24(key);
    expect(await ex.price(key)).toBe(p);
    expect(ch24).toBeCloseTo(p / (open ?? 0) - 1, 3);
    const pairs = await ex.symbols(id);
    expect(pairs.find(({ base }) => base.toUpperCase() === 'BTC')?.p).toBe(p);

    // More than one page of each exchange, and no further back than the shortest memory.
    const from = align(NOW - 1800 * 3_600_000, '1h');
    const candles = await ex.klinesRange(key, '1h', from, NOW);
    expect([
      candles.length,
      candles[0]?.t,
      candles.at(-1)?.c,
      gaps(
        '1h',
        candles.map(({ t }) => t),
      ),
    ]).toEqual([1801, from, p, 0]);
  });
});

describe('the average', () => {
  const key = 'aggregate:BTCUSDT';

  it('is made of all exchanges and leaves out the one where the ticker belongs to another coin', async () => {
    const quote = await ex.ticker24(key);
    expect(quote).toMatchObject({ count: 9, excluded: [], failures: [] });
    await ex.price('aggregate:LUNAUSDT');
    expect(ex.aggregateInfo('LUNAUSDT')?.excluded).toEqual(['bitget']);
    expect((await ex.symbols('aggregate')).find(({ sym }) => sym === 'BTCUSDT')?.venues).toHaveLength(9);
  });

  it.each<[Timeframe, number]>([
    ['1m', 3000],
    ['5m', 1000],
    ['15m', 1000],
    ['30m', 500],
    ['1h', 2500],
    ['4h', 800],
    ['1D', 700],
    ['1W', 100],
  ])('has candles of %s without a hole', async (tf, count) => {
    const from = align(NOW, tf) - (count - 1) * (intervalMs(tf) ?? 0);
    const candles = await ex.klinesRange(key, tf, from);
    expect([
      candles.length,
      candles[0]?.t,
      gaps(
        tf,
        candles.map(({ t }) => t),
      ),
      candles.partial,
    ]).toEqual([count, from, 0, undefined]);
    expect(candles.every(({ sources = 0 }) => sources >= 3)).toBe(true);
    expect(candles.at(-1)?.c).toBeCloseTo(await ex.price(key), -2);
  });
});
