/** The time to compute today's figures from live prices, and to close 400 missed days. */
import { closeDay, listUnclosedDays } from '../../src/diary/days/close-day';
import { createLiveView } from '../../src/diary/days/live-view';
import { NO_BITCOIN_AND_USDC_PRICES } from '../../src/diary/rates/market-snapshot';
import { migrateDiary } from '../../src/diary/opening/migrate';
import type { PriceTable } from '../../src/diary/types';
import { computeDiary } from '../../src/diary/days/compute-diary';
import { addDays } from '../../src/foundation/time/days';
import { HISTORY_ASSETS, HISTORY_DAYS, FIRST_DAY, createLongHistory } from '../long-history';
import { getLastMedian, measure } from '../measure';

const doc = createLongHistory();
migrateDiary(doc);
/**
 * Covers `C1` to `C49`, with prices from 10 to 10.48. The remaining asset is `USDT`, which is
 * cash.
 */
const closes = Object.fromEntries(Array.from({ length: HISTORY_ASSETS - 1 }, (_, i) => [`C${i + 1}`, 10 + i / 100]));
const prices: PriceTable = Object.fromEntries(Object.entries(closes).map(([id, p]) => [id, { p, ch24: 0.01 }]));

/**
 * The history closes days 0 to 3649, so this is the first day after it and no day is missing yet.
 */
const today = addDays(FIRST_DAY, HISTORY_DAYS);
const computed = computeDiary(doc, NO_BITCOIN_AND_USDC_PRICES, today);
await measure('live view of ten years', () => createLiveView(computed, prices, today, NO_BITCOIN_AND_USDC_PRICES), {
  limit: 1,
});

await measure('rebuild before an absence', () => computeDiary(doc, NO_BITCOIN_AND_USDC_PRICES, today));
/**
 * Has to be read right after the rebuild, because the next measurement replaces the median.
 */
const rebuild = getLastMedian();
const returnDay = addDays(today, 400);
await measure(
  '400 missed days, one after the other',
  () => {
    // The job runs many times. With its own array of days, each run has the same 400 days to
    // close.
    const days = [...doc.days];
    let caughtUp = computeDiary({ ...doc, days }, NO_BITCOIN_AND_USDC_PRICES, returnDay);
    // The list is made once, before the first day is closed; each step then continues from the
    // result of the previous one.
    for (const day of listUnclosedDays(caughtUp, returnDay)) {
      caughtUp = closeDay(caughtUp, day, closes, { src: 'auto' }, NO_BITCOIN_AND_USDC_PRICES, returnDay) ?? caughtUp;
    }
    // If `closeDay` returned nothing for a day, the loop kept the old result, so the count would
    // be below 3650 + 400 = 4050 here.
    if (caughtUp.views.length !== HISTORY_DAYS + 400) throw new Error('days are missing');
  },
  { limitHere: 10 * rebuild },
);
