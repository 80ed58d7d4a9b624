/** This device's whole diary as one record. */
import { state } from '../../app/state';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import { pf } from '../../app/pf';
import { withoutDerivedData } from '../../diary/registry/combined-portfolio-file';
import { deepCopy } from '../../foundation/helpers';
import type { BackupObject, BackupData } from '../merge/backup-data';

/** The documents themselves, as their files hold them. */
export function getLiveBackupData(): BackupData {
  const portfolios = pf.others();
  return { db: withoutDerivedData(requireOpenDiary()), ...(portfolios.length > 0 && { portfolios }) };
}

/** A detached copy: later changes of the diary don't reach it. The server's address and the device's id stay here. */
export function backupObject(): BackupObject {
  const backup: BackupObject = deepCopy({
    app: 'Jovimar',
    version: state.version,
    exportedAt: new Date().toISOString(),
    closes: 'graded',
    ...getLiveBackupData(),
  });
  for (const { db } of [backup, ...(backup.portfolios ?? [])]) delete db.settings.server;
  return backup;
}

/** The portfolios of this device that a copy made just now lacks: their files couldn't be read. */
export function findUnreadablePortfolios({ portfolios = [] }: BackupData): { id: string; name: string }[] {
  return pf.list().filter(({ id }) => id !== pf.current() && !portfolios.some((one) => one.id === id));
}
