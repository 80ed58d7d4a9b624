/**
 * These tests request prices and candles by market key from a simulated market that responds in each exchange's own
 * format.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { createJsonFetcher } from '../../server/market/json-fetcher';
import { createSimulatedMarket } from '../../server/simulated';
import { engine } from '../diary/engine';
import { DAY, HOUR } from '../foundation/time/durations';
import { net } from '../foundation/net';
import { cb } from './rates/cb';
import { fetchLatestTrades } from './events/spot-trades';
import { ex } from './ex';
import { EXCHANGE_LIST, getExchangePairSymbol } from './exchanges/exchanges';
import { getFixedTimeframeLengthMs } from './bars/intervals';
import { type ExchangeTimeframe, getCandleStart } from './bars/timeframes';
import { tv } from './shares/tv';
import type { Timeframe } from './types';
import { yahoo } from './shares/yahoo';

const NOW = Date.UTC(2026, 11, 23, 15, 42, 7);

beforeAll(() => {
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] });
  const market = createSimulatedMarket();
  const ask = createJsonFetcher(market);
  const send = async (method = 'GET', url = '', said: Record<string, string> = {}, body = '') => {
    const headers = Object.fromEntries(Object.entries(said).map(([name, value]) => [name.toLowerCase(), value]));
    const answer = await market({ method: method === 'POST' ? 'POST' : 'GET', url, headers, body });
    return { status: answer.status, text: answer.body.toString() };
  };
  vi.spyOn(net, 'request').mockImplementation((method, url, headers, body) => send(method, url, headers, body));
  vi.spyOn(net, 'requestJson').mockImplementation(async (method, url, headers, body) =>
    JSON.parse((await send(method, url, headers, body)).text),
  );
  vi.spyOn(net, 'json').mockImplementation((url, timeoutMs = 1000) => ask(url, timeoutMs));
});

function gaps(tf: Timeframe, times: readonly number[]): number {
  const step = getFixedTimeframeLengthMs(tf) ?? 0;
  return times.slice(1).filter((t, i) => t - (times[i] ?? t) !== step).length;
}

describe.each(EXCHANGE_LIST.map(([id]) => [id] as const))('%s', (id) => {
  const key = ex.key(id, getExchangePairSymbol(id, 'BTC'));

  it('returns quotes, pairs and a long range of candles without gaps', async () => {
    const { p, open, ch24 } = await ex.ticker24(key);
    expect(await ex.price(key)).toBe(p);
    expect(ch24).toBeCloseTo(p / (open ?? 0) - 1, 3);
    const pairs = await ex.symbols(id);
    expect(pairs.find(({ base }) => base.toUpperCase() === 'BTC')?.p).toBe(p);

    // The range needs more than one page from every exchange except HTX, which offers only its latest 2000 candles. The
    // range isn't longer than that.
    const from = getCandleStart(NOW - 1800 * 3_600_000, '1h');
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

  it('is computed from all exchanges, without the one that uses the ticker for another coin', async () => {
    const quote = await ex.ticker24(key);
    expect(quote).toMatchObject({ count: 9, excluded: [], failures: [] });
    await ex.price('aggregate:LUNAUSDT');
    expect(ex.aggregateInfo('LUNAUSDT')?.excluded).toEqual(['bitget']);
    expect((await ex.symbols('aggregate')).find(({ sym }) => sym === 'BTCUSDT')?.venues).toHaveLength(9);
  });

  it('has the same price for a renamed coin under both tickers, and none for the ticker of a single exchange', async () => {
    const renamed = (await ex.symbols('aggregate')).filter(({ base }) => /^TON$|GRAM/.test(base));
    expect(renamed.map(({ base, venues }) => [base, venues?.length])).toEqual([
      ['TON', 9],
      ['GRAM', 9],
    ]);
    expect(await ex.price('aggregate:TONUSDT')).toBe(await ex.price('aggregate:GRAMUSDT'));
  });

  const counts: Record<ExchangeTimeframe, number> = {
    '1m': 3000,
    '5m': 1000,
    '15m': 1000,
    '30m': 500,
    '1h': 2500,
    '4h': 800,
    '1D': 700,
    '1W': 100,
  };
  it.each(Object.keys(counts) as ExchangeTimeframe[])('has candles of %s without gaps', async (tf) => {
    const count = counts[tf];
    const from = getCandleStart(NOW, tf) - (count - 1) * (getFixedTimeframeLengthMs(tf) ?? 0);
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

it.each<[exchange: 'bitget' | 'bingx', Timeframe, count: number]>([
  ['bitget', '1D', 900],
  ['bitget', '1W', 250],
  ['bingx', '1D', 30],
])('%s has candles of %s that begin at midnight UTC, however far back', async (id, tf, count) => {
  const from = getCandleStart(NOW, tf) - (count - 1) * (getFixedTimeframeLengthMs(tf) ?? 0);
  const times = (await ex.klinesRange(ex.key(id, getExchangePairSymbol(id, 'BTC')), tf, from)).map(({ t }) => t);
  expect([times.length, times[0], gaps(tf, times)]).toEqual([count, from, 0]);
});

it('a coin that no exchange lists gives a different error than a failed connection', async () => {
  const refusal = { code: 'bad_symbol', message: 'Нет доступных сопоставимых котировок' };
  await expect(ex.klinesRange('aggregate:NOSUCHUSDT', '1h', NOW - DAY)).rejects.toMatchObject(refusal);
});

it('trades of MEXC, which have no ids, have times in milliseconds', async () => {
  const { events } = await fetchLatestTrades({ ex: 'mexc', sym: 'BTCUSDT' });
  expect(events.reduce((fills, { n = 1 }) => fills + n, 0)).toBe(1000);
  expect(events.some(({ t }) => t % 1000 !== 0)).toBe(true);
});

it.each(['1D', '1W'] as const)('a candle of %s from Yahoo Finance keeps its time when it is finished', async (tf) => {
  const start = getCandleStart(NOW, tf);
  const bars = async (now: number) => {
    vi.setSystemTime(now);
    const rows = await yahoo.history('AAPL', tf, start, start + (getFixedTimeframeLengthMs(tf) ?? 0));
    vi.setSystemTime(NOW);
    return rows;
  };
  const [running, later, finished] = [await bars(NOW), await bars(NOW + HOUR), await bars(NOW + 7 * DAY)];
  const whole = [[start, finished[0]?.[1]]];
  for (const rows of [running, later, finished]) expect(rows.map(([t, o]) => [t, o])).toEqual(whole);
  expect(running[0]?.[4]).toBe((await yahoo.quote('AAPL')).p);
});

it('prices of a London stock are in pence', async () => {
  const { 'LSE:SHEL': share } = await tv.quotes(['LSE:SHEL']);
  vi.spyOn(engine, 'rate').mockImplementation((code) => (code === 'GBP' ? 0.8 : null));
  expect([share?.cur, tv.toUsd(share)]).toEqual(['GBX', expect.closeTo((share?.p ?? 0) / 80)]);
  expect((await yahoo.quote('SHEL.L')).cur).toBe('GBX');
});

it('the exchange rate of the Armenian dram comes from Armenia’s central bank', async () => {
  expect(await cb.today('AMD')).toMatchObject({ src: 'cba', date: '2026-12-24' });
});
