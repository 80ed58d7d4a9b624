import { afterEach, expect, test, vi } from 'vitest';
import { HOUR } from '../../foundation/time/durations';
import { sleep } from '../../foundation/time/waiting';
import { candles } from '../../market/candles';
import {
  getNoonOfDay,
  createLinkedDiary,
  createMove,
  createSnapshot,
  createTrade,
  createFullSnapshot,
} from '../fixture';
import { fetchClosingPricesForAccountEvents, listUnheldCoinsTransferredToday } from './snapshot-prices';

afterEach(() => void vi.useRealTimers());

test('a reading waits for candles while others still arrive, and requests them again after a failure', async () => {
  vi.useFakeTimers();
  const bar = { t: getNoonOfDay(1), o: 9, h: 9, l: 9, c: 9, v: 0 };
  let asked = 0;
  vi.spyOn(candles, 'range').mockImplementation(async () => {
    if (++asked === 1) throw new Error('busy');
    await sleep(20_000);
    return [bar];
  });
  const moves = Array.from({ length: 30 }, (_, i) => createMove(`${i}`, getNoonOfDay(1), `C${i}`, 1));
  const closes = fetchClosingPricesForAccountEvents(
    createLinkedDiary('okx').api,
    createSnapshot(getNoonOfDay(5), {}, { moves }),
  );
  await vi.advanceTimersByTimeAsync(300_000);
  expect((await closes).size).toBe(30);
});

test('candles that never arrive delay a reading by a minute at most', async () => {
  vi.useFakeTimers();
  const bar = { t: getNoonOfDay(1), o: 9, h: 9, l: 9, c: 9, v: 0 };
  vi.spyOn(candles, 'range').mockImplementation(async ({ sym }) =>
    sym.startsWith('BTC') ? [bar] : new Promise<never>(() => {}),
  );
  const moves = ['ETH', 'BTC'].map((code) => createMove(code, getNoonOfDay(1), code, 1));
  const closes = fetchClosingPricesForAccountEvents(
    createLinkedDiary('okx').api,
    createFullSnapshot(getNoonOfDay(5), {}, { moves }),
  );
  await vi.advanceTimersByTimeAsync(60_000);
  expect([...(await closes)]).toEqual([['BTC', [bar]]]);
});

test('candles that end far from the current price belong to another coin and aren’t used', async () => {
  vi.useFakeTimers({ now: getNoonOfDay(5) });
  const bar = { t: getNoonOfDay(4), o: 90, h: 90, l: 90, c: 90, v: 0 };
  vi.spyOn(candles, 'range').mockResolvedValue([bar]);
  const moves = ['BTC', 'ETH'].map((code) => createMove(code, getNoonOfDay(1), code, 1));
  const closes = fetchClosingPricesForAccountEvents(
    createLinkedDiary('okx').api,
    createSnapshot(getNoonOfDay(5), { BTC: 1, ETH: 1 }, { moves }),
  );
  await vi.advanceTimersByTimeAsync(60_000);
  expect([...(await closes)]).toEqual([['BTC', [bar]]]);
});

test('closing prices are requested for every coin whose value on an earlier day is needed', async () => {
  const asked: string[] = [];
  vi.spyOn(candles, 'range').mockImplementation(async ({ sym }) => {
    asked.push(sym.replace('USDT', ''));
    return [];
  });
  const trades = [
    createTrade('1', getNoonOfDay(1), { base: 'ADA', quote: 'ETH' }),
    createTrade('2', getNoonOfDay(1), { base: 'SOL', fee: 1, feeCcy: 'OKB' }),
    createTrade('3', getNoonOfDay(5), { base: 'XRP', quote: 'ETH' }),
  ];
  const { api } = createLinkedDiary('okx');
  await fetchClosingPricesForAccountEvents(api, createSnapshot(getNoonOfDay(5), { BTC: 1 }, { trades }));
  expect(asked.splice(0)).toEqual(['ADA', 'ETH', 'OKB']);
  await fetchClosingPricesForAccountEvents(api, createFullSnapshot(getNoonOfDay(5), { BTC: 1 }, { trades }));
  expect(asked).toEqual(['ADA', 'ETH', 'OKB', 'XRP', 'BTC', 'SOL']);
});

/**
 * Returns the price at a time: it rises by one every hour from noon of day 1 to noon of day 5, which is the present.
 */
const price = (t: number): number => (Math.min(t, getNoonOfDay(5)) - getNoonOfDay(1)) / HOUR;

test.each(['Asia/Vladivostok', 'Asia/Kolkata'])(
  'in %s, a day’s closing price is the one at the device’s midnight, as in the diary',
  async (zone) => {
    vi.stubEnv('TZ', zone);
    vi.useFakeTimers({ now: getNoonOfDay(5) });
    vi.spyOn(candles, 'range').mockImplementation(async (_, tf, from, to) => {
      const length = tf === '1h' ? HOUR : HOUR / 4;
      const starts = Array.from(
        { length: (98 * HOUR) / length },
        (_, i) => Math.floor(getNoonOfDay(1) / HOUR) * HOUR + i * length,
      );
      const inside = starts.filter((t) => t >= from && t < (to ?? Infinity));
      return inside.map((t) => ({ t, o: price(t), h: price(t + length), l: price(t), c: price(t + length), v: 0 }));
    });
    const closes = await fetchClosingPricesForAccountEvents(
      createLinkedDiary('okx').api,
      createSnapshot(getNoonOfDay(5), {}, { moves: [createMove('1', getNoonOfDay(2), 'BTC', 1)] }),
    );
    vi.unstubAllEnvs();
    expect(closes.get('BTC')?.map(({ c }) => c)).toEqual([12, 36, 60, 84, 96]);
  },
);

test('a coin that was wholly withdrawn today needs a current price, and one withdrawn yesterday doesn’t', () => {
  const moves = [
    createMove('a', getNoonOfDay(3), 'ETH', -1),
    createMove('b', getNoonOfDay(2), 'SOL', -1),
    createMove('c', getNoonOfDay(3), 'BTC', -1),
  ];
  expect(
    listUnheldCoinsTransferredToday({ ex: 'binance' }, createSnapshot(getNoonOfDay(3), { BTC: 1 }, { moves })),
  ).toMatchObject([{ code: 'ETH', qty: 0, sym: 'ETHUSDT', src: 'binance' }]);
});
