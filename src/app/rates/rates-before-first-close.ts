/**
 * The days before the first closed one on which something was done. They have their rates in the settings (`diary/rates/before.ts`), and
 * get them, and better ones, as closed days do: so they are read and changed as such.
 */
import { getKnownRate, withRate } from '../../diary/days/merge-day-records';
import type { ComputedDiary } from '../../diary/document/computed-diary';
import { getOrCompute } from '../../diary/document/get-or-compute';
import { engine } from '../../diary/engine';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import { list } from '../../diary/registry/portfolio-registry';
import type { Day, DayRecord } from '../../diary/types';
import { dayNow } from '../../foundation/time/days';

/** Years of trading have thousands of them. */
const DIGITS = 8;

/** Those that are still to be closed will have rates of their own. A stake's dollars count as paid, too, and its coins cost nothing. */
function datesBefore({ doc, views, walk, index }: ComputedDiary): readonly Day[] {
  const [end, open] = [views[0]?.d ?? dayNow(), new Set(engine.missingDays())];
  const paid = walk.steps.filter(({ entries }) => entries.some(({ op }) => index.isCash(op.asset ?? '')));
  const days = [...doc.ops.filter(({ type }) => type !== 'note'), ...paid].map(({ d }) => d);
  return [...new Set(days)].filter((d) => d < end && !open.has(d)).toSorted();
}

const dates = (book: ComputedDiary): readonly Day[] =>
  getOrCompute(book, 'days before the first', () => datesBefore(book));

/** Those whose rate of a currency may get better, in order. */
export function listDaysBeforeFirstClose(code: string): DayRecord[] {
  const book = requireComputedDiary();
  const { ratesBefore = {} } = book.doc.settings;
  return dates(book).flatMap((d) => {
    const known = ratesBefore[d]?.[code];
    const day: DayRecord = { d, src: 'auto' };
    if (!known) return day;
    return known.away ? withRate(day, code, known, () => []) : [];
  });
}

/** Answers how many rates are new. The rebuild is the caller's. */
export function updateRatesBeforeFirstClose(code: string, change: (day: DayRecord) => DayRecord): number {
  const book = requireComputedDiary();
  const { settings } = book.doc;
  const better = listDaysBeforeFirstClose(code).flatMap((day) => {
    const now = change(day);
    const told = now === day ? null : getKnownRate(now, code);
    return told ? { d: day.d, told } : [];
  });
  if (better.length === 0) return 0;
  // Days on which nothing is left any more go. Where there are other portfolios, these may need them.
  const needed = new Set(dates(book));
  const known = Object.entries(settings.ratesBefore ?? {}).filter(([d]) => needed.has(d) || list().length > 1);
  const rates = Object.fromEntries(known);
  for (const { d, told } of better) {
    const rate = Number(told.rate.toPrecision(DIGITS));
    rates[d] = { ...rates[d], [code]: { rate, ...(told.away && { away: told.away }) } };
  }
  settings.ratesBefore = rates;
  return better.length;
}
