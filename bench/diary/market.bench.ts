/** The time to build, store and read candles, and to compute the hourly candles of a portfolio's value. */
import { engine } from '../../src/diary/engine';
import { DAY, HOUR, MINUTE } from '../../src/foundation/time/durations';
import { QZ } from '../../src/foundation/qz';
import { CandleArchive } from '../../src/market/archive/archive';
import { isExchangeOrAverage, getPricingMarketKey } from '../../src/market/exchanges/exchanges';
import type { OhlcRow } from '../../src/market/portfolio/hourly-prices';
import { aggregateCandles } from '../../src/market/bars/candle-rows';
import { CHART_TIMEFRAMES } from '../../src/market/bars/timeframes';
import type { CandleRow } from '../../src/market/types';
import { PortfolioValuation } from '../../src/market/portfolio/valuation';
import { createLongHistory } from '../long-history';
import { measure } from '../measure';
import { getStartOfDay } from '../../src/foundation/time/days';

/**
 * The opening price follows a sine wave between 86,000 and 94,000. Each row holds the time, the
 * open, high, low and close, and a last number that cycles from 0 to 8, so the rows are the same
 * on every run.
 */
function createMinuteCandles(count: number, from: number): CandleRow[] {
  return Array.from({ length: count }, (_, i) => {
    const price = 90_000 + 4000 * Math.sin(i / 700);
    return [from + i * MINUTE, price, price + 30, price - 30, price + 10, i % 9];
  });
}

/**
 * 365 days of 1440 minutes give 525,600 rows.
 */
const year = createMinuteCandles((365 * DAY) / MINUTE, Date.UTC(2025, 0, 1));
/**
 * The source rows are minutes, so there is nothing to combine for `1m` and no finer data for `1s`.
 */
const built = CHART_TIMEFRAMES.filter((tf) => tf !== '1s' && tf !== '1m');

await measure(
  'candles: a year of minutes in every timeframe',
  () => {
    for (const tf of built) aggregateCandles(year, tf);
  },
  { limit: 1000 },
);

const files = new Map<string, string>();
/**
 * Keeps records as JSON text, so that the time to parse them is part of reading. An unknown name
 * loads as `null`.
 */
const storage = {
  available: true,
  load: (name: string): unknown => JSON.parse(files.get(name) ?? 'null'),
  save: (name: string, record: unknown): boolean => Boolean(files.set(name, JSON.stringify(record))),
  remove: (name: string): void => void files.delete(name),
};
const now = Date.now();
/**
 * Rounds up to the next whole minute after the moment seven days ago. With 10,080 rows, the last
 * one then falls on the current minute.
 */
const week = createMinuteCandles((7 * DAY) / MINUTE, Math.floor((now - 7 * DAY) / MINUTE + 1) * MINUTE);
const archive = new CandleArchive(storage);
archive.mergeRows('aggregate:BTCUSDT', '1m', week);
// The next benchmark opens new archives on the same `storage`, so the week has to be written there
// first.
archive.flush(true);

await measure(
  'archive: a week of minutes read from storage',
  () => new CandleArchive(storage).getRows('aggregate:BTCUSDT', '1m'),
  { limit: 40 },
);
await measure(
  'archive: a day of minutes read from memory',
  () => archive.getRows('aggregate:BTCUSDT', '1m', now - DAY),
  {
    limit: 2,
  },
);
// Every run merges the same two rows, which the archive already got with the whole week.
await measure('archive: the newest minute added', () => archive.mergeRows('aggregate:BTCUSDT', '1m', week.slice(-2)), {
  limit: 2,
});

/** A ten-year diary with 50 assets. The last benchmark computes the hourly candles of its value for one year. */
const doc = createLongHistory();
// The history leaves `sym` empty. Here `C1` gets `C1USDT`, while the cash asset keeps none.
for (const asset of doc.assets) if (asset.kind === 'market') asset.sym = `${asset.id}USDT`;
QZ.ex = { is: isExchangeOrAverage, marketKey: getPricingMarketKey } as NonNullable<typeof QZ.ex>;
engine.set(doc);
const lastDay = getStartOfDay(doc.days.at(-1)?.d ?? '');
const from = lastDay - 365 * DAY;
/**
 * Reuses only the four prices of the minute candles: their times are dropped and replaced by steps
 * of an hour, which gives 8760 rows.
 */
const hours = createMinuteCandles(365 * 24, from).map(([, ...prices], i): OhlcRow => [
  from + i * HOUR,
  prices[0],
  prices[1],
  prices[2],
  prices[3],
]);
/**
 * All markets share one array of candles. Assets without a market key fall together under the
 * empty name.
 */
const markets = new Map(doc.assets.map((asset) => [engine.mk(asset) ?? '', hours]));
const closes = { now: lastDay + DAY, live: null, prices: {}, lastOf: () => 1 };

await measure(
  'portfolio: a year of hours',
  () => new PortfolioValuation(engine, closes).buildCandles(markets, from, lastDay, HOUR),
  {
    limit: 1000,
  },
);
