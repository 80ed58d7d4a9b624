/**
 * Tests the liquidation routes with simulated data: past liquidations, and live streams in the exchanges' own formats.
 */
import Fastify from 'fastify';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { DAY, HOUR, MINUTE, WEEK } from '../../src/foundation/time/durations';
import { openDatabase } from '../database';
import { createEventLoopYielder } from '../database/event-loop-yielder';
import { ServerTask, runAsPartOfTask } from '../requests/load-control/server-task';
import { simulatedLiquidationFeeds } from '../simulated';
import { generateLiquidations } from '../simulated/futures/liquidations';
import { liquidationRoutes } from './index';
import type { Liquidation, ReportedLiquidation } from './liquidation';
import { LiquidationStore } from './record/liquidation-store';
import { LiquidationRecorder } from './liquidation-recorder';

// Only the date and intervals are simulated. `performance.now` stays real, and
// `LiquidationListener` measures silence with it, so five simulated minutes that pass in an
// instant don't look like a broken connection.
vi.useFakeTimers({ now: Date.UTC(2026, 11, 23, 15, 42), toFake: ['Date', 'setInterval', 'clearInterval'] });
const api = Fastify();
/**
 * All tests but the last share this record, so they can add liquidations directly and see them
 * through the routes. What one test adds is still there for the next.
 */
const record = new LiquidationStore(openDatabase(':memory:'));
void api.register(liquidationRoutes(new LiquidationRecorder(record, simulatedLiquidationFeeds)));
afterAll(() => api.close());
const get = async (url: string) => (await api.inject(url)).json();

const sum = (list: readonly { usd: number }[]) => list.reduce((total, { usd }) => total + usd, 0);
const ids = (items: readonly Liquidation[]) => items.map(({ id }) => id);

test('pages go back in time without gaps or repeats, and a cursor returns the newer ones', async () => {
  const whole = await get('/liq?limit=60');
  expect(ids(whole.items)).toEqual(ids(whole.items).toSorted((a, b) => b - a));
  expect(whole.more).toBe(true);
  expect(whole.last).toBeGreaterThanOrEqual(whole.items[0].id);

  const first = await get('/liq?limit=30');
  const next = await get(`/liq?limit=30&before=${first.items.at(-1).id}`);
  const byOffset = await get('/liq?limit=30&offset=30');
  expect([...ids(first.items), ...ids(next.items)]).toEqual(ids(whole.items));
  expect(ids(byOffset.items)).toEqual(ids(next.items));

  // Ten liquidations are newer than this cursor. With a limit of 5, the oldest five of them are
  // returned in ascending order, positions 9 to 5 of the descending list, so a client that
  // continues from the last one misses nothing.
  const cursor = whole.items[10].id;
  const newer = await get(`/liq?after=${cursor}&limit=5`);
  expect(ids(newer.items)).toEqual(ids(whole.items).slice(5, 10).toReversed());
  expect(newer.more).toBe(true);
});

test('with an old cursor, or one of another server, the client has to begin again', async () => {
  const yesterday = await get(`/liq?limit=1&to=${Date.now() - 24 * HOUR}`);
  expect(await get(`/liq?after=${yesterday.items[0].id}`)).toMatchObject({ items: [], gap: true });
  expect(await get(`/liq?after=${yesterday.last + 1e6}`)).toMatchObject({ items: [], gap: true });
});

test('filters can be combined, and only matching liquidations are counted', async () => {
  const query = `sym=BTC&ex=binance,okx&side=long&min=20000&from=${Date.now() - 24 * HOUR}`;
  // The total can only equal the number of items if all matches fit on one page, so the query must
  // not match more than 200.
  const { items, total, totalCapped } = await get(`/liq?${query}&limit=200&count=1`);
  expect(items.length).toBeGreaterThan(0);
  expect([total, totalCapped]).toEqual([items.length, false]);
  for (const { sym, ex, side, usd } of items) {
    expect([sym, side]).toEqual(['BTC', 'long']);
    expect(['binance', 'okx']).toContain(ex);
    expect(usd).toBeGreaterThanOrEqual(20_000);
  }
});

test('the chart’s time steps add up to the single liquidations', async () => {
  // The period consists of whole hours, because each bar covers one: at 15:42, `to` is 13:00 and
  // `from` is 08:00. Both ends of a period are included, so the requests end a millisecond before
  // `to`.
  const to = Math.floor(Date.now() / HOUR - 2) * HOUR;
  const from = to - 5 * HOUR;
  const { bars } = await get(`/liq/bars?sym=ETH&from=${from}&to=${to - 1}&tf=${HOUR}`);
  const { items } = await get(`/liq?sym=ETH&from=${from}&to=${to - 1}&limit=200`);
  expect(sum(bars)).toBeCloseTo(sum(items));
  expect(bars.every(({ t }: { t: number }) => t % HOUR === 0)).toBe(true);
  const prices = items.map(({ price }: Liquidation) => price);
  for (const { price } of bars) {
    expect(price).toBeGreaterThanOrEqual(Math.min(...prices));
    expect(price).toBeLessThanOrEqual(Math.max(...prices));
  }
});

test('invalid parameters are refused, and an unknown coin has an empty result', async () => {
  expect((await api.inject('/liq/bars?sym=BTC&tf=5')).statusCode).toBe(400);
  expect((await api.inject('/liq/bars?sym=b')).statusCode).toBe(400);
  expect((await api.inject('/liq/summary?step=5')).statusCode).toBe(400);
  expect(await get('/liq/bars?sym=NOSUCH')).toEqual({ bars: [], since: expect.any(Number) });
});

test('a summary with time steps always returns their length, also when it is empty or needed longer ones', async () => {
  const to = Date.now();
  const empty = await get(`/liq/summary?sym=NOSUCH&h=4&step=${HOUR}`);
  expect(empty).toMatchObject({ usd: 0, n: 0, from: to - 4 * HOUR, to, step: HOUR, buckets: [], bx: [], top: [] });
  // A year has 8760 hours. The answer uses steps of four hours instead, at most 2191 of them, and
  // reports that length without moving the start of the period.
  const year = await get(`/liq/summary?from=${to - 365 * DAY}&to=${to}&step=${HOUR}`);
  expect([year.step, year.from]).toEqual([4 * HOUR, to - 365 * DAY]);
  // This period begins in 1970, so even daily steps are replaced by weekly ones. The sum equals
  // the year's because the record has nothing older.
  const ever = await get(`/liq/summary?from=1&step=${DAY}`);
  expect([ever.step, ever.usd, ever.keepDays]).toEqual([WEEK, year.usd, 90]);
  expect(to - ever.since).toBeGreaterThanOrEqual(90 * DAY);
  expect((await get('/liq/syms')).syms).toContain(ever.top[0].sym);
});

/**
 * Id, price and contract name are left out, so a difference in those isn't noticed.
 */
const facts = (list: readonly ReportedLiquidation[]) =>
  list.map(({ at, ex, sym, side, usd }) => `${at} ${ex} ${sym} ${side} ${usd}`);

test('the liquidations of six exchanges arrive through their streams, complete and once, and are written together', async () => {
  const { last } = await get('/liq?limit=1');
  const began = Date.now();
  const writes = vi.spyOn(record, 'add');
  await vi.advanceTimersByTimeAsync(5 * MINUTE);
  expect(writes.mock.calls.length).toBeLessThanOrEqual(5);
  // Liquidations of the fifth minute may still be waiting to be written, so only the first four
  // minutes are compared.
  const { items } = await get(`/liq?after=${last}&to=${began + 4 * MINUTE}`);
  expect(items.length).toBeGreaterThan(10);
  expect(facts(items).toSorted()).toEqual(facts(generateLiquidations(began, began + 4 * MINUTE)).toSorted());
  expect(new Set(items.map(({ ex }: ReportedLiquidation) => ex)).size).toBe(6);
  const { status } = await get('/liq/summary?h=1');
  expect(Object.values(status)).toEqual(Array.from({ length: 6 }, () => ({ connected: true })));
});

/**
 * The stored totals have sums, counts and the largest liquidation, but not how many reach a given
 * size. With a minimum, even of one dollar, they aren't enough.
 */
const count = async (hours: number): Promise<number> => (await get(`/liq/summary?h=${hours}&min=1`)).n;

test('a summary by size is cached for two minutes if it covers many weeks, and for half a minute if it covers a day', async () => {
  const [day, quarter] = [await count(24), await count(2160)];
  record.add([{ at: Date.now(), sym: 'BTC', ex: 'okx', side: 'long', usd: 5000, price: 1, pair: 'BTCUSDT' }]);
  // Setting the clock runs no intervals, so the liquidation added above is the only difference.
  // After 30 seconds the day is counted again, but the 2160 hours (90 days) still come from the
  // cache. The last check is 2.5 minutes after the first count.
  vi.setSystemTime(Date.now() + MINUTE / 2);
  expect([await count(24), await count(2160)]).toEqual([day + 1, quarter]);
  vi.setSystemTime(Date.now() + 2 * MINUTE);
  expect(await count(2160)).toBe(quarter + 1);
});

const month = (to: number) => get(`/liq/summary?min=2&from=${to - 30 * DAY}&to=${to}&step=${DAY}`);

test('requests up to the current millisecond share one summary by size of many weeks', async () => {
  vi.setSystemTime(Math.ceil(Date.now() / HOUR) * HOUR);
  const reads = vi.spyOn(record, 'readWithoutTotalsChange');
  const first = await month(Date.now());
  vi.setSystemTime(Date.now() + 1234);
  // The second answer also has the `from` and `to` of the first, so its period ends 1234
  // milliseconds before the requested time.
  expect(await month(Date.now())).toEqual(first);
  expect(reads).toHaveBeenCalledOnce();
  // This request follows the check of the reads because it may need its own. Its end is three
  // minutes back and is kept exactly.
  expect((await month(first.to - 3 * MINUTE)).to).toBe(first.to - 3 * MINUTE);
});

/**
 * A task that nobody waits for, as after a client has disconnected.
 */
class Abandoned extends ServerTask {
  getWaiters = () => [];
}

/**
 * Gives way once before its only batch, so that an abandoned task could end here with nothing
 * recorded.
 */
async function* oneMissed(): AsyncGenerator<ReportedLiquidation[]> {
  await createEventLoopYielder()();
  yield [{ at: Date.now(), sym: 'BTC', ex: 'okx', side: 'long', usd: 1000, price: 90_000, pair: 'BTCUSDT' }];
}

test('the recording continues when the client whose request has started it disconnects', async () => {
  const late = new LiquidationStore(openDatabase(':memory:'));
  const recorder = new LiquidationRecorder(late, { ...simulatedLiquidationFeeds, loadMissed: oneMissed });
  onTestFinished(() => recorder.stop());
  await runAsPartOfTask(new Abandoned(), () => recorder.start());
  // If the recording had ended early, the store would be empty and this would return undefined.
  expect(late.findTimeAfter(0)).toBe(Date.now());
});
