import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import { getStartOfDay } from '../../foundation/time/days';
import { HOUR } from '../../foundation/time/durations';
import { candleArchive } from '../../market/archive/device-archive';
import { ex } from '../../market/ex';
import { getFiatDollarPriceOnDay, getPriceOnDayOrLatest } from './market-price';
import { fetchAssetPriceInCurrency } from './fiat-deposit';
import { prefetchPastClosingPrice, isAssetPriceOnDayKnown, fetchPastClosingPriceNow } from './past-price';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-08-10T12:00') });
  engine.set(
    createDiary({
      ops: [createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 1, price: 50_000 })],
      days: [createClosedDay('2024-03-05', { BTC: 60_000 }), createClosedDay('2024-08-09', { BTC: 55_000, ETH: 2500 })],
    }),
  );
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const candle = (t: number, c: number) => ({ t, o: c, h: c, l: c, c, v: 1 });

it('a coin that wasn’t held yet gets the market’s closing price of the requested day', async () => {
  const t = getStartOfDay('2024-03-05');
  const asked = vi.spyOn(ex, 'klinesRange').mockResolvedValue([3400, 3500].map((c) => candle(t, c)));
  expect([getPriceOnDayOrLatest('2024-03-05', 'ETH'), isAssetPriceOnDayKnown('ETH', '2024-03-05')]).toEqual([
    2500,
    false,
  ]);
  expect(
    await Promise.all([prefetchPastClosingPrice('ETH', '2024-03-05'), prefetchPastClosingPrice('ETH', '2024-03-05')]),
  ).toEqual([true, false]);
  expect([getPriceOnDayOrLatest('2024-03-05', 'ETH'), isAssetPriceOnDayKnown('ETH', '2024-03-05')]).toEqual([
    3500,
    true,
  ]);

  // The diary itself has the closing price of a held coin.
  expect(await prefetchPastClosingPrice('BTC', '2024-03-05')).toBe(false);
  expect([getPriceOnDayOrLatest('2024-03-05', 'BTC'), isAssetPriceOnDayKnown('BTC', '2024-03-05')]).toEqual([
    60_000,
    true,
  ]);
  expect(asked).toHaveBeenCalledTimes(1);
});

it('in a time zone offset by half an hour, the closing price is the one at local midnight', async () => {
  vi.stubEnv('TZ', 'Asia/Kolkata');
  const end = new Date('2024-07-06T00:00').getTime();
  vi.spyOn(ex, 'klinesRange').mockImplementation(async (_market, tf, _from, to) => {
    const length = tf === '15m' ? HOUR / 4 : HOUR;
    const t = Math.floor(end / length) * length;
    return [candle(t - length, 3400), candle(t, 3500)].filter((one) => one.t < (to ?? 0));
  });
  await prefetchPastClosingPrice('ETH', '2024-07-05');
  expect(getPriceOnDayOrLatest('2024-07-05', 'ETH')).toBe(3400);
  vi.unstubAllEnvs();
});

it('a request for the price of a past day waits for a slow market', async () => {
  const day = '2024-03-06';
  engine.set(createDiary({ days: [createClosedDay(day, {}, { fx: 80 })] }));
  vi.spyOn(ex, 'klinesRange').mockImplementation(async (_market, _tf, t = 0) => {
    await new Promise((done) => setTimeout(done, 5000));
    return [candle(t, 3400)];
  });
  void prefetchPastClosingPrice('ETH', day);
  const rate = fetchAssetPriceInCurrency('ETH', 'RUB', day);
  const answered = fetchPastClosingPriceNow('ETH', day).then(() => getPriceOnDayOrLatest(day, 'ETH'));
  await vi.advanceTimersByTimeAsync(5000);
  expect([await answered, await rate]).toEqual([3400, 3400 * 80]);
});

it('a market that didn’t respond is asked again after a minute', async () => {
  const asked = vi.spyOn(ex, 'klinesRange').mockRejectedValue(new Error('silent'));
  expect([
    await prefetchPastClosingPrice('ETH', '2024-04-01'),
    await prefetchPastClosingPrice('ETH', '2024-04-01'),
  ]).toEqual([false, false]);
  vi.advanceTimersByTime(60_000);
  await prefetchPastClosingPrice('ETH', '2024-04-01');
  expect(asked).toHaveBeenCalledTimes(2);
});

it('a price that the user requests is fetched again, even if the form’s own request failed or is still running', async () => {
  const asked = vi.spyOn(ex, 'klinesRange').mockImplementation(async (_market, _tf, t = 0) => [candle(t, 3400)]);
  for (const day of ['2024-04-02', '2024-04-03']) {
    asked.mockClear().mockImplementationOnce(async () => {
      await new Promise((done) => setTimeout(done, 1000));
      throw new Error('silent');
    });
    const found = prefetchPastClosingPrice('ETH', day);
    if (day === '2024-04-02') await vi.advanceTimersByTimeAsync(1000);
    const pressedTwice = Promise.all([fetchPastClosingPriceNow('ETH', day), fetchPastClosingPriceNow('ETH', day)]);
    await vi.advanceTimersByTimeAsync(1000);
    await pressedTwice;
    expect([await found, getPriceOnDayOrLatest(day, 'ETH'), asked.mock.calls.length]).toEqual([false, 3400, 2]);
  }
});

it('a stock’s past price is the one before its split at that day’s exchange rate, and the dollar has that day’s rate too', async () => {
  const day = '2024-03-05';
  const doc = createDiary({ days: [createClosedDay(day, {}, { fx: 80, fxBuy: 81 })] });
  doc.assets.push(createCoin('SBER', { source: 'tv', tv: 'MOEX:SBER', cur: 'RUB', sym: null }));
  engine.set(doc);
  candleArchive.mergeRows('tv:MOEX:SBER', '1D', [[Date.parse(day), 24, 24, 24, 24]]);
  Object.assign(candleArchive.getSeries('tv:MOEX:SBER', '1D'), {
    sync: Date.now(),
    splits: [[Date.parse('2024-07-01'), 10]],
  });
  expect(await prefetchPastClosingPrice('SBER', day)).toBe(true);
  expect(getPriceOnDayOrLatest(day, 'SBER')).toBe(3);
  // Exchangers sell a dollar for 81 rubles. The stock itself is quoted in rubles.
  const inRubles = ['USDT', 'SBER'].map((id) => fetchAssetPriceInCurrency(id, 'RUB', day));
  expect(await Promise.all(inRubles)).toEqual([81, 240]);
});

it('the past price of the first stock in a currency uses that day’s exchange rate, even if no closed day has stored it', async () => {
  const day = '2024-03-07';
  const doc = createDiary({ days: [createClosedDay(day, {})] });
  Object.assign(doc.settings, { curList: ['USD', 'GBP'], fiats: { GBP: { src: 'manual', manual: 0.8 } } });
  doc.assets.push(createCoin('SHEL', { source: 'tv', tv: 'LSE:SHEL', cur: 'GBX', sym: null }));
  engine.set(doc);
  candleArchive.mergeRows('tv:LSE:SHEL', '1D', [[Date.parse(day), 2400, 2400, 2400, 2400]]);
  Object.assign(candleArchive.getSeries('tv:LSE:SHEL', '1D'), { sync: Date.now(), splits: [] });
  expect([await prefetchPastClosingPrice('SHEL', day), getPriceOnDayOrLatest(day, 'SHEL')]).toEqual([true, 30]);
  // The user corrects the rate that he has entered.
  engine.setFiatCfg('GBP', { manual: 0.5 });
  expect([await prefetchPastClosingPrice('SHEL', day), getPriceOnDayOrLatest(day, 'SHEL')]).toEqual([true, 48]);
});

it('the past dollar price of a currency is its exchange rate of that day, also before the currency is held', async () => {
  const day = '2024-03-05';
  const doc = createDiary({ days: [createClosedDay(day, {}, { fxs: { KZT: 500 } })] });
  Object.assign(doc.settings, { curList: ['USD', 'KZT'], fiats: { KZT: { src: 'manual', manual: 480 } } });
  engine.set(doc);
  const tenge = createCoin('KZT', { source: 'tv', tv: 'FX_IDC:KZTUSD', cur: 'USD', sym: null });
  for (const asked of [day, '2024-03-04']) await prefetchPastClosingPrice(tenge, asked);
  expect([day, '2024-03-04'].map((asked) => getFiatDollarPriceOnDay(asked, tenge))).toEqual([1 / 500, 1 / 480]);
  doc.assets.push(tenge);
  engine.rebuild();
  expect([getFiatDollarPriceOnDay(day, tenge), getPriceOnDayOrLatest(day, 'KZT')]).toEqual([1 / 500, 1 / 500]);
  expect(getFiatDollarPriceOnDay(day, createCoin('BTC'))).toBeNull();
});
