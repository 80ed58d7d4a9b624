/** Past prices of the dollar in bitcoin, from daily candles. One request covers several years. */
import type { KnownRate } from '../../diary/days/merge-day-records';
import type { Day, EpochMilliseconds } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { ex } from '../../market/ex';
import { series } from '../../market/series';
import { yahoo } from '../../market/shares/yahoo';

/**
 * The first day for which Yahoo Finance has a price of bitcoin. Exchanges have prices only since the summer of 2017.
 */
const FIRST_DAY = '2014-09-17';

async function fetchCloses(first: EpochMilliseconds, end: EpochMilliseconds): Promise<Map<EpochMilliseconds, number>> {
  const candles = await ex.klinesRange(series.btcKey(), '1D', first, end, { bg: true }).catch(() => []);
  const fromExchanges = candles.map(({ t, c }) => [t, c] as const);
  if (fromExchanges.some(([t]) => t === first)) return new Map(fromExchanges);
  const earlier = await yahoo.history('BTC-USD', '1D', first, end).catch(() => []);
  return new Map([...earlier.map(([t, , , , c]) => [t, c] as const), ...fromExchanges]);
}

/**
 * Returns the price of one dollar in bitcoin for each of the given days, which have to be in ascending order. Days
 * without a price are missing in the result.
 */
export async function fetchPastBitcoinPerDollar(_currency: string, days: readonly Day[]): Promise<Map<Day, KnownRate>> {
  const known = days.filter((day) => day >= FIRST_DAY);
  const [first, last] = [known[0], known.at(-1)];
  if (!first || !last) return new Map();
  const prices = await fetchCloses(Date.parse(first), Date.parse(last) + DAY);
  return new Map(
    known.flatMap((day) => {
      const price = prices.get(Date.parse(day));
      return price ? [[day, { rate: 1 / price }]] : [];
    }),
  );
}
