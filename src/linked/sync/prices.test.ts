import { afterEach, expect, test, vi } from 'vitest';
import { candles } from '../../market/candles';
import { day, linked, move, whole } from '../fixture';
import { dayCloses } from './prices';

afterEach(() => void vi.useRealTimers());

test('candles that never come hold a reading up for a minute at most', async () => {
  vi.useFakeTimers();
  const bar = { t: day(1), o: 9, h: 9, l: 9, c: 9, v: 0 };
  vi.spyOn(candles, 'range').mockImplementation(async ({ sym }) =>
    sym.startsWith('BTC') ? [bar] : new Promise<never>(() => {}),
  );
  const moves = ['ETH', 'BTC'].map((code) => move(code, day(1), code, 1));
  const closes = dayCloses(linked('okx').api, whole(day(5), {}, { moves }));
  await vi.advanceTimersByTimeAsync(60_000);
  expect([...(await closes)]).toEqual([['BTC', [bar]]]);
});
