/**
 * Writes the stored exchanger quotes into closed days, so that a day has the same exchange rates in every portfolio,
 * whichever device has closed it.
 */
import { updateDayRecords } from '../document/update-day-records';
import { getExchangeRateSettings } from '../document/currencies';
import { isAwaitingMidnightRate, mergeExchangerQuotes, MAX_QUOTE_DAYS } from '../rates/exchanger-history';
import type { Settings } from '../settings';
import type { DayRecord, Diary, ExchangerQuotesByDay, ExchangerQuote } from '../types';
import { isImportedDay } from './day-views';
import {
  getKnownExchangeRate,
  type AssetsByCurrencyLookup,
  withExchangeRateAndConvertedPrices,
} from './merge-day-records';

/**
 * Copies exchanger quotes from closed days and the live record into the settings. Earlier versions stored no quotes in
 * the settings.
 */
export function migrateExchangerQuotesToSettings({ days, live, settings }: Diary): void {
  const found: ExchangerQuotesByDay = {};
  const add = (
    day: string,
    currency: string,
    rate: number | null | undefined,
    buy: number | null | undefined,
  ): void => {
    if (rate && !settings.heard?.[day]?.[currency]) (found[day] ??= {})[currency] = { rate, ...(buy && { buy }) };
  };
  for (const day of days.slice(-MAX_QUOTE_DAYS)) {
    if (isImportedDay(day) || !(day.fxBuy || day.fxb)) continue;
    for (const currency of ['RUB', ...Object.keys(day.fxb ?? {})]) {
      const { rate, buy } = getKnownExchangeRate(day, currency) ?? {};
      if (buy) add(day.d, currency, rate, buy);
    }
  }
  for (const [day, { sell, buy }] of Object.entries(live?.offered ?? {})) {
    for (const currency of Object.keys(sell)) add(day, currency, sell[currency], buy[currency]);
  }
  if (Object.keys(found).length > 0) settings.heard = mergeExchangerQuotes(settings.heard, found);
  delete live?.offered;
}

/**
 * Returns the exchanger quotes that should replace exchange rates of a closed day. A quote is left out if it equals the
 * day's rate, or if it still has to be adjusted to the market's rate at the end of the day. It is also left out if the
 * day has the manual rate from the settings, because the user has set that rate.
 */
function findDifferingQuotes(day: DayRecord, settings: Settings): [code: string, heard: ExchangerQuote][] {
  const rates = settings.heard?.[day.d];
  if (!rates || isImportedDay(day)) return [];
  return Object.entries(rates).filter(([currency, quote]) => {
    const { rate, buy } = getKnownExchangeRate(day, currency) ?? {};
    const isSame = rate === quote.rate && (!quote.buy || buy === quote.buy);
    const isKept = isSame || (rate && rate === getExchangeRateSettings(settings, currency).manual);
    return !isKept && quote.rate > 0 && !isAwaitingMidnightRate(quote);
  });
}

/**
 * Writes exchanger quotes into closed days. Returns how many days changed. If any did, the caller must recompute the
 * diary's figures.
 */
export function applyExchangerQuotesToClosedDays(
  { days, settings }: Pick<Diary, 'days' | 'settings'>,
  listAssetIdsInCurrency: AssetsByCurrencyLookup,
): number {
  return updateDayRecords(days, (day) =>
    findDifferingQuotes(day, settings).reduce(
      (changedDay, [currency, quote]) =>
        withExchangeRateAndConvertedPrices(changedDay, currency, quote, listAssetIdsInCurrency),
      day,
    ),
  );
}
