/**
 * The time to turn a long history of an exchange account into a portfolio, compared with one rebuild of that portfolio.
 */
import { computeDiary } from '../../src/diary/days/compute-diary';
import { EMPTY_MARKET_SNAPSHOT } from '../../src/diary/rates/market-snapshot';
import { day, linked, move, trade, createFullSnapshot } from '../../src/linked/fixture';
import { applySnapshot } from '../../src/linked/history/apply-snapshot';
import { lastMedian, measure } from '../measure';

const TRADES = 10_000;
const TIMES_THE_REBUILD = 10;

const coins = Array.from({ length: 30 }, (_, i) => `C${i}`);
const trades = Array.from({ length: TRADES }, (_, i) =>
  trade(`t${i}`, day((80 * i) / TRADES), {
    base: coins[i % coins.length],
    side: i % 7 < 4 ? 'buy' : 'sell',
    px: 10 + (i % 13),
  }),
);
const moves = Array.from({ length: 80 }, (_, i) => move(`d${i}`, day(i), 'USDT', 500));
// The account holds less than its trades leave, so the search for unrecorded withdrawals is measured too.
const snapshot = createFullSnapshot(day(81), Object.fromEntries(coins.map((code) => [code, 5])), { trades, moves });

function applied() {
  const doc = linked('binance');
  applySnapshot(doc, doc.api, snapshot);
  computeDiary(doc, EMPTY_MARKET_SNAPSHOT);
  return doc;
}

const result = applied();
await measure('rebuild of 10,000 trades', () => computeDiary(result, EMPTY_MARKET_SNAPSHOT));
await measure('an account’s history of 10,000 trades', applied, {
  limitHere: TIMES_THE_REBUILD * lastMedian(),
});
