/*
 * Tests how the cache gathers, reuses and refuses requests, on a fake clock and without a network.
 * Each test builds its own cache through `screener`, so neither prices nor client limits carry
 * over. `ask` sends a request, moves the clock and flattens the answer into a status followed by
 * one text per price.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createScreenerRequestBody } from '../../src/market/shares/screener';
import type { DataSourceRequest } from '../data-sources/source';
import { StockPriceCache } from './stock-price-cache';

const SHARES = 'https://scanner.tradingview.com/global/scan';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Creates a stock price cache with a simulated screener as its data source. The screener knows every ticker except
 * "X:NONE", and fails for a ticker without an exchange. `asked` contains the tickers of each request to it.
 */
function screener() {
  const asked: string[][] = [];
  // An object, so that a test can still change the status after the cache was created.
  const state = { status: 200 };
  const prices = new StockPriceCache(async ({ body = '' }: DataSourceRequest) => {
    const { tickers } = (JSON.parse(body) as ReturnType<typeof createScreenerRequestBody>).symbols;
    asked.push([...tickers]);
    // The price is the number of the request that fetched it, so "A:SIX 1" in a later answer
    // proves that it came from the cache.
    const data = tickers.filter((s) => s !== 'X:NONE').map((s) => ({ s, d: [asked.length] }));
    const status = tickers.every((ticker) => ticker.includes(':')) ? state.status : 400;
    return {
      status,
      type: 'application/json',
      body: Buffer.from(JSON.stringify(status === 200 ? { data } : {})),
    };
  });
  const ask = async (tickers: string[], guest = 'one') => {
    const answer = prices.respond(SHARES, JSON.stringify(createScreenerRequestBody(tickers)), guest);
    // The cache waits 20 ms to collect tickers and a second between requests; without this step
    // the answer would never arrive.
    await vi.advanceTimersByTimeAsync(1000);
    // Status 0 stands for undefined, when the cache leaves the request to its caller.
    const { status, body } = (await answer) ?? { status: 0, body: '{}' };
    const { data = [] } = JSON.parse(body.toString()) as { data?: { s: string; d: number[] }[] };
    return [status, ...data.map(({ s, d }) => `${s} ${d.join()}`)];
  };
  return { asked, state, prices, ask };
}

test('lists with common tickers are requested together, and each request gets its own prices', async () => {
  const { asked, ask } = screener();
  const pages = [['A:ONE', 'A:TWO'], ['A:TWO', 'X:NONE', 'A:SIX'], ['A:ONE']].map((tickers) => ask(tickers));
  expect(await Promise.all(pages)).toEqual([
    [200, 'A:ONE 1', 'A:TWO 1'],
    [200, 'A:TWO 1', 'A:SIX 1'],
    [200, 'A:ONE 1'],
  ]);
  // X:NONE is cached as null, so only A:NEW is requested.
  expect(await ask(['A:SIX', 'X:NONE', 'A:NEW'])).toEqual([200, 'A:SIX 1', 'A:NEW 2']);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await ask(['A:ONE'])).toEqual([200, 'A:ONE 3']);
  expect(asked).toEqual([['A:ONE', 'A:TWO', 'X:NONE', 'A:SIX'], ['A:NEW'], ['A:ONE']]);
});

test('a refusal is returned to all waiting requests, and isn’t cached', async () => {
  const { state, ask } = screener();
  state.status = 429;
  expect(await Promise.all([ask(['A:ONE']), ask(['A:ONE', 'A:TWO'])])).toMatchObject([[429], [429]]);
  state.status = 200;
  expect(await ask(['A:ONE'])).toEqual([200, 'A:ONE 2']);
});

const list = (name: number, length = 300) => Array.from({ length }, (_, place) => `A:${name}X${place}`);

test('other requests, and those of a client with too many new tickers, aren’t answered from the cache', async () => {
  const { prices, ask } = screener();
  const other = { ...createScreenerRequestBody(['A:ONE']), columns: ['volume'] };
  expect(prices.respond(SHARES, JSON.stringify(other), 'one')).toBeUndefined();
  expect(
    prices.respond(
      'https://scanner.tradingview.com/other/scan',
      JSON.stringify(createScreenerRequestBody(['A:ONE'])),
      'one',
    ),
  ).toBeUndefined();
  // Over 300 tickers don't match the accepted form, so none count towards the client's limit.
  expect(await ask(list(0, 30_000))).toEqual([0]);
  expect(await Promise.all([ask(['NONSENSE']), ask(['A:ONE', 'NYSE:BRK.B'], 'another')])).toEqual([
    [0],
    [200, 'A:ONE 1', 'NYSE:BRK.B 1'],
  ]);
  // Ten lists of 300 use up the 3000 new tickers; 301 is the status plus 300 prices.
  for (let name = 0; name < 10; name++) expect(await ask(list(name))).toHaveLength(301);
  expect(await ask(['A:ONE'])).toEqual([0]);
  expect(await ask(['A:ONE'], 'another')).toMatchObject([200, expect.stringMatching(/^A:ONE/)]);
});
