// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { closed, coin, diary, op } from '../../diary/fixture';
import { SECOND } from '../../foundation/time/durations';
import { startApp } from '../fixture';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-06T12:00') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Yesterday is closed, and nobody has been asked for a price since the start. */
async function noon() {
  const doc = diary({
    ops: ['BTC', 'AAPL'].map((asset) => op('2024-03-04', 'deposit', { asset, qty: 1, price: 150 })),
    days: [closed('2024-03-05', { BTC: 50_000, AAPL: 190 })],
  });
  doc.assets.push(coin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', sym: null }));
  Object.assign(doc.settings, { fxMode: 'cbr', curList: ['USD'] });
  const started = await startApp(doc);
  started.app.refreshLive();
  return started;
}

it('today’s change waits until everything that was held at midnight has a price of now', async () => {
  const { app } = await noon();
  expect(app.catchingUp).toBe(true);
  const { tv } = await import('../../market/shares/tv');
  const late = await tv.quotes([]);
  vi.mocked(tv.quotes).mockImplementationOnce(async () => {
    await new Promise((done) => {
      setTimeout(done, 8 * SECOND);
    });
    return late;
  });
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(6 * SECOND);
  expect([app.prices['BTC']?.p, app.prices['AAPL']?.p, app.catchingUp]).toEqual([50_000, undefined, true]);
  await vi.advanceTimersByTimeAsync(3 * SECOND);
  expect([app.prices['AAPL']?.p, app.catchingUp]).toEqual([200, false]);
});

it('but not for a silent market', async () => {
  const { app, market } = await noon();
  market.reachable = false;
  const { tv } = await import('../../market/shares/tv');
  vi.mocked(tv.quotes).mockImplementation(() => new Promise(() => {}));
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(20 * SECOND);
  expect(app.catchingUp).toBe(false);
});
