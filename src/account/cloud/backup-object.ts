/** The whole diary as one record. A backup file, the account's copy and a recovery copy all hold this. */
import { state } from '../../app/state';
import { openDoc } from '../../diary/opening/open';
import { pf } from '../../diary/pf';
import { filed } from '../../diary/registry/filed-sum';
import type { Diary } from '../../diary/types';
import { deepCopy } from '../../foundation/helpers';

export interface BackupObject {
  app: string;
  version?: string;
  exportedAt: string;
  /** The portfolio that is open. */
  db: Diary;
  /** The others, in the registry's order; missing when there are none. */
  portfolios?: { id: string; name: string; db: Diary }[];
}

/** A detached copy: later changes of the diary don't reach it. The server's address and the device's id stay here. */
export function backupObject(): BackupObject {
  const portfolios = pf.others();
  const backup: BackupObject = deepCopy({
    app: 'Jovimar',
    version: state.version,
    exportedAt: new Date().toISOString(),
    db: filed(openDoc()),
    ...(portfolios.length > 0 && { portfolios }),
  });
  for (const { db } of [backup, ...(backup.portfolios ?? [])]) delete db.settings['server'];
  return backup;
}

/** The portfolios of this device that a copy made just now lacks: their files couldn't be read. */
export function unreadPortfolios({ portfolios = [] }: BackupObject): { id: string; name: string }[] {
  return pf.list().filter(({ id }) => id !== pf.current() && !portfolios.some((one) => one.id === id));
}
