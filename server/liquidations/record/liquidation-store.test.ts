/*
 * Fills a `LiquidationStore` with generated liquidations and compares the summaries, pages and
 * bars read from it with plain counts over the same array. The store filled at the top is shared
 * by tests that only read, while tests that add or delete fill their own. Two tests replace
 * `performance.now` to check what happens when reading is interrupted by other work. The last one
 * moves the date forward to check deletion, and opens the same file twice.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { DAY, HOUR, MINUTE, WEEK } from '../../../src/foundation/time/durations';
import { openDatabase } from '../../database';
import { createSeededRandomSource } from '../../simulated/random';
import { loadLiquidationBars } from '../bars';
import { loadLiquidationPage } from '../liquidation-page';
import type { LiquidationFilter, ReportedLiquidation } from '../liquidation';
import { loadLiquidationSummary } from '../liquidation-summary';
import { LiquidationStore } from './liquidation-store';

const NOW = Date.UTC(2026, 11, 23, 15, 42);
const ALL: LiquidationFilter = { min: 0, from: 0, to: Infinity };
vi.useFakeTimers({ now: NOW, toFake: ['Date'] });
afterEach(() => void vi.setSystemTime(NOW));

/**
 * The seed gives the same numbers on every run. Each call takes the next one, so an additional
 * call changes all rows after it.
 */
const luck = createSeededRandomSource('record');
const pick = (...list: string[]) => list[Math.floor(luck() * list.length)] ?? '';
/**
 * About one liquidation per minute, in the order in which the server receives them. This often isn't the order in which
 * they took place. There are so many that a search through all of them takes several slices.
 */
const told = Array.from({ length: 30_000 }, (_, i): ReportedLiquidation => {
  const [sym, ex] = [pick('BTC', 'BTC', 'ETH', 'SOL'), pick('okx', 'htx', 'gate')];
  // Row 0 is at least 30,000 minutes old, almost 21 days, and the last row one to five minutes.
  // The random delay of up to four minutes puts neighbours out of order.
  const at = NOW - (30_000 - i) * MINUTE - Math.floor(luck() * 5) * MINUTE;
  const side = luck() < 0.6 ? 'long' : 'short';
  // Amounts are whole dollars from 1 to about 2 million, so sums are exact and each size in
  // `INDEXED_SIZES` is exceeded.
  return { at, sym, ex, side, usd: Math.ceil(10 ** (luck() * 6.3)), price: 1 + luck(), pair: sym };
});

function filled(rows = told, file = ':memory:'): LiquidationStore {
  const record = new LiquidationStore(openDatabase(file));
  // The store updates its totals when 1000 liquidations are new. One batch after an update isn't
  // enough for the next, but two are, with 1554.
  for (let from = 0; from < rows.length; from += 777) record.add(rows.slice(from, from + 777));
  return record;
}

const record = filled();
const dollars = (rows: readonly { usd: number }[]) => rows.reduce((sum, { usd }) => sum + usd, 0);
const turnover = (list: readonly { usd: number; price: number }[]) => list.reduce((s, r) => s + r.usd * r.price, 0);

function passing({ sym, exchanges, side, min, from, to }: LiquidationFilter): ReportedLiquidation[] {
  return told
    .filter((row) => row.usd >= min && row.at >= from && row.at <= to && row.sym === (sym ?? row.sym))
    .filter((row) => row.side === (side ?? row.side) && (exchanges?.includes(row.ex) ?? true));
}

/**
 * The period runs from 15:31 on 6 December to 15:49 on 22 December. Both ends are within an hour,
 * so hourly totals alone can't give the result.
 */
const SOME_DAYS = { from: NOW - 17 * DAY - 11 * MINUTE, to: NOW - DAY + 7 * MINUTE };

test.each<[Partial<LiquidationFilter>, number]>([
  [{ from: NOW - 30 * DAY, to: NOW }, WEEK],
  [SOME_DAYS, DAY],
  [{ from: NOW - 30 * MINUTE, to: NOW - 9 * MINUTE }, HOUR],
  [{ from: Date.UTC(2026, 11, 20), to: Date.UTC(2026, 11, 22) - 1 }, HOUR],
  [{ ...SOME_DAYS, sym: 'ETH' }, 4 * HOUR],
  [{ ...SOME_DAYS, exchanges: ['okx', 'gate'], side: 'short' }, WEEK],
  [{ ...SOME_DAYS, min: 700 }, DAY],
  [{ ...SOME_DAYS, min: 150_000, sym: 'BTC', exchanges: ['htx'] }, DAY],
])('summary, pages and bars match a plain count: %j', async (wanted, step) => {
  const filter = { ...ALL, ...wanted };
  const rows = passing(filter);
  const longs = (list: readonly ReportedLiquidation[]) => dollars(list.filter(({ side }) => side === 'long'));

  const found = await loadLiquidationSummary(record, filter, { step });
  expect(found).toMatchObject({ n: rows.length, usd: dollars(rows), long: longs(rows) });
  expect(found.biggest).toMatchObject(rows.reduce((a, b) => (b.usd > a.usd ? b : a)));
  expect(dollars(found.top)).toBe(found.usd);
  for (const coin of found.top) expect(coin.long).toBe(longs(rows.filter(({ sym }) => sym === coin.sym)));
  for (const [id, { n }] of Object.entries(found.byEx)) expect(n).toBe(rows.filter(({ ex }) => ex === id).length);
  // Steps are counted from 1970, not from the start of the period, and those without liquidations
  // are left out.
  const columns = [...new Set(rows.map(({ at }) => at - (at % step)))].toSorted((a, b) => a - b);
  expect(found.buckets?.map(([t, long]) => [t, long])).toEqual(
    columns.map((t) => [t, longs(rows.filter(({ at }) => at >= t && at < t + step))]),
  );

  // With many rows, the page covers positions 4990 to 5014, on both sides of `SLICE_SIZE`. With
  // few, it has only the last three, and `more` must be false.
  const offset = Math.min(4990, rows.length - 3);
  const page = await loadLiquidationPage(record, filter, { offset, limit: 25, count: '1' });
  expect(page.items).toMatchObject(rows.toReversed().slice(offset, offset + 25));
  expect([page.more, 'total' in page && page.total]).toEqual([
    rows.length > offset + 25,
    Math.min(10_000, rows.length),
  ]);

  const days = await loadLiquidationBars(record, filter, DAY);
  expect(dollars(days)).toBe(found.usd);
  // This holds if a bar's price is the average weighted by dollars: $100 at 1.2 and $300 at 1.6
  // give $400 at 1.5, and both turnovers are 600.
  expect(turnover(days) / turnover(rows)).toBeCloseTo(1, 9);
});

test('a summary counts each liquidation once, also while the totals are updated', async () => {
  let clock = 0;
  const slow = vi.spyOn(performance, 'now').mockImplementation(() => (clock += 10));
  onTestFinished(() => slow.mockRestore());
  for (let pauses = 1; pauses <= 12; pauses++) {
    const growing = filled(told.slice(0, 5000));
    const counting = loadLiquidationSummary(growing, ALL);
    for (let i = 0; i < pauses; i++) await setImmediate();
    // The number of pauses shifts this addition to different moments of the running summary. It
    // may see all 900 new liquidations or none; any other number means that some were missed or
    // counted twice.
    growing.add(told.slice(5000, 5900));
    expect([5000, 5900]).toContain((await counting).n);
  }
});

test('other requests are served while a long history is searched', async () => {
  // The previous test has replaced the clock. Times that were measured with it are only forgotten after this turn of
  // the event loop.
  await setImmediate();
  let clock = 0;
  const slow = vi.spyOn(performance, 'now').mockImplementation(() => (clock += 10));
  onTestFinished(() => slow.mockRestore());
  const done: string[] = [];
  void setImmediate().then(() => done.push('other'));
  // No liquidation matches this exchange, so the page never fills and the search has to go through
  // the whole record.
  await loadLiquidationPage(record, { ...ALL, exchanges: ['nosuch'] }, {}).then(() => done.push('search'));
  expect(done).toEqual(['other', 'search']);
});

test('old liquidations are deleted and their totals stay; no id is used again, not even in a new file', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-record-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const rows = told.slice(-3000);
  const first = filled(rows, join(folder, 'one.sqlite'));
  const last = first.getLastId();

  vi.setSystemTime(NOW + 89 * DAY);
  await first.deleteOld();
  const kept = rows.filter(({ at }) => at >= Date.UTC(2026, 11, 22, 15));
  // Deletion goes by id, so a liquidation from before 15:00 stays if it was received after the
  // first one that is kept. `from` leaves such rows out of the count.
  expect(
    await loadLiquidationPage(first, { ...ALL, from: first.findFirstDetailedHour() ?? 0 }, { count: '1' }),
  ).toMatchObject({
    total: kept.length,
  });

  // The limit is now 15:00 on 24 December, later than every row, so no single liquidation remains.
  vi.setSystemTime(NOW + 91 * DAY);
  await first.deleteOld();
  first.db.close();
  const second = filled([], join(folder, 'one.sqlite'));
  expect(await loadLiquidationPage(second, ALL, {})).toEqual({ items: [], last, more: false, now: Date.now() });
  expect(await loadLiquidationSummary(second, ALL)).toMatchObject({ usd: dollars(rows), biggest: { hour: true } });
  second.add(rows.slice(0, 1));
  expect(second.getLastId()).toBe(last + 1);
  second.db.close();
  // The ids of a new database start near the real time in milliseconds, far above those of a file
  // created earlier. The simulated date is in another year and can't be used for the comparison.
  expect(filled([]).getLastId()).toBeGreaterThan(vi.getRealSystemTime() - MINUTE);
});
