/**
 * Exchange rates for operations that are older than the first closed day, which is the first day with stored closing
 * prices. These rates are stored in the settings (`diary/rates/rates-on-day.ts`). Here they are read and changed in the
 * form of closed days, so that the same code fills them in.
 */
import { getKnownExchangeRate, withExchangeRateAndConvertedPrices } from '../../diary/days/merge-day-records';
import type { ComputedDiary } from '../../diary/document/computed-diary';
import { getOrCompute } from '../../diary/document/get-or-compute';
import { engine } from '../../diary/engine';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import { listPortfolios } from '../../diary/registry/portfolio-registry';
import type { Day, DayRecord } from '../../diary/types';
import { getToday } from '../../foundation/time/days';

/**
 * The number of significant digits in stored rates. Rounding saves space, because years of trading have thousands of
 * rates.
 */
const DIGITS = 8;

/**
 * The days with operations before the first closed day. Days that will still be closed are left out, because they get
 * exchange rates of their own. Days on which a stake paid a reward in dollars are included.
 */
function findNeverClosedDays({ doc, views, ledger, index }: ComputedDiary): readonly Day[] {
  const [end, open] = [views[0]?.d ?? getToday(), new Set(engine.missingDays())];
  const paid = ledger.steps.filter(({ entries }) => entries.some(({ op }) => index.isCash(op.asset ?? '')));
  const days = [...doc.ops.filter(({ type }) => type !== 'note'), ...paid].map(({ d }) => d);
  return [...new Set(days)].filter((d) => d < end && !open.has(d)).toSorted();
}

const getNeverClosedDays = (computed: ComputedDiary): readonly Day[] =>
  getOrCompute(computed, 'days before the first', () => findNeverClosedDays(computed));

/**
 * Returns the days before the first closed one for which a currency's exchange rate is missing or only estimated, in
 * ascending order.
 */
export function listDaysBeforeFirstCloseNeedingRate(currency: string): DayRecord[] {
  const computed = requireComputedDiary();
  const { ratesBefore = {} } = computed.doc.settings;
  return getNeverClosedDays(computed).flatMap((d) => {
    const known = ratesBefore[d]?.[currency];
    const day: DayRecord = { d, src: 'auto' };
    if (!known) return day;
    return known.away ? withExchangeRateAndConvertedPrices(day, currency, known, () => []) : [];
  });
}

/**
 * Updates a currency's exchange rates for days before the first closed day, where the rate is missing or only
 * estimated. `updateDay` adds the new rate to a day. Returns how many days got a new rate. The caller has to
 * recalculate the diary.
 */
export function updateRatesBeforeFirstClosedDay(currency: string, updateDay: (day: DayRecord) => DayRecord): number {
  const computed = requireComputedDiary();
  const { settings } = computed.doc;
  const better = listDaysBeforeFirstCloseNeedingRate(currency).flatMap((day) => {
    const now = updateDay(day);
    const newRate = now === day ? null : getKnownExchangeRate(now, currency);
    return newRate ? { d: day.d, told: newRate } : [];
  });
  if (better.length === 0) return 0;
  // Rates of days that no longer need them are deleted, for example after the day's operations were deleted. If there
  // are several portfolios, all rates are kept, because another portfolio may need them.
  const needed = new Set(getNeverClosedDays(computed));
  const known = Object.entries(settings.ratesBefore ?? {}).filter(
    ([d]) => needed.has(d) || listPortfolios().length > 1,
  );
  const rates = Object.fromEntries(known);
  for (const { d, told: newRate } of better) {
    const rate = Number(newRate.rate.toPrecision(DIGITS));
    rates[d] = { ...rates[d], [currency]: { rate, ...(newRate.away && { away: newRate.away }) } };
  }
  settings.ratesBefore = rates;
  return better.length;
}
