/** Candles that are stored on the device and can be used offline, and the candles of the portfolio's value. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';

declare const QZ: Required<Namespace>;
const DAY = 86_400_000;

/**
 * Opens the stored diary. If it is empty, adds a deposit of 50,000 USDT twenty days ago, and a purchase of half a
 * bitcoin one day later.
 */
async function holding(page: Page): Promise<void> {
  await page.evaluate(async (day) => {
    await QZ.store.open();
    const doc = QZ.engine.set(QZ.store.load() ?? QZ.engine.newDb());
    if (doc.ops.length > 0) return;
    const on = (days: number): string => QZ.util.isoDate(new Date(Date.now() - days * day));
    QZ.engine.ensureBuiltin('USDT');
    QZ.engine.addAsset({
      id: 'BTC',
      ticker: 'BTC',
      name: 'Bitcoin',
      sym: 'BTCUSDT',
      cat: QZ.engine.FUND,
      kind: 'market',
    });
    QZ.engine.addOp({ d: on(20), type: 'deposit', asset: 'USDT', qty: 50_000, price: 1 });
    QZ.engine.addOp({ d: on(19), type: 'buy', asset: 'BTC', qty: 0.5, price: 90_000, fund: 'USDT' });
    QZ.store.saveNow();
  }, DAY);
}

test('candles stay on the device: after a restart a chart needs no network', async () => {
  // The diary has no default instruments, because their candles would fill the small storage of the simulated host.
  const diary = { schema: 3, settings: { quotes: [], quotes115: true, quotes360: true } };
  const page = await openInBrowser({
    host: 'android',
    storage: { 'host:qz-diary.json': diary },
    expected: /ERR_INTERNET_DISCONNECTED|Failed to load resource/,
  });
  await holding(page);
  const stored = await page.evaluate(async () => {
    // A synchronisation that began before the coin was added may still be running.
    await QZ.candles.sync();
    await QZ.candles.sync({ only: 'aggregate:BTCUSDT', force: true });
    QZ.candles.flush(true);
    return QZ.candles.stats();
  });
  expect(stored).toMatchObject({ err: null, saveErr: null });

  await page.reload();
  await holding(page);
  await page.context().setOffline(true);
  const drawn = await page.evaluate(async (day) => {
    const bitcoin = QZ.candles.instrument('binance', 'BTCUSDT');
    const hours = await QZ.candles.range(bitcoin, '1h', Date.now() - 30 * day);
    return { hours: hours.length, weeks: QZ.candles.rangeCached(bitcoin, '1W', Date.now() - 365 * day).length };
  }, DAY);
  expect(drawn.hours).toBeGreaterThan(700);
  expect(drawn.weeks).toBeGreaterThan(50);
});

test('the portfolio has candles of every timeframe from its first day to this moment', async () => {
  const page = await openInBrowser();
  await holding(page);
  const lengths = await page.evaluate(async (day) => {
    const counted: Record<string, number> = {};
    // On a busy machine the candles may take longer than a chart waits, so they are requested again.
    const ask = (...wanted: Parameters<typeof QZ.series.portfolio>): ReturnType<typeof QZ.series.portfolio> =>
      QZ.series.portfolio(...wanted).catch((error: Error) => {
        if (error.message !== 'timeout') throw error;
        return ask(...wanted);
      });
    for (const tf of QZ.series.TF_LIST) {
      const asked = Date.now();
      const list = await ask(tf, QZ.series.TF[tf].fine ? asked - day / 4 : null);
      // The last candle must be the running one, unless its time ended while the candles were loading.
      const ended = QZ.series.align(Date.now(), tf) > asked;
      if (ended || list.at(-1)?.live) counted[tf] = list.length;
    }
    return counted;
  }, DAY);
  expect(lengths).toMatchObject({ '1D': 21 });
  expect(lengths['4h']).toBeGreaterThan(20 * 6);
  expect(lengths['1h']).toBeGreaterThan(20 * 24);
  expect(lengths['1m']).toBeGreaterThanOrEqual(360);
  expect(lengths['15m']).toBeGreaterThanOrEqual(24);
});
