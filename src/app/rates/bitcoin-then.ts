/** How many bitcoins a dollar was at the end of past days, by bitcoin's days: years of them are one answer. */
import type { KnownRate } from '../../diary/days/known';
import type { Day } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { ex } from '../../market/ex';
import { series } from '../../market/series';

/** `days` ascend. One that nobody tells is missing. */
export async function bitcoinThen(_: string, days: readonly Day[]): Promise<Map<Day, KnownRate>> {
  const [first, last] = [days[0], days.at(-1)];
  if (!first || !last) return new Map();
  const asked = ex.klinesRange(series.btcKey(), '1D', Date.parse(first), Date.parse(last) + DAY, { bg: true });
  const candles = await asked.catch(() => []);
  const closes = new Map(candles.map(({ t, c }) => [t, c]));
  return new Map(
    days.flatMap((day) => {
      const price = closes.get(Date.parse(day));
      return price ? [[day, { rate: 1 / price }]] : [];
    }),
  );
}
