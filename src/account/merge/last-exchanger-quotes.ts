/**
 * Takes the exchanger quotes of past days from a backup made by an older version. Such versions store only the last
 * quote of a day in the settings.
 */
import { listExchangerQuotes } from '../../diary/rates/exchanger-history';
import type { Settings } from '../../diary/settings';
import type { ExchangerQuotesByDay } from '../../diary/types';
import { dayNow } from '../../foundation/time/days';
import { recordOrEmpty } from '../../foundation/type-guards';
import type { BackupData } from './backup-data';

const getSettings = ({ db }: BackupData): Settings => recordOrEmpty(db.settings) as unknown as Settings;

/** Adds the last quote of a day to the quotes of past days (`heard`), if the day is over and has no quote yet. */
export function addLastExchangerQuotesToHistory(
  backup: BackupData & { closes?: unknown },
  getLocalData: () => BackupData,
): BackupData {
  if (backup.closes) return backup;
  const settings = getSettings(backup);
  const knownQuotes: ExchangerQuotesByDay = { ...getSettings(getLocalData()).heard, ...settings.heard };
  const newQuotes = Object.entries(listExchangerQuotes(settings)).filter(
    ([day]) => day < dayNow() && !knownQuotes[day],
  );
  if (newQuotes.length === 0) return backup;
  const heard = { ...settings.heard, ...Object.fromEntries(newQuotes) };
  return { ...backup, db: { ...backup.db, settings: { ...settings, heard } } };
}
