/** Requests for the encrypted copies of the diary in the account. Each upload gets the next revision number. */
import { requestWithSession, appendQuery } from './requests';

export interface BackupMeta {
  rev: number;
  at: number;
  size: number;
}

const LONG_TIMEOUT = { timeout: 60_000 };

/** Uploads a copy. The server accepts it only if the account's latest revision is still `baseRev`. */
export function uploadBackup(data: string, baseRev: number): Promise<Pick<BackupMeta, 'rev' | 'at'>> {
  return requestWithSession('PUT', '/sync/backup', { data, at: Date.now(), baseRev }, LONG_TIMEOUT);
}

/** Downloads a revision, by default the latest. */
export function downloadBackup(rev?: number | null): Promise<BackupMeta & { data: string }> {
  return requestWithSession('GET', appendQuery('/sync/backup', { rev: rev || null }), null, LONG_TIMEOUT);
}

/** Lists the revisions that the server keeps, newest first. */
export function fetchBackupRevisions(): Promise<BackupMeta[]> {
  return requestWithSession('GET', '/sync/versions');
}
