/** The rates of finished days. */
import type { KnownRate } from '../../diary/days/known';
import { engine } from '../../diary/engine';
import type { Amounts, Day, Offers } from '../../diary/types';
import { pastRates } from '../rates/past-rates';

/** The ruble's have fields of their own. */
export interface DayRates {
  fx: number | null;
  fxBuy: number | null;
  fxs: Amounts | null;
  fxb: Amounts | null;
  fxAway?: Amounts;
}

function orNull(rates: Amounts): Amounts | null {
  return Object.keys(rates).length > 0 ? rates : null;
}

/**
 * Asked for all days at once. `offered` holds what the exchangers themselves said on a day. A rate that can't be had yet
 * stays open: that of now belongs to none of them.
 */
export async function ratesOfDays(
  days: readonly Day[],
  offered: ReadonlyMap<Day, Offers>,
): Promise<(day: Day) => DayRates> {
  const codes = engine.fiatCodes();
  const coins = Object.entries(engine.ratesNow() ?? {}).filter(([code]) => !codes.includes(code));
  const reckoned = new Map(
    await Promise.all(
      codes.map(async (code) => {
        const silent = days.filter((day) => !offered.get(day)?.sell[code]);
        return [code, await pastRates(code, silent)] as const;
      }),
    ),
  );
  return (day) => {
    const { sell, buy } = offered.get(day) ?? { sell: {}, buy: {} };
    const fxs: Amounts = Object.assign(Object.create(null), Object.fromEntries(coins));
    const fxAway: Amounts = Object.create(null);
    for (const code of codes) {
      const { rate, away }: Partial<KnownRate> = sell[code]
        ? { rate: sell[code] }
        : (reckoned.get(code)?.get(day) ?? {});
      if (rate) fxs[code] = rate;
      if (away) fxAway[code] = away;
    }
    const { RUB: fx = null, ...others } = fxs;
    const { RUB: fxBuy = null, ...othersBuy } = buy;
    return { fx, fxBuy, fxs: orNull(others), fxb: orNull(othersBuy), ...(orNull(fxAway) && { fxAway }) };
  };
}
