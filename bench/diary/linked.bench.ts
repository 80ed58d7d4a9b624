/**
 * The time to import 10,000 trades of an exchange account into a portfolio, compared with computing the figures of that
 * portfolio once.
 */
import { computeDiary } from '../../src/diary/days/compute-diary';
import { NO_BITCOIN_AND_USDC_PRICES } from '../../src/diary/rates/market-snapshot';
import { getNoonOfDay, createLinkedDiary, createMove, createTrade, createFullSnapshot } from '../../src/linked/fixture';
import { applyAccountSnapshot } from '../../src/linked/history/apply-snapshot';
import { getLastMedian, measure } from '../measure';

const TRADES = 10_000;
const TIMES_THE_REBUILD = 10;

const coins = Array.from({ length: 30 }, (_, i) => `C${i}`);
const trades = Array.from({ length: TRADES }, (_, i) =>
  createTrade(`t${i}`, getNoonOfDay((80 * i) / TRADES), {
    base: coins[i % coins.length],
    side: i % 7 < 4 ? 'buy' : 'sell',
    px: 10 + (i % 13),
  }),
);
const moves = Array.from({ length: 80 }, (_, i) => createMove(`d${i}`, getNoonOfDay(i), 'USDT', 500));
// The account holds fewer coins than its trades result in, so the search for unrecorded withdrawals is measured, too.
const snapshot = createFullSnapshot(getNoonOfDay(81), Object.fromEntries(coins.map((code) => [code, 5])), {
  trades,
  moves,
});

function importAccountHistory() {
  const doc = createLinkedDiary('binance');
  applyAccountSnapshot(doc, doc.api, snapshot);
  computeDiary(doc, NO_BITCOIN_AND_USDC_PRICES);
  return doc;
}

const result = importAccountHistory();
await measure('rebuild of 10,000 trades', () => computeDiary(result, NO_BITCOIN_AND_USDC_PRICES));
await measure('an account’s history of 10,000 trades', importAccountHistory, {
  limitHere: TIMES_THE_REBUILD * getLastMedian(),
});
