/** This device's whole diary as one record. */
import { state } from '../../app/state';
import { openDoc } from '../../diary/opening/open';
import { pf } from '../../app/pf';
import { withoutDerivedData } from '../../diary/registry/filed-sum';
import { deepCopy } from '../../foundation/helpers';
import type { BackupObject, Copy } from '../merge/copy';

/** The documents themselves, as their files hold them. */
export function diaryNow(): Copy {
  const portfolios = pf.others();
  return { db: withoutDerivedData(openDoc()), ...(portfolios.length > 0 && { portfolios }) };
}

/** A detached copy: later changes of the diary don't reach it. The server's address and the device's id stay here. */
export function backupObject(): BackupObject {
  const backup: BackupObject = deepCopy({
    app: 'Jovimar',
    version: state.version,
    exportedAt: new Date().toISOString(),
    closes: 'graded',
    ...diaryNow(),
  });
  for (const { db } of [backup, ...(backup.portfolios ?? [])]) delete db.settings.server;
  return backup;
}

/** The portfolios of this device that a copy made just now lacks: their files couldn't be read. */
export function unreadPortfolios({ portfolios = [] }: Copy): { id: string; name: string }[] {
  return pf.list().filter(({ id }) => id !== pf.current() && !portfolios.some((one) => one.id === id));
}
