/**
 * The exchangers' last word of a day that is over. They were heard when somebody looked, and everything else counts from
 * midnight: so their word goes there, as the market has gone since. It does so once, in the one record that all portfolios and
 * devices follow.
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

/** Mostly that day is closed by then, and both go up to the account in one copy. */
const CLOSED_BY = 15_000;

function saveWithDay(): void {
  if (engine.missingDays().length > 0) setTimeout(save, CLOSED_BY);
  else save();
}

/** To be called before newer rates come, and before days are closed. */
export function archiveAndSaveQuotes(): void {
  if (engine.keepHeard()) saveWithDay();
}

interface Word extends ExchangerQuote {
  day: Day;
  code: string;
}

/** Of days that are over. */
function wordsOnTheirWay(heard: ExchangerQuotesByDay = {}): Word[] {
  const today = dayNow();
  return Object.entries(heard).flatMap(([day, words]) =>
    Object.entries(words).flatMap(([code, word]) =>
      day < today && isAwaitingMidnightRate(word) ? { ...word, day, code } : [],
    ),
  );
}

/** The words of one currency as they are at midnight; those of which the market doesn't tell enough yet are missing. */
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

/** Answers how many have come there. */
async function bring(doc: Diary, words: readonly Word[]): Promise<number> {
  const codes = [...new Set(words.map(({ code }) => code))];
  const wordsOf = (code: string): Word[] => words.filter((word) => word.code === code);
  const found = (await Promise.all(codes.map((code) => atMidnight(code, wordsOf(code))))).flat();
  const { heard } = doc.settings;
  if (engine.get() !== doc || !heard) return 0;
  for (const { day, code, ...word } of found) heard[day] = { ...heard[day], [code]: word };
  return found.length;
}

/** A silent market is asked ever more seldom, but at once when there is reason to think that it answers again. */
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

/** One after the other: whoever asks while a word is underway waits for it, too. */
export function adjustQuotesToMidnight(): Promise<void> {
  last = last.catch(() => {}).then(bringAll);
  return last;
}
