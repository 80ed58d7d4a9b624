/**
 * Adjusts exchangers' quotes to the end of their day. A quote is received at some moment of the day, but a closed day
 * needs the rate at midnight. The quote is therefore changed by as much as the market has moved from that moment to
 * midnight. All portfolios and devices share the result, so each quote is adjusted only once.
 */
import { engine } from '../../diary/engine';
import { isAwaitingMidnightRate } from '../../diary/rates/exchanger-history';
import type { Day, Diary, ExchangerQuotesByDay, ExchangerQuote } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { isOlderThan } from '../../foundation/time/age';
import { dayNow } from '../../foundation/time/days';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { getBackoffDelay } from '../../foundation/time/waiting';
import { save } from '../save';
import { addMarketRatesToExchangerQuotes, fetchMarketExchangeRates } from './market-rates';

/**
 * How long saving waits, in milliseconds, if past days still have to be closed. The quotes and the closed days are then
 * uploaded together.
 */
const SAVE_DELAY = 15_000;

function saveAfterClosing(): void {
  if (engine.missingDays().length > 0) setTimeout(save, SAVE_DELAY);
  else save();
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

/** The quotes of past days that haven't been converted to the rate at the end of their day yet. */
function listUnadjustedQuotes(quotesByDay: ExchangerQuotesByDay = {}): DatedQuote[] {
  const today = dayNow();
  return Object.entries(quotesByDay).flatMap(([day, quotes]) =>
    Object.entries(quotes).flatMap(([code, quote]) =>
      day < today && isAwaitingMidnightRate(quote) ? { ...quote, day, code } : [],
    ),
  );
}

/**
 * Adjusts quotes of one currency to midnight. Quotes for which the market's rates aren't known yet are missing in the
 * result.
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

/** Adjusts quotes to midnight and stores them in the diary. Returns how many were adjusted. */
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
 * When quotes last couldn't be adjusted because the market's rates were missing, and how often in a row. The delay
 * before the next try grows with each failure. When the connection is back or new rates have arrived, the next try may
 * begin at once.
 */
let lastFailure = { since: 0, tries: 0 };
for (const news of ['net:online', 'fx:changed'] as const) QZ.on(news, () => void (lastFailure.since = 0));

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
  if (hasImprovedDays) QZ.emit('days:corrected');
}

let lastAdjustment = Promise.resolve();

/** Runs one adjustment after the other, so that every caller also waits for those that have already begun. */
export function adjustExchangerQuotesToMidnightRates(): Promise<void> {
  lastAdjustment = lastAdjustment.catch(() => {}).then(adjustAll);
  return lastAdjustment;
}
