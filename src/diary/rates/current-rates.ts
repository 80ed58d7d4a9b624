/**
 * The current exchange rates of the dollar. Code that converts amounts follows these rules, because a difference
 * between two rates would appear as income:
 *
 * - Amounts of today are converted at the current rate, and those of a closed day at the day's own rate.
 * - Values of two days are compared at the rates of these two days.
 * - The dollar price of a currency held as an asset follows from the exchange rate (`getNonDollarFiatCurrency`).
 * - An operation with such a currency has its own rate (`operation-rates.ts`), so the paid amount stays as entered.
 */
import { isOlderThan } from '../../foundation/time/age';
import { getEndOfDay } from '../../foundation/time/days';
import { DAY } from '../../foundation/time/durations';
import { createAmounts, type ComputedDiary } from '../document/computed-diary';
import {
  listCurrenciesWithDailyResults,
  getExchangeRateSettings,
  getStoredExchangeRates,
  isUsdUsdtOrUnspecified,
  getLatestExchangeRate,
} from '../document/currencies';
import { compareByTime } from '../document/moments';
import { getOrCompute } from '../document/get-or-compute';
import { listRequiredFiatCodes, getNonDollarFiatCurrency } from '../document/asset-currency';
import type { BitcoinAndUsdcPrices } from './market-snapshot';
import { getDayExchangeRate } from './day-in-currency';
import type { Amounts, DayView, Operation } from '../types';

/** The parts of a computed diary that determine the current exchange rates. */
export type RateInputs = Pick<ComputedDiary, 'doc' | 'views' | 'index' | 'memo'>;

function firstPositive(...rates: (number | null | undefined | (() => number | null))[]): number | null {
  for (const candidate of rates) {
    const rate = typeof candidate === 'function' ? candidate() : candidate;
    if (rate != null && rate > 0) return rate;
  }
  return null;
}

/** The exchange rate of the newest closed day that ended after the moment `after` and not later than `until`. */
function lastDayRate({ views }: RateInputs, currency: string, after = -Infinity, until = Infinity): number | null {
  for (let i = views.length - 1; i >= 0; i--) {
    const view = views[i] as DayView;
    const end = getEndOfDay(view.d);
    if (end <= after) return null;
    if (end > until) continue;
    const rate = getDayExchangeRate(view, currency, true);
    if (rate != null && rate > 0) return rate;
  }
  return null;
}

function findLastPricedOperation({ doc }: RateInputs, currency: string): Operation | undefined {
  const money = new Set(doc.assets.filter((asset) => getNonDollarFiatCurrency(asset) === currency).map(({ id }) => id));
  const paid = doc.ops.filter(({ asset = '', price }) => money.has(asset) && Number(price) > 0);
  return paid.toSorted(compareByTime).at(-1);
}

/**
 * The current exchange rate can be derived from the price in the user's last operation with a currency. If this
 * operation took place longer than this before the diary was created, its price is too old.
 */
const MAX_TIME_BEFORE_DIARY_MS = 30 * DAY;

/**
 * Returns the exchange rate that follows from the price in the user's last operation with the currency; null if there
 * is none or it is too old. The rate isn't stored, so that correcting a wrong price also corrects the rate.
 */
function getLastPaidRate(computed: RateInputs, currency: string): number | null {
  const last = getOrCompute(computed, `last paid ${currency}`, () => findLastPricedOperation(computed, currency));
  return last && getEndOfDay(last.d) >= (computed.doc.createdAt || 0) - MAX_TIME_BEFORE_DIARY_MS
    ? 1 / Number(last.price)
    : null;
}

/** Units of a currency for one dollar now, null when unknown. */
export function getCurrentExchangeRate(
  computed: RateInputs,
  currency: string | null | undefined,
  market: BitcoinAndUsdcPrices,
): number | null {
  if (isUsdUsdtOrUnspecified(currency) || !currency) return 1;
  if (currency === 'BTC') {
    const price = market.btc || computed.views.at(-1)?.btcPx;
    return price ? 1 / price : null;
  }
  if (currency === 'USDC') return 1 / (market.usdc || computed.index.getLastPrice('USDC') || 1);

  const { settings } = computed.doc;
  const latest = getLatestExchangeRate(settings, currency);
  return firstPositive(
    // A day that ended after the latest rate was received has a newer rate.
    () => lastDayRate(computed, currency, latest.at, Date.now()),
    latest.rate,
    () => lastDayRate(computed, currency),
    getExchangeRateSettings(settings, currency).manual,
    getStoredExchangeRates(settings, currency).cb?.value,
    () => getLastPaidRate(computed, currency),
  );
}

/**
 * Units of a currency that exchangers charge for one dollar now. Null if there is no recent quote, or if the currency's
 * rate comes from another source, which has only one rate for buying and selling.
 */
export function getBuyRate({ doc }: RateInputs, currency: string): number | null {
  const { buy, at } = getLatestExchangeRate(doc.settings, currency);
  return buy && !isOlderThan(at, DAY) ? buy : null;
}

export function getCurrentDollarRateInRubles(computed: RateInputs, market: BitcoinAndUsdcPrices): number | null {
  return getCurrentExchangeRate(computed, 'RUB', market);
}

function collectRates(codes: readonly string[], rateOf: (currency: string) => number | null): Amounts | null {
  const rates = createAmounts();
  for (const currency of codes) {
    const found = rateOf(currency);
    if (found != null && found > 0) rates[currency] = found;
  }
  return Object.keys(rates).length > 0 ? rates : null;
}

/**
 * Returns the codes of the national currencies whose exchange rates the diary needs. They are cached, because they are
 * needed at every price update.
 */
const getCachedFiatCodes = (computed: RateInputs): readonly string[] =>
  getOrCompute(computed, 'money', () => listRequiredFiatCodes(computed.doc));

/**
 * The current exchange rates that a day stores in `fxs`. The rates of the ruble and of bitcoin have fields of their
 * own.
 */
export function getRatesExceptRubleAndBitcoin(computed: RateInputs, market: BitcoinAndUsdcPrices): Amounts | null {
  const codes = new Set([...listCurrenciesWithDailyResults(computed.doc.settings), ...getCachedFiatCodes(computed)]);
  return collectRates(
    [...codes].filter((currency) => currency !== 'RUB' && currency !== 'BTC'),
    (currency) => getCurrentExchangeRate(computed, currency, market),
  );
}

/** The rates at which exchangers sell dollars now: units of each currency for one dollar. The ruble isn't included. */
export function getCurrentBuyRates(computed: RateInputs): Amounts | null {
  const codes = getCachedFiatCodes(computed).filter((currency) => currency !== 'RUB');
  return collectRates(codes, (currency) => getBuyRate(computed, currency));
}
