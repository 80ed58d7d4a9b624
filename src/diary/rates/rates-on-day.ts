/**
 * What a dollar cost on the day on which something was bought or sold. A closed day tells that itself. Of the days before the first closed
 * one the settings keep it, since it is true for every portfolio (`app/rates/days-before.ts` asks for it).
 */
import { positiveOrNull } from '../../foundation/type-guards';
import { createAmounts, type ComputedDiary } from '../document/computed-diary';
import { getOrCompute } from '../document/get-or-compute';
import type { Day } from '../types';
import { type DayRates, getRateOfDay } from './day-in-currency';

type Dated = Pick<ComputedDiary, 'doc' | 'views' | 'viewByDate' | 'memo'>;

function ratesOfFirst({ views }: Dated): DayRates {
  const first = views[0] ?? null;
  const bitcoins = getRateOfDay(first, 'BTC', true);
  return { fx: getRateOfDay(first, 'RUB', true), btcPx: bitcoins && 1 / bitcoins, fxs: createAmounts(first?.fxs) };
}

/** As long as a rate of a day before the first closed one isn't known, that one's holds. Null for any other day that isn't closed. */
export function getRatesOnDay(book: Dated, day: Day): DayRates | null {
  const [first] = book.views;
  if (first && day >= first.d) return book.viewByDate.get(day) ?? null;
  const rates = getOrCompute(book, 'rates of the first day', () => ratesOfFirst(book));
  const known = book.doc.settings.ratesBefore?.[day];
  if (!known) return rates;
  const fxs = createAmounts(rates.fxs);
  for (const code in known) fxs[code] = positiveOrNull(known[code]?.rate) ?? fxs[code] ?? 0;
  const { RUB: fx, BTC: bitcoins } = fxs;
  return { fx: fx || rates.fx, btcPx: bitcoins ? 1 / bitcoins : rates.btcPx, fxs };
}
