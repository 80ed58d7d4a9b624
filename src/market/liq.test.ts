import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { engine } from '../diary/engine';
import { createDiary } from '../diary/fixture';
import { QZ } from '../foundation/qz';
import { DAY, HOUR, MINUTE, SECOND, WEEK } from '../foundation/time/durations';
import { liq } from './liq';
import { fetchLiquidationChartColumns, getLiquidationColumnDuration } from './liquidations/columns';
import {
  updateLiquidationFilterWithoutSaving,
  resetLiquidationFilterKeepingSummaryPeriod,
} from './liquidations/filter';
import { loadStoredUnfilteredSummary, fetchFilteredSummary } from './liquidations/page-summary';
import { PagedLiquidationFeed } from './liquidations/paged-feed';
import { getCoinWithoutContractSize, getPricePerCoin } from './liquidations/texts';
import type { Liquidation } from './liquidations/types';

const files = vi.hoisted(() => new Map<string, string>());
vi.mock('../foundation/store', () => ({
  store: {
    loadAux: (name: string) => JSON.parse(files.get(name) ?? 'null'),
    saveAux: (name: string, value: unknown) => Boolean(files.set(name, JSON.stringify(value))),
  },
}));

const request = vi.fn<(path: string) => Promise<unknown>>();
const asked = (): string[] => request.mock.calls.map(([path]) => path);
const plain = (text: unknown): string => String(text).replace(/\s/g, ' ');

function event(id: number, more: Partial<Liquidation> = {}): Liquidation {
  return { id, at: 0, sym: 'BTC', side: 'long', usd: 1e6, price: 90_000, ex: 'okx', ...more };
}

/** Returns `count` liquidations, the newest one first. `newest` is its id, and each older one has the next lower id. */
const rows = (newest: number, count: number): Liquidation[] =>
  Array.from({ length: count }, (_, i) => event(newest - i));

let month = 0;
beforeEach(() => {
  // Each test runs a month after the previous one, so that the rows cached by the previous test are too old to be used.
  vi.useFakeTimers({ now: Date.UTC(2026, month++, 10) });
  files.clear();
  request.mockReset().mockRejectedValue(new Error('no connection'));
  engine.set(createDiary({}));
  QZ.server = { enabled: () => true, request: (_: string, path: string) => request(path) } as never;
});
afterEach(() => void vi.useRealTimers());

it('amounts are written with a unit chosen before rounding, and tickers without the size of their contract', () => {
  const sizes = [NaN, 0, 950, 999_950, 34_567_890, 1e8, 2.5e9];
  expect(sizes.map((size) => plain(liq.usd(size)))).toEqual([
    '—',
    '0 $',
    '950 $',
    '1 000 тыс. $',
    '34,57 млн $',
    '100 млн $',
    '2,50 млрд $',
  ]);
  expect(plain(liq.usdS(34_567_890))).toBe('34,6 млн $');
  expect(['1000pepe', '1000000MOG', '1MBABY', '10000SATS', '1INCH'].map(getCoinWithoutContractSize)).toEqual([
    'PEPE',
    'MOG',
    'BABY',
    '10000SATS',
    '1INCH',
  ]);
  const prices = ['1000PEPE', '1MBABY', '10000SATS', '1INCH'].map((sym) => getPricePerCoin({ sym, price: 5e6 }));
  expect(prices).toEqual([5000, 5, 5e6, 5e6]);
});

it('an invalid stored filter is repaired; requests for the feed contain its dates, those for the summary its period', () => {
  const stored = { ex: ['okx', 'binance', 'bybit'], h: '12', size: 7, pmin: 5, from: 'soon', chart: 24, own: 1 };
  Object.assign(engine.get()?.settings ?? {}, { liqF: stored });
  expect(liq.filt()).toBe(stored);
  expect(stored).toMatchObject({ h: '24', size: 50, from: '', chart: '24', own: 1 });
  expect([liq.query(liq.filt(), true), liq.activeOf(liq.filt()), 'pmin' in stored]).toEqual([[], [], false]);

  updateLiquidationFilterWithoutSaving({
    sym: 'e-th ',
    ex: ['okx', 'binance'],
    side: 'short',
    min: 5000,
    from: '2026-01-02',
    to: '2026-01-02',
    h: 4,
  });
  const dates = [`from=${new Date(2026, 0, 2).getTime()}`, `to=${new Date(2026, 0, 3).getTime() - 1}`];
  const narrowed = ['sym=ETH', 'ex=binance%2Cokx', 'side=short', 'min=5000'];
  expect(liq.query(liq.filt())).toEqual(narrowed);
  expect(liq.query(liq.filt(), true)).toEqual([...narrowed, ...dates]);
  expect(liq.sumQuery(liq.filt())).toEqual(dates);
  expect(liq.activeOf(liq.filt())).toHaveLength(5);
  resetLiquidationFilterKeepingSummaryPeriod();
  expect([liq.activeOf(liq.filt()), liq.sumQuery(liq.filt()), liq.filt().chart]).toEqual([[], ['h=4'], '720']);
  updateLiquidationFilterWithoutSaving({ sym: 'MATIC' });
  expect(liq.query(liq.filt()), 'the old ticker of a renamed coin').toEqual(['sym=POL']);
});

it('the filter’s days begin at midnight in the chosen time zone, like those of the list', () => {
  Object.assign(engine.get()?.settings ?? {}, { tz: 'America/New_York' });
  updateLiquidationFilterWithoutSaving({ from: '2026-03-07', to: '2026-03-08' });
  const [from, to] = liq.sumQuery(liq.filt()).map((text) => Number(text.split('=')[1]));
  expect([from, to]).toEqual([Date.parse('2026-03-07T00:00-05:00'), Date.parse('2026-03-09T00:00-04:00') - 1]);
});

it('a rule matches only liquidations that meet all its conditions, and an alert of several names their sum and the largest', () => {
  const rule = { enabled: true, sym: 'PEPE', min: 1e6, side: 'long', ex: 'okx' };
  const changes: Partial<Liquidation>[] = [
    {},
    { sym: '1000PEPE' },
    { usd: 999_999 },
    { side: 'short' },
    { ex: 'bitmex' },
  ];
  const events = changes.map((change) => event(1, { sym: 'PEPE', ...change }));
  expect(events.map((one) => liq.matches(rule, one))).toEqual([true, false, false, false, false]);
  expect(events.every((one) => liq.matches({ enabled: true, sym: '', side: 'any', ex: 'any' }, one))).toBe(true);
  expect(liq.matches({ ...rule, enabled: false }, events[0])).toBe(false);
  expect(liq.matches({ enabled: true, sym: 'TON' }, event(1, { sym: 'GRAM' }))).toBe(true);

  const three = [event(1, { usd: 2e6 }), event(2, { usd: 5e6, sym: 'ETH' }), event(3, { usd: 5e6 })];
  expect(Object.values(liq.alertText({}, three)).map(plain)).toEqual([
    'Рынок: 3 ликвидации на 12,00 млн $',
    'Крупнейшая: ETH лонг 5,00 млн $ · OKX',
  ]);
});

it('a summary is stored only for its own filter, and not at all if the server has no connection to any exchange', async () => {
  const status = Object.fromEntries(liq.EXS.map(([id]) => [id, { connected: false, error: 'no answer' }]));
  request.mockResolvedValue({ usd: 0, long: 0, short: 0, n: 0, status });
  await liq.refreshTile();
  expect(liq.tileLine()).toBe('');

  request.mockResolvedValue({ usd: 400, long: 300, short: 100, n: 2 });
  await fetchFilteredSummary(liq.filt());
  request.mockResolvedValue({ usd: 1, long: 1, short: 0, n: 1 });
  await fetchFilteredSummary({ ...liq.filt(), sym: 'SOL' });
  expect(plain(liq.tileLine())).toMatch(/400 \$.*лонги 75% · шорты 25%/);
  expect(
    [{}, { h: '4' }, { sym: 'SOL' }].map((other) => loadStoredUnfilteredSummary({ ...liq.filt(), ...other })?.usd),
  ).toEqual([400, undefined, undefined]);
});

it('the length of a chart’s columns depends on the visible period, and columns without liquidations are zero', async () => {
  expect([1, 7, 30, 90, 365, 900].map((days) => getLiquidationColumnDuration(days * DAY))).toEqual([
    HOUR,
    HOUR,
    4 * HOUR,
    DAY,
    DAY,
    WEEK,
  ]);
  const bx = [[2 * HOUR, 'okx', 5, 7]];
  request.mockResolvedValue({ from: HOUR + 5, to: 3 * HOUR, step: HOUR, buckets: [[2 * HOUR, 5, 7]], bx });
  const { cols } = await fetchLiquidationChartColumns([], HOUR + 5, 3 * HOUR, HOUR);
  expect(cols.map(({ t, long, short, ex }) => [t / HOUR, long, short, ex.length])).toEqual([
    [1, 0, 0, 0],
    [2, 5, 7, 1],
    [3, 0, 0, 0],
  ]);
});

async function opened(): Promise<PagedLiquidationFeed> {
  request.mockResolvedValueOnce({ items: rows(1000, 50), last: 1002, total: 310 });
  const feed = new PagedLiquidationFeed(liq.filt(), () => {});
  await feed.start();
  return feed;
}

describe('the feed', () => {
  it('new rows are added at the top, and later pages are counted from the newest row', async () => {
    const feed = await opened();
    request.mockResolvedValueOnce({ items: rows(1005, 3).toReversed(), last: 1005 });
    await Promise.all([feed.loadNewRows(), feed.loadNewRows()]);
    expect(feed.items.map(({ id }) => id).slice(0, 4)).toEqual([1005, 1004, 1003, 1000]);
    expect([feed.items.length, feed.fresh, feed.total]).toEqual([50, 3, 313]);

    request.mockResolvedValueOnce({ items: [], last: 1009, total: 290 });
    request.mockResolvedValueOnce({ items: rows(40, 40), last: 1009, total: 290 });
    await feed.load(7);
    await feed.loadNewRows();
    expect(feed.page).toBe(6);
    expect(asked().slice(1)).toEqual([
      '/liq?after=1002&limit=200',
      '/liq?limit=50&count=1&before=1006&offset=300',
      '/liq?limit=50&count=1&before=1006&offset=250',
    ]);
  });

  it('new rows are ignored if a page was loaded meanwhile, and too many new rows reload the feed', async () => {
    const feed = await opened();
    request.mockResolvedValueOnce({ items: [event(1003)], last: 1003 });
    request.mockResolvedValueOnce({ items: rows(1003, 50), last: 1003, total: 311 });
    await Promise.all([feed.loadNewRows(), feed.load(1)]);
    expect([feed.items[1]?.id, feed.total]).toEqual([1002, 311]);

    request.mockResolvedValueOnce({ items: rows(1203, 200).toReversed(), last: 1500, more: true });
    request.mockResolvedValueOnce({ items: rows(1500, 50), last: 1500, total: 808 });
    await feed.loadNewRows();
    expect([feed.items[0]?.id, feed.fresh]).toEqual([1500, 0]);
  });

  it('updates continue when the server’s ids start again from a lower number', async () => {
    const feed = await opened();
    request.mockResolvedValueOnce({ items: [], last: 7, gap: true });
    request.mockResolvedValueOnce({ items: rows(7, 7), last: 7, total: 7 });
    await feed.loadNewRows();
    await feed.loadNewRows();
    expect(asked().at(-1)).toBe('/liq?after=7&limit=200');
  });

  it('a page that failed is requested again after growing delays, until the feed is closed', async () => {
    const feed = await opened();
    const moments: number[] = [];
    const start = Date.now();
    request.mockImplementation(() => {
      moments.push((Date.now() - start) / SECOND);
      return Promise.reject(new Error('no connection'));
    });
    await feed.load(2);
    await vi.advanceTimersByTimeAsync(100 * SECOND);
    feed.stop();
    await vi.advanceTimersByTimeAsync(100 * SECOND);
    expect([feed.failed, feed.page, moments]).toEqual([true, 2, [0, 5, 15, 35, 65, 95]]);
  });

  it.each([
    [9 * MINUTE, {}, 50, '/liq?after=1002&limit=200'],
    [11 * MINUTE, {}, 50, '/liq?limit=50&count=1'],
    [8 * DAY, {}, 0, '/liq?limit=50&count=1'],
    [MINUTE, { sym: 'SOL' }, 0, '/liq?sym=SOL&limit=50&count=1'],
  ])('reopened after %i ms with the change %o, it first shows %i stored rows', async (away, other, shown, path) => {
    (await opened()).stop();
    vi.advanceTimersByTime(away);
    const feed = new PagedLiquidationFeed({ ...liq.filt(), ...other }, () => {});
    await feed.start();
    feed.stop();
    expect([feed.items.length, asked()[1]]).toEqual([shown, path]);
  });
});
