/*
 * Runs the market routes on a test server whose clock the tests move and whose sources they
 * replace by a part of the address, then compares the JSON with expected figures. Each test starts
 * its own server, sets the failures or pages it needs, and moves the clock before a request so
 * that an update falls due. The later tests build small fund tables and daily totals to follow
 * single rows through parsing and merging.
 */
import { expect, test } from 'vitest';
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import { startDatasetTestServer, type ReplacedResponse } from '../dataset-cache/fixture';
import { marketDatasetRoutes } from './index';

/** A Wednesday, so the stock exchange was open on the day before. */
const NOON = Date.UTC(2026, 11, 23, 12);

test('all four datasets have their figures in the units of the pages', async () => {
  const { get } = startDatasetTestServer(marketDatasetRoutes, NOON);
  const [mcap, fng, difficulty, etf] = (await get('/markets')).items.map(({ summary }: { summary: object }) => summary);
  const cap = (await get('/markets/mcap')).data;
  // The tile has plain dollars and a fraction, the history billions and per cent, hence the
  // factors 1e9 and 100.
  expect(cap.history.at(-1)).toEqual(['2026-12-23', expect.closeTo(mcap.cap / 1e9, 1)]);
  expect(cap.dom.at(-1)[1]).toBeCloseTo(mcap.btcD * 100, 1);
  expect(Math.abs(mcap.ch24)).toBeLessThan(0.2);

  const mood = (await get('/markets/fng')).data;
  expect(mood.history.slice(-2)).toEqual([
    ['2026-12-22', fng.prev],
    ['2026-12-23', fng.v],
  ]);
  // The next value is due at midnight UTC, 12 hours after noon.
  expect([mood.history[0][0], mood.now.next]).toEqual(['2018-02-01', NOON + 12 * HOUR]);

  const { history, tip, next } = (await get('/markets/difficulty')).data;
  // Block 0 is left out, so the list starts at 2016, and a gap or a duplicate would shift all
  // later heights.
  expect(history.every(({ height }: { height: number }, i: number) => height === (i + 1) * 2016)).toBe(true);
  expect(difficulty.last.change).toBeCloseTo(difficulty.difficulty / history.at(-2).difficulty - 1, 9);
  expect([next.height - difficulty.last.height, tip.height + next.blocks]).toEqual([2016, next.height]);
  expect(Math.abs(next.change)).toBeLessThan(0.2);

  const { rows, cum } = (await get('/markets/etf')).data;
  // Subtracting all later days from the grand total must leave the flow of the first day, apart
  // from rounding.
  expect([rows[0][0], etf]).toEqual(['2024-01-11', { d: '2026-12-22', total: rows.at(-1)[1] }]);
  expect(cum[0][1]).toBeCloseTo(rows[0][1], 0);
});

// The last case is valid JSON, but its row has no value or timestamp, so the parser drops it and
// finds nothing.
test.each<[ReplacedResponse, string]>([
  [403, 'HTTP 403'],
  [null, 'нет ответа'],
  ['<html>', 'нет данных'],
  ['{"data":[{"score":"55"}]}', 'нет данных'],
])('after a failure of the source (%j) the last valid data stays, also after a restart', async (failure, error) => {
  const { get, otherwise, asked, later, restart } = startDatasetTestServer(marketDatasetRoutes, NOON);
  const good = await get('/markets/fng');
  otherwise.set('alternative.me', failure);
  later(10 * MINUTE);
  expect(await get('/markets/fng')).toEqual({ ...good, failAt: Date.now(), error });
  restart();
  // The array is emptied in place, because the fixture keeps adding to the same one.
  asked.length = 0;
  expect(await get('/markets/fng')).toEqual({ ...good, failAt: Date.now(), error });
  expect(asked).toEqual([]);

  otherwise.clear();
  // Two minutes is the first retry delay, so this request reaches the source again and the failure
  // disappears from the state.
  later(2 * MINUTE);
  const { changedAt } = good;
  expect(await get(`/markets/fng?have=${changedAt}`)).toEqual({ same: true, changedAt, okAt: Date.now() });
  later(DAY);
  expect((await get(`/markets/fng?have=${changedAt}`)).data.now.d).toBe('2026-12-24');
});

test('a source that keeps refusing gets requests less and less often', async () => {
  const { get, otherwise, asked, later } = startDatasetTestServer(marketDatasetRoutes, NOON);
  otherwise.set('alternative.me', 403);
  const minutes: number[] = [];
  for (let minute = 0; minute <= 70; minute++) {
    const before = asked.length;
    await get('/markets/fng');
    if (asked.length > before) minutes.push(minute);
    later(MINUTE);
  }
  // The gaps are 2, 4, 8 and 16 minutes, then 30 instead of 32, so the delay doubles up to half an
  // hour.
  expect(minutes).toEqual([0, 2, 6, 14, 30, 60]);
});

test('while the site with the history doesn’t respond, the current capitalisation is stored for each day', async () => {
  const { get, otherwise, later } = startDatasetTestServer(marketDatasetRoutes, NOON);
  otherwise.set('coinmarketcap', 403);
  await get('/markets/mcap');
  later(DAY);
  const { history } = (await get('/markets/mcap')).data;
  expect(history.map(([day]: string[]) => day)).toEqual(['2026-12-23', '2026-12-24']);
});

test('without a connection no data is made up, and a slow source delays no response for long', async () => {
  const { get, otherwise } = startDatasetTestServer(marketDatasetRoutes, NOON);
  // The request to mempool never settles, so the difficulty has neither data nor a failure when
  // the wait ends.
  otherwise.set('mempool', new Promise(() => {})).set('https', null);
  expect((await get('/markets')).items).toEqual([
    { id: 'mcap', failAt: NOON },
    { id: 'fng', failAt: NOON },
    { id: 'difficulty' },
    { id: 'etf', failAt: NOON },
  ]);
  // Without data `changedAt` is undefined, which as a string equals this query, yet the answer
  // mustn't be "same".
  expect(await get('/markets/etf?have=undefined')).toEqual({ failAt: NOON, error: 'нет ответа' });
  expect(await get('/markets/constructor')).toMatchObject({ code: 'not_found' });
});

/**
 * The markup and `&nbsp;` around each text must be removed by the parser.
 */
const cells = (row: string) => row.split('|').map((cell) => `<td><span>&nbsp;${cell}</span></td>`);

function table(...rows: string[]): string {
  return `<table class="etf">${rows.map((row) => `<tr>${cells(row).join('')}</tr>`).join('')}</table>`;
}

function totals(...points: [day: number, dollars: number][]): string {
  const listed = points.map(([day, btcValue]) => ({ btcValue, timestamp: String(Date.UTC(2026, 11, day)) }));
  return JSON.stringify({ data: { aggregation: 'daily', points: listed } });
}

test('the daily fund flows stay right with new columns, late reports and a time with the backup source', async () => {
  const { get, otherwise, later } = startDatasetTestServer(marketDatasetRoutes, NOON);
  // "all-data" is set apart from "farside" because the address of the full table contains both.
  const next = async (page: ReplacedResponse, reserve: ReplacedResponse) => {
    otherwise.set('all-data', 403).set('farside', page).set('coinmarketcap', reserve);
    later(10 * MINUTE);
    return (await get('/markets/etf')).data;
  };
  const holiday = '18 Dec 2026|-|-|0.0';
  // AAA is missing on the 22nd, so that total becomes null. The sums start at 100, subtract the
  // table's own 7 for the 22nd and give 93 for the 21st.
  const first = await next(
    table('|AAA|BBB|', holiday, '21 Dec 2026|(1,200.5)|0.0|(1,200.5)', '22 Dec 2026|-|7.0|7.0', 'Total|93|7|100'),
    totals([17, 5e6], [21, 9e6], [22, 7e6]),
  );
  expect(first).toMatchObject({ funds: ['AAA', 'BBB'], fundCum: { AAA: 93, BBB: 7 }, partial: false });
  expect(first.rows).toEqual([
    ['2026-12-17', 5, null, null],
    ['2026-12-21', -1200.5, -1200.5, 0],
    ['2026-12-22', null, null, 7],
  ]);
  expect(first.cum.at(-1)).toEqual(['2026-12-21', 93]);
  expect((await get('/markets')).items[3].summary).toEqual({ d: '2026-12-21', total: -1200.5 });

  // The 22nd had no total and takes 17 from the backup, while the complete 21st keeps −1200.5
  // instead of 9.
  const second = await next(503, totals([21, 9e6], [22, 17e6], [23, 1e6]));
  expect(second.rows.slice(1)).toEqual([first.rows[1], ['2026-12-22', 17, null, null]]);

  // The columns have moved, so the stored flows of the 21st must follow their tickers into the new
  // order.
  const third = await next(table('|NEW|BBB|AAA|', '22 Dec 2026|1.0|7.0|10.0|18.0'), null);
  expect(third.rows.slice(1)).toEqual([
    ['2026-12-21', -1200.5, null, 0, -1200.5],
    ['2026-12-22', 18, 1, 7, 10],
  ]);
});

test('the backup source’s total of a day isn’t used while it is evening in New York', async () => {
  // Twelve hours before 00:10 is still the 22nd in UTC, so only days before the 22nd count.
  const { get, otherwise } = startDatasetTestServer(marketDatasetRoutes, Date.UTC(2026, 11, 23, 0, 10));
  otherwise.set('farside', 403).set('coinmarketcap', totals([21, 9e6], [22, 1e6]));
  expect((await get('/markets/etf')).data.rows).toEqual([['2026-12-21', 9]]);
});
