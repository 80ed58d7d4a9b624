/**
 * What the exchangers said last on the day on which a copy was made. An earlier version tells it in no other way, and only
 * of days that it closes itself.
 */
import { listExchangerQuotes } from '../../diary/rates/exchanger-history';
import type { Settings } from '../../diary/settings';
import type { ExchangerQuotesByDay } from '../../diary/types';
import { dayNow } from '../../foundation/time/days';
import { recordOrEmpty } from '../../foundation/type-guards';
import type { BackupData } from './backup-data';

const settingsOf = ({ db }: BackupData): Settings => recordOrEmpty(db.settings) as unknown as Settings;

/** The copy with that word among what was heard, unless somebody has told of that day or it isn't over. */
export function addLastReportedRates(copy: BackupData & { closes?: unknown }, here: () => BackupData): BackupData {
  if (copy.closes) return copy;
  const settings = settingsOf(copy);
  const known: ExchangerQuotesByDay = { ...settingsOf(here()).heard, ...settings.heard };
  const news = Object.entries(listExchangerQuotes(settings)).filter(([day]) => day < dayNow() && !known[day]);
  if (news.length === 0) return copy;
  const heard = { ...settings.heard, ...Object.fromEntries(news) };
  return { ...copy, db: { ...copy.db, settings: { ...settings, heard } } };
}
