/**
 * Completes the history of exchanger quotes (`heard`) in a backup from an older version of the app. Such a version
 * stores the last quote of a day only as the current one, outside the history.
 */
import { listExchangerQuotes } from '../../diary/rates/exchanger-history';
import type { Settings } from '../../diary/settings';
import type { ExchangerQuotesByDay } from '../../diary/types';
import { getToday } from '../../foundation/time/days';
import { recordOrEmpty } from '../../foundation/type-guards';
import type { BackupData } from './backup-data';

const getSettings = ({ db }: BackupData): Settings => recordOrEmpty(db.settings) as unknown as Settings;

/**
 * Adds the last quote of a day to the history, if that day is over and neither the backup's history nor this device's
 * has a quote for it. Backups from newer versions are returned unchanged.
 */
export function addLastExchangerQuotesToHistory(
  backup: BackupData & { closes?: unknown },
  getLocalData: () => BackupData,
): BackupData {
  if (backup.closes) return backup;
  const settings = getSettings(backup);
  const knownQuotes: ExchangerQuotesByDay = { ...getSettings(getLocalData()).heard, ...settings.heard };
  const newQuotes = Object.entries(listExchangerQuotes(settings)).filter(
    ([day]) => day < getToday() && !knownQuotes[day],
  );
  if (newQuotes.length === 0) return backup;
  const heard = { ...settings.heard, ...Object.fromEntries(newQuotes) };
  return { ...backup, db: { ...backup.db, settings: { ...settings, heard } } };
}
