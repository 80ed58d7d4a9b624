/**
 * Stores the exchanger quotes of past days. They can't be requested later, and they are the same for every portfolio,
 * so the app has one record of them that is copied to other portfolios and devices. Quotes of the current day still
 * change and stay among the current rates until the day is over.
 */
import { addDays, formatIsoDay } from '../../foundation/time/days';
import {
  getExchangeRateSettings,
  getStoredExchangeRates,
  getRateTimestamp,
  listCurrenciesWithRates,
  copyNewerExchangeRates,
  storeExchangeRate,
} from '../document/currencies';
import type { Settings } from '../settings';
import type { BankRate, Day, ExchangerQuotesByDay, ExchangerQuote } from '../types';

/**
 * The greatest number of days for which exchanger quotes are stored; the quotes of older days are deleted. A portfolio
 * needs these quotes to close past days, for example after a long absence, and to correct days that were closed at
 * another rate.
 */
export const MAX_QUOTE_DAYS = 400;

/**
 * Whether an exchanger quote can still be adjusted to the market's exchange rate at the end of its day. False if the
 * quote was adjusted already, or if it contains neither its time nor the market's rate at that time, like the quotes
 * that are copied from closed days.
 */
export const isAwaitingMidnightRate = ({ market, at, over }: ExchangerQuote): boolean => !over && Boolean(market || at);

/**
 * Returns how well a quote tells the exchange rate at the end of its day. The result is 3 if the quote has been
 * adjusted for the market's change until the end of the day, 2 if this can still be done, 1 if it can't be done, and 0
 * if there is no quote.
 */
const rankQuote = (quote?: ExchangerQuote): number =>
  quote?.over ? 3 : quote && isAwaitingMidnightRate(quote) ? 2 : Number(Boolean(quote));

function mergeQuotesOfDay(
  first: ExchangerQuotesByDay[Day] = {},
  other: ExchangerQuotesByDay[Day] = {},
): ExchangerQuotesByDay[Day] {
  const better = Object.entries(other).filter(([currency, quote]) => rankQuote(quote) > rankQuote(first[currency]));
  return { ...first, ...Object.fromEntries(better) };
}

/**
 * Merges two records of exchanger quotes and keeps the newest `MAX_QUOTE_DAYS` days. If both have a quote for the same
 * day and currency, the one with the higher `rankQuote` is kept. If both have the same rank, the quote in `first` is
 * kept.
 */
export function mergeExchangerQuotes(
  first: ExchangerQuotesByDay = {},
  other: ExchangerQuotesByDay = {},
): ExchangerQuotesByDay {
  const days = [...new Set([...Object.keys(first), ...Object.keys(other)])].toSorted().slice(-MAX_QUOTE_DAYS);
  return Object.fromEntries(days.map((day) => [day, mergeQuotesOfDay(first[day], other[day])]));
}

const getQuoteDay = (best: BankRate | null): Day => best?.day ?? formatIsoDay(new Date(getRateTimestamp(best)));

/**
 * Returns the latest exchanger quotes, grouped by the day on which they were received. Includes only currencies for
 * which exchangers are selected as the source of the rate.
 */
function getLatestQuotesByDay(settings: Settings): ExchangerQuotesByDay {
  const quotesByDay: ExchangerQuotesByDay = {};
  for (const currency of listCurrenciesWithRates(settings)) {
    const { best } = getStoredExchangeRates(settings, currency);
    const [rate, buy, market] = [best?.sell?.rate, best?.buy?.rate, best?.market];
    if (getExchangeRateSettings(settings, currency).src !== 'bestchange' || !getRateTimestamp(best) || !rate) continue;
    (quotesByDay[getQuoteDay(best)] ??= {})[currency] = {
      rate,
      ...(buy && { buy }),
      ...(market ? { market } : { at: getRateTimestamp(best) }),
    };
  }
  return quotesByDay;
}

/** All known exchanger quotes, including today's. */
export const listExchangerQuotes = (settings: Settings): ExchangerQuotesByDay =>
  mergeExchangerQuotes(settings.heard, getLatestQuotesByDay(settings));

/**
 * Deletes the latest exchanger quote of each currency that now uses another source, if the quote is from a past day.
 * Otherwise, if the user selected exchangers again later, the quote would be stored as the rate of that day, although
 * the day ended with the other source's rate.
 */
function deleteUnusedQuotes(settings: Settings, today: Day): void {
  for (const currency of listCurrenciesWithRates(settings)) {
    const { best } = getStoredExchangeRates(settings, currency);
    if (best && getExchangeRateSettings(settings, currency).src !== 'bestchange' && getQuoteDay(best) < today)
      storeExchangeRate(settings, currency, 'best', null);
  }
}

/**
 * Copies the latest exchanger quotes to the history, unless they are from today. This must run before newer rates are
 * received, because those replace the latest quotes. Returns whether any quote was added.
 */
export function archivePastExchangerQuotes(settings: Settings, today: Day): boolean {
  deleteUnusedQuotes(settings, today);
  // After a flight to the west, the date may go back by one day. Quotes from the date that is now tomorrow are
  // therefore copied, too.
  const isAway = (day: Day): boolean => day < today || day === addDays(today, 1);
  const finishedDays = Object.entries(getLatestQuotesByDay(settings)).filter(
    ([day, rates]) => isAway(day) && Object.keys(rates).some((currency) => !settings.heard?.[day]?.[currency]),
  );
  if (finishedDays.length === 0) return false;
  const quotesByDay = (settings.heard = mergeExchangerQuotes(settings.heard, Object.fromEntries(finishedDays)));
  // A quote that is older than all stored days was dropped and doesn't count as added.
  return finishedDays.some(([day]) => quotesByDay[day]);
}

/**
 * Copies the exchange rates that this device has received to the settings of a diary that replaces the open one. If the
 * new diary comes from a backup file (`isBackupFile`), its own latest quotes are also stored for the day of the backup.
 * For a diary from the account this isn't needed, because another device still stores the quotes of that day.
 */
export function carryOverExchangeRates(
  replacedSettings: Settings,
  newSettings: Settings,
  today: Day,
  isBackupFile: boolean,
): void {
  archivePastExchangerQuotes(replacedSettings, today);
  newSettings.heard = mergeExchangerQuotes(newSettings.heard, replacedSettings.heard);
  if (isBackupFile) archivePastExchangerQuotes(newSettings, today);
  copyNewerExchangeRates(replacedSettings, newSettings);
}
