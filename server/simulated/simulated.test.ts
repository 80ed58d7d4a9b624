/*
 * Runs the app's own market modules against the simulated services and checks that their answers
 * agree with each other. The app's request methods are replaced, so a call from a module goes to
 * `market` in the same process, and its response comes back through the same parsing as a real
 * one. The tests share one market and one frozen clock, which is set before the market is created.
 * A test that moves the clock must set it back to `NOW`, because the expected dates, prices and
 * candle counts below are worked out for that moment.
 */
import { describe, expect, test, vi } from 'vitest';
import { DAY, HOUR } from '../../src/foundation/time/durations';
import { net } from '../../src/foundation/net';
import { createExchangeAdapters } from '../../src/market/exchanges/adapters';
import { EXCHANGE_LIST, getExchangePairSymbol } from '../../src/market/exchanges/exchanges';
import { cb } from '../../src/market/rates/cb';
import { cbr } from '../../src/market/rates/cbr';
import { currency } from '../../src/market/currency';
import { earn } from '../../src/market/rates/earn';
import { tv } from '../../src/market/shares/tv';
import { yahoo } from '../../src/market/shares/yahoo';
import { createJsonFetcher } from '../market/json-fetcher';
import { withTimeout } from '../../src/foundation/time/waiting';
import { createSimulatedMarket } from './index';
import { PriceGenerator } from './price-generator';

/**
 * A Wednesday afternoon, 23 December 2026 (months count from 0). By the simulated trading hours
 * New York has been open since 14:30 UTC and London closes at 16:30, so daily candles of shares
 * are still running.
 */
const NOW = Date.UTC(2026, 11, 23, 15, 42, 7);

// Only `Date` stands still. Timers stay real, so the time limits on requests can still run out.
vi.useFakeTimers({ now: NOW, toFake: ['Date'] });
const market = createSimulatedMarket();

// Requests of the app's own modules are answered by the simulated services.
vi.spyOn(net, 'request').mockImplementation(async (method, url, said = {}, body) => {
  // `ServiceRequest` promises header names in lower case, so they are converted here. Methods
  // other than POST are passed on as GET.
  const asking = market({
    method: method === 'POST' ? 'POST' : 'GET',
    url: url ?? '',
    headers: Object.fromEntries(Object.entries(said).map(([name, value]) => [name.toLowerCase(), value])),
    body: body ?? '',
  });
  // A service that never responds must end in an error after a second; otherwise a test of the
  // silent bank would hang.
  const { status, body: text } = await withTimeout(asking, 1000);
  return { status, text: text.toString() };
});
vi.spyOn(net, 'json').mockImplementation(async (url) => createJsonFetcher(market)(url, 1000));
// Calls `net.request` through the object, so it reaches the replacement above. An empty response
// makes `JSON.parse` throw.
vi.spyOn(net, 'requestJson').mockImplementation(async (...request) =>
  JSON.parse((await net.request(...request)).text ?? ''),
);

describe('a price path', () => {
  const path = new PriceGenerator('TEST', { price: 100, swing: 0.03 });

  test.each([
    ['seconds make a minute', 1000, 60],
    ['minutes make an hour', 60_000, 60],
    ['hours make a day', HOUR, 24],
  ])('%s', (_name, part, count) => {
    // Midnight (UTC) five days before, so even the longest case, a full day, lies wholly in the
    // past.
    const start = Math.floor(NOW / DAY) * DAY - 5 * DAY;
    const whole = path.bar(start, start + part * count);
    const parts = Array.from({ length: count }, (_, i) => path.bar(start + i * part, start + (i + 1) * part));
    expect(parts[0]?.o).toBe(whole.o);
    expect(parts.at(-1)?.c).toBe(whole.c);
    expect(Math.max(...parts.map(({ h }) => h))).toBe(whole.h);
    expect(Math.min(...parts.map(({ l }) => l))).toBe(whole.l);
    // Volumes are sums of fractions, so rounding may differ slightly. Prices must match exactly.
    expect(parts.reduce((sum, { v }) => sum + v, 0)).toBeCloseTo(whole.v, 3);
    for (const { o, h, l, c } of parts) {
      expect(h).toBeGreaterThanOrEqual(Math.max(o, c));
      expect(l).toBeLessThanOrEqual(Math.min(o, c));
    }
    // `slice(1)` shifts the index by one: `parts[i]` is the candle before the one whose open is
    // compared.
    parts.slice(1).forEach(({ o }, i) => expect(o).toBe(parts[i]?.c));
  });

  test('comes out the same in another process', () => {
    // `path` has already answered other calls and the new generator none, so equal prices show
    // that earlier calls leave no trace in the result.
    expect(new PriceGenerator('TEST', { price: 100, swing: 0.03 }).at(NOW)).toBe(path.at(NOW));
  });
});

describe.each(EXCHANGE_LIST.map(([ex]) => ex))('%s', (ex) => {
  const adapter = createExchangeAdapters(createJsonFetcher(market))[ex];
  const symbol = getExchangePairSymbol(ex, 'BTC');

  test('its ticker, its list and its candles have the same price', async () => {
    const { p, open } = await adapter.ticker(symbol);
    const listed = (await adapter.symbols()).find(({ sym }) => sym === symbol);
    expect(listed?.p).toBe(p);

    // The period starts at 14:52:07, so the candles opening from 14:53 to 15:42 make exactly 50.
    // The last is still open, so its close is the current price.
    const minutes = await adapter.klines(symbol, '1m', NOW - 50 * 60_000, NOW);
    expect(minutes.length).toBeGreaterThanOrEqual(50);
    expect(minutes.at(-1)?.c).toBe(p);
    const days = await adapter.klines(symbol, '1D', NOW - 3 * DAY, NOW);
    expect(days.at(-1)?.c).toBe(p);
    // Holds for days that begin at 16:00 UTC as well: such a day is 23 hours and 42 minutes old at
    // `NOW`.
    expect(NOW - (days.at(-1)?.t ?? 0)).toBeLessThan(DAY);
    // A missing `open` counts as 0, which makes the quotient infinite and fails the test.
    expect(Math.abs(p / (open ?? 0) - 1)).toBeLessThan(0.3);
  });

  test('refuses a pair that it does not list', async () => {
    await expect(adapter.ticker(getExchangePairSymbol(ex, 'NOSUCH'))).rejects.toThrow(Error);
  });
});

/** The currencies whose simulated central banks fail: one returns an error page, the other never responds. */
const UNSERVED = ['TJS', 'AZN'];

test.each(UNSERVED)('%s is counted by the market’s closes while its bank is down', async (code) => {
  expect(await cb.today(code)).toMatchObject({ src: 'yahoo', value: expect.any(Number) });
  await expect(cb.onDate(code, '2026-12-21')).rejects.toThrow(Error);
  // 14 and 21 December are both Mondays, so the period has six weekdays.
  expect((await cb.history(code, '2026-12-14', '2026-12-21')).length).toBeGreaterThan(4);
});

test.each(currency.FIATS.flatMap(({ code, cb: provider }) => (UNSERVED.includes(code) ? [] : [[code, provider]])))(
  '%s has an official rate from %s',
  async (code, provider) => {
    const today = await cb.today(code);
    // It is afternoon, so many banks have already published the rate for the next day.
    expect(today).toMatchObject({ src: provider, date: expect.stringMatching(/^2026-12-2[34]$/) });
    // A Sunday, for which a rate must be found all the same.
    const sunday = await cb.onDate(code, '2026-12-20');
    expect(Math.abs(sunday.value / today.value - 1)).toBeLessThan(0.1);
  },
);

test('the Bank of Russia has a series, its mirror the same figures', async () => {
  const quote = await cbr.quote();
  expect(quote.date).toBe('2026-12-24');
  expect(quote.hist?.length).toBeGreaterThan(25);
  expect(await cbr.onDate('2026-12-22')).toBe(quote.hist?.find(({ d }) => d === '2026-12-22')?.v);
});

test('TradingView finds and quotes what the app starts with', async () => {
  const tickers = [
    'TVC:NI225',
    'NASDAQ:NDX',
    'SP:SPX',
    'TVC:DXY',
    'KRAKEN:USDTUSD',
    'NASDAQ:AAPL',
    'FX_IDC:EURUSD',
    'BINANCE:BTCUSDT',
  ];
  const quotes = await tv.quotes([...tickers, 'NASDAQ:NOSUCH']);
  // The unknown ticker must be left out without spoiling the others. Both lists are sorted because
  // the order doesn't matter.
  expect(Object.keys(quotes).toSorted()).toEqual(tickers.toSorted());
  for (const { p, ch, cur } of Object.values(quotes)) {
    expect(p).toBeGreaterThan(0);
    expect(Math.abs(ch ?? 1)).toBeLessThan(0.3);
    expect(cur).toMatch(/^[A-Z]{3,4}$/);
  }
  expect((await tv.search('aapl'))[0]).toMatchObject({ tv: 'NASDAQ:AAPL', symbol: 'AAPL', logo: 'apple', cur: 'USD' });
  expect((await tv.search('BTCUSDT'))[0]).toMatchObject({ logo: 'crypto/XTVCBTC', type: 'spot' });
});

test('Yahoo Finance has the same price as TradingView, and its history ends with it', async () => {
  const quote = await yahoo.quote('^GSPC');
  expect(quote.p).toBe((await tv.quotes(['SP:SPX']))['SP:SPX']?.p);
  expect((await yahoo.history('^GSPC', '5m', NOW - 2 * DAY)).at(-1)?.[4]).toBe(quote.p);
  const days = await yahoo.history('AAPL', '1D', NOW - 14 * DAY);
  // The session of 9 December opened at 14:30, before the period starts at 15:42. That leaves the
  // weekdays from the 10th to the 23rd, which are ten.
  expect(days).toHaveLength(10);
});

test('Earn offers products for the coins that people hold', async () => {
  const products = await earn.mexc();
  expect(earn.forCoin(products, 'BTC').length).toBeGreaterThan(0);
  for (const { apr, flex, days } of products) {
    expect(apr).toBeGreaterThan(0);
    expect(flex).toBe(days === 0);
  }
});

test('a split share counts in new units from its day on, its past as well', async () => {
  const split = Date.UTC(2026, 10, 16);
  const history = async (now: number) => {
    vi.setSystemTime(now);
    return yahoo.history('NFLX', '1D', split - 5 * DAY);
  };
  const before = await history(split - DAY);
  const after = await history(split + DAY);
  // Both histories begin with the same day. Seen from before the split its open is ten times as
  // high, as one old share became ten new ones.
  expect((before[0]?.[1] ?? 0) / (after[0]?.[1] ?? 0)).toBeCloseTo(10);
  expect([before.splits, after.splits]).toEqual([undefined, [[split, 10]]]);
  vi.setSystemTime(NOW);
});
