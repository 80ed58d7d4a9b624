/**
 * Finds days from older versions of the app, whose closing prices may be wrong, and marks them for a recheck. A day is
 * marked by removing its field `rules`, the version of the rules by which it was closed.
 */
import { isRecord, arrayOrEmpty } from '../../foundation/type-guards';
import { isEqualCanonicalJson } from './canonical-json';
import { type BackupData, listPortfolioRecords, type PortfolioRecord, type UnknownRecord } from './backup-data';

const listDays = ({ days }: UnknownRecord): UnknownRecord[] => arrayOrEmpty(days).filter(isRecord);

function markNewDays({ db }: PortfolioRecord, localDocument: UnknownRecord | undefined): UnknownRecord {
  const known = new Map(listDays(localDocument ?? {}).map((day) => [day['d'], day]));
  const isNew = (day: UnknownRecord): boolean => 'rules' in day && !isEqualCanonicalJson(day, known.get(day['d']));
  if (!listDays(db).some(isNew)) return db;
  const days = listDays(db).map((day) => {
    const { rules: _, ...unmarkedDay } = day;
    return isNew(day) ? unmarkedDay : day;
  });
  return { ...db, days };
}

/**
 * Returns a copy of the backup in which all days that differ from this device's are marked for a recheck. Returns the
 * backup itself if it comes from a current version of the app, or if no day has to be marked.
 */
export function withDifferingDaysMarkedForRecheck(
  backup: BackupData & { closes?: unknown },
  getLocalData: () => BackupData,
): BackupData {
  if (backup.closes) return backup;
  const localDocuments = new Map(listPortfolioRecords(getLocalData()).map(({ id, db }) => [id, db]));
  const entries = listPortfolioRecords(backup);
  const [db, ...others] = entries.map((one) => markNewDays(one, localDocuments.get(one.id)));
  if ([db, ...others].every((one, place) => one === entries[place]?.db)) return backup;
  const portfolios = others.map((one, place) => ({ ...entries[place + 1], db: one }));
  return { ...backup, db, ...(portfolios.length > 0 && { portfolios }) } as unknown as BackupData;
}
