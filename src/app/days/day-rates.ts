/** Fetches the exchange rates with which finished days are closed. */
import type { KnownRate } from '../../diary/days/merge-day-records';
import { engine } from '../../diary/engine';
import type { Amounts, Day } from '../../diary/types';
import { SECOND } from '../../foundation/time/durations';
import { waitAtMost, withTimeout } from '../../foundation/time/waiting';
import { adjustExchangerQuotesToMidnightRates } from '../rates/exchanger-quotes';
import { fetchPastExchangeRates } from '../rates/past-rates';

/**
 * The exchange rates with which a day is closed, in units for one dollar. `fx` and `fxBuy` are for the ruble, `fxs` and
 * `fxb` for the other currencies. `fxBuy` and `fxb` are what exchangers charged for a dollar. `fxAway` tells by
 * currency how uncertain an estimated rate is (see `KnownRate.away`).
 */
export interface ClosingExchangeRates {
  fx: number | null;
  fxBuy: number | null;
  fxs: Amounts | null;
  fxb: Amounts | null;
  fxAway?: Amounts;
}

function nullIfEmpty(rates: Amounts): Amounts | null {
  return Object.keys(rates).length > 0 ? rates : null;
}

/**
 * The time limit for each of the two steps that get the exchange rates of finished days: adjusting the exchanger
 * quotes, and fetching past rates. Rates that don't arrive in time are left out, and the days are closed without them.
 */
const TIMEOUT = 20 * SECOND;

/**
 * Fetches the exchange rates of all given days at once. The returned function gives the rates of one day. If a national
 * currency's rate isn't available yet, it is left out, because the current rate may differ from that day's. If USDC is
 * a display currency, it gets its current rate. Bitcoin isn't included, because a day stores its price separately.
 */
export async function fetchClosingExchangeRates(days: readonly Day[]): Promise<(day: Day) => ClosingExchangeRates> {
  await waitAtMost(TIMEOUT, adjustExchangerQuotesToMidnightRates());
  const codes = engine.fiatCodes();
  const coins = Object.entries(engine.ratesNow() ?? {}).filter(([code]) => !codes.includes(code));
  const exchangerQuotes = engine.heardSoFar();
  const fetchedRates = new Map(
    await Promise.all(
      codes.map(async (code) => {
        const daysWithoutQuote = days.filter((day) => !exchangerQuotes[day]?.[code]);
        const rates = withTimeout(fetchPastExchangeRates(code, daysWithoutQuote), TIMEOUT);
        return [code, await rates.catch(() => null)] as const;
      }),
    ),
  );
  return (day) => {
    const fxs: Amounts = Object.assign(Object.create(null), Object.fromEntries(coins));
    const fxb: Amounts = Object.create(null);
    const fxAway: Amounts = Object.create(null);
    for (const code of codes) {
      const { rate, buy, away }: Partial<KnownRate> =
        exchangerQuotes[day]?.[code] ?? fetchedRates.get(code)?.get(day) ?? {};
      if (rate) fxs[code] = rate;
      if (buy) fxb[code] = buy;
      if (away) fxAway[code] = away;
    }
    const { RUB: fx = null, ...others } = fxs;
    const { RUB: fxBuy = null, ...othersBuy } = fxb;
    return { fx, fxBuy, fxs: nullIfEmpty(others), fxb: nullIfEmpty(othersBuy), ...(nullIfEmpty(fxAway) && { fxAway }) };
  };
}
