/**
 * What the exchangers said last on the day on which a copy was made. An earlier version tells it in no other way, and only
 * of days that it closes itself.
 */
import { allExchangerQuotes } from '../../diary/rates/exchanger-history';
import type { Settings } from '../../diary/settings';
import type { ExchangerQuotesByDay } from '../../diary/types';
import { dayNow } from '../../foundation/time/days';
import { recordOr } from '../../foundation/untrusted';
import type { Copy } from './copy';

const settingsOf = ({ db }: Copy): Settings => recordOr(db.settings) as unknown as Settings;

/** The copy with that word among what was heard, unless somebody has told of that day or it isn't over. */
export function withLastReportedRates(copy: Copy & { closes?: unknown }, here: () => Copy): Copy {
  if (copy.closes) return copy;
  const settings = settingsOf(copy);
  const known: ExchangerQuotesByDay = { ...settingsOf(here()).heard, ...settings.heard };
  const news = Object.entries(allExchangerQuotes(settings)).filter(([day]) => day < dayNow() && !known[day]);
  if (news.length === 0) return copy;
  const heard = { ...settings.heard, ...Object.fromEntries(news) };
  return { ...copy, db: { ...copy.db, settings: { ...settings, heard } } };
}
