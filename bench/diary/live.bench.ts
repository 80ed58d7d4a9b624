/** What the live loop asks of the diary engine: today's figures on every tick, and the days of a long absence. */
import { closeDay, missingDays } from '../../src/diary/days/closing';
import { liveView } from '../../src/diary/days/live';
import { NO_MARKET } from '../../src/diary/rates/market-now';
import { migrate } from '../../src/diary/opening/migrate';
import type { PriceTable } from '../../src/diary/types';
import { rebuildBook } from '../../src/diary/days/rebuild';
import { addDays } from '../../src/foundation/time/days';
import { ASSETS, DAYS, FIRST, longHistory } from '../history';
import { lastMedian, measure } from '../measure';

const doc = longHistory();
migrate(doc);
const closes = Object.fromEntries(Array.from({ length: ASSETS - 1 }, (_, i) => [`C${i + 1}`, 10 + i / 100]));
const prices: PriceTable = Object.fromEntries(Object.entries(closes).map(([id, p]) => [id, { p, ch24: 0.01 }]));

const today = addDays(FIRST, DAYS);
const book = rebuildBook(doc, NO_MARKET, today);
await measure('live view of ten years', () => liveView(book, prices, today, NO_MARKET), { limit: 1 });

await measure('rebuild before an absence', () => rebuildBook(doc, NO_MARKET, today));
const rebuild = lastMedian();
const back = addDays(today, 400);
await measure(
  '400 missed days, one after the other',
  () => {
    const days = [...doc.days];
    let caughtUp = rebuildBook({ ...doc, days }, NO_MARKET, back);
    for (const day of missingDays(caughtUp, back)) {
      caughtUp = closeDay(caughtUp, day, closes, { src: 'auto' }, NO_MARKET, back) ?? caughtUp;
    }
    if (caughtUp.views.length !== DAYS + 400) throw new Error('days are missing');
  },
  { limitHere: 10 * rebuild },
);
