/**
 * Selects the source of a currency's exchange rates: its central bank or, if that doesn't report past days, the market.
 * Current and past rates need the same source, or their difference would appear as income.
 */
import { isOlderThan } from '../../foundation/time/age';
import { DAY, SECOND } from '../../foundation/time/durations';
import { withTimeout } from '../../foundation/time/waiting';
import { cb, type OfficialRate } from '../../market/rates/cb';

export const MARKET_RATE_SOURCE = 'yahoo';
/**
 * How long a source may fail before another one replaces it. It is more than a day, so that a single failure doesn't
 * change the source for users who open the app once a day.
 */
const MAX_FAILURE_TIME = 1.5 * DAY;
/**
 * How long to wait for a bank that failed the last time. If the bank doesn't respond in this time, the market's rate is
 * used.
 */
export const SLOW_BANK_TIMEOUT = 5 * SECOND;

export type KnownRateSource = Partial<Pick<OfficialRate, 'src' | 'ts'>>;

/** The usual source of a currency's rates: the id of its bank, or that of the market. */
export function getBankOrMarketRateSource(currency: string): string {
  const bank = cb.of(currency);
  return cb.P[bank]?.onDate ? bank : MARKET_RATE_SOURCE;
}

function fetchBankRate(code: string, known: KnownRateSource | null): Promise<OfficialRate> {
  const asked = cb.today(code);
  return known?.src === MARKET_RATE_SOURCE
    ? withTimeout(asked, SLOW_BANK_TIMEOUT).catch(() => cb.onMarket(code))
    : asked;
}

/**
 * Fetches the latest exchange rate. If `preferredSource` doesn't respond, another source's rate is returned. But if the
 * stored rate is from the preferred source and not older than `MAX_FAILURE_TIME`, the function throws an error instead,
 * so that the stored rate isn't replaced.
 */
export async function fetchLatestExchangeRate(
  currency: string,
  storedRateSource: KnownRateSource | null,
  preferredSource: string = getBankOrMarketRateSource(currency),
): Promise<OfficialRate> {
  const latestRate = await (preferredSource === MARKET_RATE_SOURCE
    ? cb.onMarket(currency).catch(() => cb.today(currency))
    : fetchBankRate(currency, storedRateSource));
  if (
    latestRate.src !== preferredSource &&
    storedRateSource?.src === preferredSource &&
    !isOlderThan(storedRateSource.ts, MAX_FAILURE_TIME)
  )
    throw new Error(`${cb.srcName(preferredSource)} is silent`);
  return latestRate;
}
