/**
 * Adjusts exchangers' quotes to the end of their day. A quote is received at some moment of the day, but a closed day
 * needs the rate at midnight. The quote is therefore changed by as much as the market has moved from that moment to
 * midnight. All portfolios and devices share the result, so each quote is adjusted only once.
 */
import { engine } from '../../diary/engine';
import { isAwaitingMidnightRate } from '../../diary/rates/exchanger-history';
import type { Day, Diary, ExchangerQuotesByDay, ExchangerQuote } from '../../diary/types';
import { emit, on } from '../../foundation/bus';
import { isOlderThan } from '../../foundation/time/age';
import { getToday } from '../../foundation/time/days';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { getBackoffDelay } from '../../foundation/time/waiting';
import { saveDiaryLater } from '../save';
import { addMarketRatesToExchangerQuotes, fetchMarketExchangeRates } from './market-rates';

/**
 * How many milliseconds to wait before saving the quotes if past days still have to be closed. The app closes these
 * days in the meantime, so that the quotes and the closed days are uploaded together.
 */
const SAVE_DELAY = 15_000;

function saveAfterClosing(): void {
  if (engine.missingDays().length > 0) setTimeout(saveDiaryLater, SAVE_DELAY);
  else saveDiaryLater();
}

/**
 * Stores the latest quotes of days that are over. Has to be called before newer rates are stored and before days are
 * closed.
 */
export function archiveExchangerQuotesOfPastDays(): void {
  if (engine.keepHeard()) saveAfterClosing();
}

interface DatedQuote extends ExchangerQuote {
  day: Day;
  code: string;
}

/**
 * Returns the exchangers' quotes of past days that still have to be converted to the exchange rate at the end of their
 * day.
 */
function listUnadjustedQuotes(quotesByDay: ExchangerQuotesByDay = {}): DatedQuote[] {
  const today = getToday();
  return Object.entries(quotesByDay).flatMap(([day, quotes]) =>
    Object.entries(quotes).flatMap(([code, quote]) =>
      day < today && isAwaitingMidnightRate(quote) ? { ...quote, day, code } : [],
    ),
  );
}

/**
 * Estimates what exchangers' quotes of one currency would have been at midnight, from the change of the market's rate
 * between the quote and midnight. Quotes for which a market rate isn't known yet are left out.
 */
async function adjustToMidnight(code: string, quotes: readonly DatedQuote[]): Promise<DatedQuote[]> {
  const days = quotes.map(({ day }) => day).toSorted();
  const [midnightRates, withMarketRates] = await Promise.all([
    fetchMarketExchangeRates(code, days, false),
    addMarketRatesToExchangerQuotes(code, quotes),
  ]);
  return withMarketRates.flatMap(({ day, rate, buy, market }): DatedQuote[] => {
    const end = midnightRates.get(day);
    if (!end || end.away || !market) return [];
    const factor = end.rate / market;
    return [{ day, code, rate: rate * factor, ...(buy && { buy: buy * factor }), market: end.rate, over: true }];
  });
}

/**
 * Converts exchangers' quotes to the exchange rates at the end of their days, and stores them in the diary. Returns how
 * many quotes could be converted.
 */
async function adjustQuotes(doc: Diary, quotes: readonly DatedQuote[]): Promise<number> {
  const codes = [...new Set(quotes.map(({ code }) => code))];
  const quotesIn = (code: string): DatedQuote[] => quotes.filter((quote) => quote.code === code);
  const found = (await Promise.all(codes.map((code) => adjustToMidnight(code, quotesIn(code))))).flat();
  const { heard } = doc.settings;
  if (engine.get() !== doc || !heard) return 0;
  for (const { day, code, ...quote } of found) heard[day] = { ...heard[day], [code]: quote };
  return found.length;
}

/**
 * When the last attempt to adjust exchangers' quotes to the market's rates failed (`since`), and how many attempts have
 * failed in a row (`tries`). The delay before the next attempt grows with each failure. If `since` is 0, the next
 * attempt may begin at once.
 */
let lastFailure = { since: 0, tries: 0 };
for (const news of ['net:online', 'fx:changed'] as const) on(news, () => void (lastFailure.since = 0));

async function adjustAll(): Promise<void> {
  const doc = engine.get();
  const quotes = listUnadjustedQuotes(doc?.settings.heard);
  if (
    !doc ||
    quotes.length === 0 ||
    !isOlderThan(lastFailure.since, getBackoffDelay(MINUTE / 2, lastFailure.tries, HOUR))
  )
    return;
  const adjustedCount = await adjustQuotes(doc, quotes);
  lastFailure =
    adjustedCount < quotes.length ? { since: Date.now(), tries: lastFailure.tries + 1 } : { since: 0, tries: 0 };
  if (adjustedCount === 0) return;
  const hasImprovedDays = engine.offerSeen();
  saveAfterClosing();
  if (hasImprovedDays) emit('days:corrected');
}

let lastAdjustment = Promise.resolve();

/**
 * Changes the exchanger quotes of past days by as much as the market rate has moved between the receipt of the quote
 * and midnight. Calls run one after the other, so each call also waits for the earlier ones.
 */
export function adjustExchangerQuotesToMidnightRates(): Promise<void> {
  lastAdjustment = lastAdjustment.catch(() => {}).then(adjustAll);
  return lastAdjustment;
}
