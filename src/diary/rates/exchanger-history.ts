/**
 * What the exchangers said, by day. Nobody can be asked for it afterwards, and it is true for every portfolio: so the app
 * has one record of it, which goes along to other portfolios and devices. Of a day that isn't over their word still changes:
 * it stays among the rates of the moment until then.
 */
import { addDays, isoDate } from '../../foundation/time/days';
import {
  fiatCfg,
  fxLive,
  getRateTimestamp,
  listCurrenciesWithRates,
  copyLatestRates,
  setFxLive,
} from '../document/currencies';
import type { Settings } from '../settings';
import type { BankRate, Day, ExchangerQuotesByDay, ExchangerQuote } from '../types';

/** As many as are closed after a long absence. Older ones are in the closed days. */
export const MAX_QUOTE_DAYS = 400;

/** While the market can still tell how it has gone from that moment to the day's midnight. Earlier versions noted no moment. */
export const isAwaitingMidnightRate = ({ market, at, over }: ExchangerQuote): boolean => !over && Boolean(market || at);

/** How well a word tells what its day ended with: one that has come to midnight, one that is on its way, and one that never will. */
const worth = (word?: ExchangerQuote): number =>
  word?.over ? 3 : word && isAwaitingMidnightRate(word) ? 2 : Number(Boolean(word));

function joinDay(
  first: ExchangerQuotesByDay[Day] = {},
  other: ExchangerQuotesByDay[Day] = {},
): ExchangerQuotesByDay[Day] {
  const better = Object.entries(other).filter(([code, word]) => worth(word) > worth(first[code]));
  return { ...first, ...Object.fromEntries(better) };
}

/** Of two words about one day the better one stays, and of equally good ones the first. */
export function mergeExchangerQuotes(
  first: ExchangerQuotesByDay = {},
  other: ExchangerQuotesByDay = {},
): ExchangerQuotesByDay {
  const days = [...new Set([...Object.keys(first), ...Object.keys(other)])].toSorted().slice(-MAX_QUOTE_DAYS);
  return Object.fromEntries(days.map((day) => [day, joinDay(first[day], other[day])]));
}

const dayOf = (best: BankRate | null): Day => best?.day ?? isoDate(new Date(getRateTimestamp(best)));

/** The last word of those exchangers that count, under the day on which it was heard. */
function lastHeard(settings: Settings): ExchangerQuotesByDay {
  const heard: ExchangerQuotesByDay = {};
  for (const code of listCurrenciesWithRates(settings)) {
    const { best } = fxLive(settings, code);
    const [rate, buy, market] = [best?.sell?.rate, best?.buy?.rate, best?.market];
    if (fiatCfg(settings, code).src !== 'bestchange' || !getRateTimestamp(best) || !rate) continue;
    (heard[dayOf(best)] ??= {})[code] = {
      rate,
      ...(buy && { buy }),
      ...(market ? { market } : { at: getRateTimestamp(best) }),
    };
  }
  return heard;
}

/** All that is known by now, today's word included. */
export const listExchangerQuotes = (settings: Settings): ExchangerQuotesByDay =>
  mergeExchangerQuotes(settings.heard, lastHeard(settings));

/** A day that ended with the bank's rate or the person's own keeps that, also when the exchangers count again later. */
function forgetUnused(settings: Settings, today: Day): void {
  for (const code of listCurrenciesWithRates(settings)) {
    const { best } = fxLive(settings, code);
    if (best && fiatCfg(settings, code).src !== 'bestchange' && dayOf(best) < today)
      setFxLive(settings, code, 'best', null);
  }
}

/** To be called before newer rates come: the last word of a day that isn't this one stays. Answers whether it is news. */
export function archiveQuotes(settings: Settings, today: Day): boolean {
  forgetUnused(settings, today);
  // After a flight to the west a day that had begun is tomorrow once more.
  const isAway = (day: Day): boolean => day < today || day === addDays(today, 1);
  const over = Object.entries(lastHeard(settings)).filter(
    ([day, rates]) => isAway(day) && Object.keys(rates).some((code) => !settings.heard?.[day]?.[code]),
  );
  if (over.length === 0) return false;
  const heard = (settings.heard = mergeExchangerQuotes(settings.heard, Object.fromEntries(over)));
  // One that is older than all that are remembered isn't.
  return over.some(([day]) => heard[day]);
}

/**
 * A copy takes a diary's place: what this device has heard goes on. A file also has the last word of the day on which it was
 * made; in the account's copy that is for the device to tell which goes on with that day.
 */
export function carryOverRates(from: Settings, to: Settings, today: Day, isFile: boolean): void {
  archiveQuotes(from, today);
  to.heard = mergeExchangerQuotes(to.heard, from.heard);
  if (isFile) archiveQuotes(to, today);
  copyLatestRates(from, to);
}
