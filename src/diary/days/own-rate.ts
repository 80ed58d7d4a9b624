/** The person's own rate of a currency was mistyped, and is corrected: past days that were entered meanwhile had been valued by it. */
import type { Book } from '../document/book';
import { changeDays } from '../document/change-days';
import { fiatCfg } from '../document/currencies';
import { quotedIn } from '../document/quote-money';
import type { Day, DayRecord, LedgerEntry } from '../types';
import { madeAt } from '../../foundation/helpers';
import { dayStartMs } from '../../foundation/time/days';
import { isReport } from './day-views';
import { knownRate, withRate } from './known';

/** A dollar hardly moves so far within a day: by less the rate has changed, and the days before were right. */
const MISTYPED = 0.05;

/** The days that were closed only today, since what was entered today begins earlier than all else. On any other its rate has held. */
function enteredToday({ doc, views, walk }: Book, today: Day): DayRecord[] {
  const [first] = walk.steps;
  if (!first || doc.baseline || views.some(isReport)) return [];
  const isOld = ({ op }: LedgerEntry): boolean => madeAt(op.id) < dayStartMs(today);
  const end = walk.steps.find(({ entries }) => entries.some(isOld))?.d ?? today;
  return doc.days.filter(({ d }) => d >= first.d && d < end);
}

/** To be asked before the new rate is stored. Answers how many days have it now; the rebuild is the caller's. */
export function correctOwnRate(book: Book, code: string, rate: number, today: Day): number {
  const { doc } = book;
  const { src, manual } = fiatCfg(doc.settings, code);
  if (src !== 'manual' || !manual || !(rate > 0) || Math.abs(rate / manual - 1) < MISTYPED) return 0;
  // Where something is quoted in it, operations have dollars by the old rate, too: their days go along with them.
  if (quotedIn(doc)(code).length > 0) return 0;
  const days = new Set(enteredToday(book, today));
  const isByIt = (day: DayRecord): boolean => {
    const known = knownRate(day, code);
    return known?.rate === manual && !known.buy;
  };
  // It has held on a later day: it has changed since, and was no mistake.
  const last = doc.days.findLast(isByIt);
  if (!last || !days.has(last)) return 0;
  // Where a source has told some of them, the others may be its word as well.
  if (![...days].every(isByIt)) return 0;
  return changeDays(doc.days, (day) => (days.has(day) ? withRate(day, code, { rate }, () => []) : day));
}
