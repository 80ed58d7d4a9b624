/** The whole diary of this device as one record. */
import { state } from '../../app/state';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import { pf } from '../../app/pf';
import { omitMemberDataIfCombined } from '../../diary/registry/combined-portfolio-file';
import { deepCopy } from '../../foundation/helpers';
import type { BackupObject, BackupData } from '../merge/backup-data';

/**
 * Returns all readable portfolios in the form in which they are written to their files. The records of the open
 * portfolio aren't copied, so they change with the diary. The other portfolios are read from their files at each call.
 */
export function getBackupDataWithoutCopying(): BackupData {
  const portfolios = pf.others();
  return { db: omitMemberDataIfCombined(requireOpenDiary()), ...(portfolios.length > 0 && { portfolios }) };
}

/**
 * Creates a backup of the diary that later changes don't affect. The backup doesn't contain what belongs to this device
 * alone, such as the server's address.
 */
export function createBackup(): BackupObject {
  const backup: BackupObject = deepCopy({
    app: 'Jovimar',
    version: state.version,
    exportedAt: new Date().toISOString(),
    closes: 'graded',
    ...getBackupDataWithoutCopying(),
  });
  for (const { db } of [backup, ...(backup.portfolios ?? [])]) delete db.settings.server;
  return backup;
}

/**
 * Lists the portfolios that a new backup lacks because their files can't be read. The backup must have just been
 * created, because it is compared with the current list of portfolios.
 */
export function listPortfoliosMissingInBackup({ portfolios = [] }: BackupData): { id: string; name: string }[] {
  return pf.list().filter(({ id }) => id !== pf.current() && !portfolios.some((portfolio) => portfolio.id === id));
}
