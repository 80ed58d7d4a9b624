/**
 * Writes exchanger quotes into closed days. A day's quotes are the same in every portfolio, whichever device closed the
 * day.
 */
import { updateDayRecords } from '../document/update-day-records';
import { fiatCfg } from '../document/currencies';
import { isAwaitingMidnightRate, mergeExchangerQuotes, MAX_QUOTE_DAYS } from '../rates/exchanger-history';
import type { Settings } from '../settings';
import type { DayRecord, Diary, ExchangerQuotesByDay, ExchangerQuote } from '../types';
import { isReportedDay } from './day-views';
import { getKnownRate, type AssetsByCurrency, withRate } from './merge-day-records';

/**
 * Copies exchanger quotes from closed days and the live record into the settings. Earlier versions stored them only
 * there.
 */
export function collectQuotesFromDays({ days, live, settings }: Diary): void {
  const found: ExchangerQuotesByDay = {};
  const add = (day: string, code: string, rate: number | null | undefined, buy: number | null | undefined): void => {
    if (rate && !settings.heard?.[day]?.[code]) (found[day] ??= {})[code] = { rate, ...(buy && { buy }) };
  };
  for (const day of days.slice(-MAX_QUOTE_DAYS)) {
    if (isReportedDay(day) || !(day.fxBuy || day.fxb)) continue;
    for (const code of ['RUB', ...Object.keys(day.fxb ?? {})]) {
      const { rate, buy } = getKnownRate(day, code) ?? {};
      if (buy) add(day.d, code, rate, buy);
    }
  }
  for (const [day, { sell, buy }] of Object.entries(live?.offered ?? {})) {
    for (const code of Object.keys(sell)) add(day, code, sell[code], buy[code]);
  }
  if (Object.keys(found).length > 0) settings.heard = mergeExchangerQuotes(settings.heard, found);
  delete live?.offered;
}

/**
 * Exchanger quotes that differ from a closed day's rates and no longer wait for the market's rate at midnight. A rate
 * that the user set manually stays.
 */
function untold(day: DayRecord, settings: Settings): [code: string, heard: ExchangerQuote][] {
  const rates = settings.heard?.[day.d];
  if (!rates || isReportedDay(day)) return [];
  return Object.entries(rates).filter(([code, one]) => {
    const { rate, buy } = getKnownRate(day, code) ?? {};
    const isSame = rate === one.rate && (!one.buy || buy === one.buy);
    const stays = isSame || (rate && rate === fiatCfg(settings, code).manual);
    return !stays && one.rate > 0 && !isAwaitingMidnightRate(one);
  });
}

/** Writes exchanger quotes into closed days. Returns how many days changed; the caller must rebuild the diary then. */
export function applyQuotesToDays(
  { days, settings }: Pick<Diary, 'days' | 'settings'>,
  quotedIn: AssetsByCurrency,
): number {
  return updateDayRecords(days, (day) =>
    untold(day, settings).reduce((told, [code, heard]) => withRate(told, code, heard, quotedIn), day),
  );
}
