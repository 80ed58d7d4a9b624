/**
 * Finds the exchange rates of a day, for example the day of a purchase. A closed day contains its own rates. Those of
 * days before the first closed one are stored in the settings, since they are the same for every portfolio
 * (`app/rates/rates-before-first-close.ts` requests them).
 */
import { positiveOrNull } from '../../foundation/type-guards';
import { createAmounts, type ComputedDiary } from '../document/computed-diary';
import { getOrCompute } from '../document/get-or-compute';
import type { Day } from '../types';
import { type DayRates, getDayExchangeRate } from './day-in-currency';

type DiaryWithViews = Pick<ComputedDiary, 'doc' | 'views' | 'viewByDate' | 'memo'>;

function getRatesOfFirstClosedDay({ views }: DiaryWithViews): DayRates {
  const first = views[0] ?? null;
  const bitcoinRate = getDayExchangeRate(first, 'BTC', true);
  return {
    fx: getDayExchangeRate(first, 'RUB', true),
    btcPx: bitcoinRate && 1 / bitcoinRate,
    fxs: createAmounts(first?.fxs),
  };
}

/**
 * The exchange rates of a day. A day before the first closed one uses the rates of that first closed day until its own
 * are known. Returns null for a later day that isn't closed.
 */
export function getExchangeRatesOnDay(computed: DiaryWithViews, day: Day): DayRates | null {
  const [first] = computed.views;
  if (first && day >= first.d) return computed.viewByDate.get(day) ?? null;
  const rates = getOrCompute(computed, 'rates of the first day', () => getRatesOfFirstClosedDay(computed));
  const known = computed.doc.settings.ratesBefore?.[day];
  if (!known) return rates;
  const fxs = createAmounts(rates.fxs);
  for (const currency in known) fxs[currency] = positiveOrNull(known[currency]?.rate) ?? fxs[currency] ?? 0;
  const { RUB: fx, BTC: bitcoinRate } = fxs;
  return { fx: fx || rates.fx, btcPx: bitcoinRate ? 1 / bitcoinRate : rates.btcPx, fxs };
}
