/**
 * Adjusts exchangers' quotes to the end of their day. A quote was received at some moment of the day, while all other
 * figures count from midnight. The quote is therefore moved by as much as the market has moved since. This is done
 * once, in a record that all portfolios and devices share.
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
import { addMarketRatesToQuotes, fetchMarketRates } from './market-rates';

/** How long saving is delayed. Usually the day has been closed by then, and both changes are uploaded together. */
const CLOSED_BY = 15_000;

function saveWithDay(): void {
  if (engine.missingDays().length > 0) setTimeout(save, CLOSED_BY);
  else save();
}

/**
 * Stores the latest quotes of days that are over. Has to be called before newer rates are stored and before days are
 * closed.
 */
export function archiveAndSaveQuotes(): void {
  if (engine.keepHeard()) saveWithDay();
}

interface Word extends ExchangerQuote {
  day: Day;
  code: string;
}

/** The quotes of past days that haven't been adjusted to midnight yet. */
function wordsOnTheirWay(heard: ExchangerQuotesByDay = {}): Word[] {
  const today = dayNow();
  return Object.entries(heard).flatMap(([day, words]) =>
    Object.entries(words).flatMap(([code, word]) =>
      day < today && isAwaitingMidnightRate(word) ? { ...word, day, code } : [],
    ),
  );
}

/**
 * Adjusts quotes of one currency to midnight. Those for which the market's rates aren't known yet are missing in the
 * result.
 */
async function atMidnight(code: string, words: readonly Word[]): Promise<Word[]> {
  const days = words.map(({ day }) => day).toSorted();
  const [ends, heard] = await Promise.all([fetchMarketRates(code, days, false), addMarketRatesToQuotes(code, words)]);
  return heard.flatMap(({ day, rate, buy, market }): Word[] => {
    const end = ends.get(day);
    if (!end || end.away || !market) return [];
    const moves = end.rate / market;
    return [{ day, code, rate: rate * moves, ...(buy && { buy: buy * moves }), market: end.rate, over: true }];
  });
}

/** Returns how many quotes were adjusted. */
async function bring(doc: Diary, words: readonly Word[]): Promise<number> {
  const codes = [...new Set(words.map(({ code }) => code))];
  const wordsOf = (code: string): Word[] => words.filter((word) => word.code === code);
  const found = (await Promise.all(codes.map((code) => atMidnight(code, wordsOf(code))))).flat();
  const { heard } = doc.settings;
  if (engine.get() !== doc || !heard) return 0;
  for (const { day, code, ...word } of found) heard[day] = { ...heard[day], [code]: word };
  return found.length;
}

/**
 * When the market last didn't answer, and how often in a row. The delay before the next try grows, and is reset when
 * the connection is back or rates have arrived.
 */
let silence = { since: 0, tries: 0 };
for (const news of ['net:online', 'fx:changed'] as const) QZ.on(news, () => void (silence.since = 0));

async function bringAll(): Promise<void> {
  const doc = engine.get();
  const words = wordsOnTheirWay(doc?.settings.heard);
  if (!doc || words.length === 0 || !isOlderThan(silence.since, getBackoffDelay(MINUTE / 2, silence.tries, HOUR)))
    return;
  const come = await bring(doc, words);
  silence = come < words.length ? { since: Date.now(), tries: silence.tries + 1 } : { since: 0, tries: 0 };
  if (come === 0) return;
  const tellsDays = engine.offerSeen();
  saveWithDay();
  if (tellsDays) QZ.emit('days:corrected');
}

let last = Promise.resolve();

/** Runs one adjustment after the other, so that every caller also waits for those that have already begun. */
export function adjustQuotesToMidnight(): Promise<void> {
  last = last.catch(() => {}).then(bringAll);
  return last;
}
