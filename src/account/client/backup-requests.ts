/** Requests for the encrypted copies of the diary in the account. Each upload gets the next revision number. */
import { authed, appendQuery } from './requests';

export interface BackupMeta {
  rev: number;
  at: number;
  size: number;
}

const LONG_TIMEOUT = { timeout: 60_000 };

/** Uploads a copy. The server accepts it only if the account's latest revision is still `baseRev`. */
export function pushBackup(data: string, baseRev: number): Promise<Pick<BackupMeta, 'rev' | 'at'>> {
  return authed('PUT', '/sync/backup', { data, at: Date.now(), baseRev }, LONG_TIMEOUT);
}

/** Downloads a revision, by default the latest. */
export function pullBackup(rev?: number | null): Promise<BackupMeta & { data: string }> {
  return authed('GET', appendQuery('/sync/backup', { rev: rev || null }), null, LONG_TIMEOUT);
}

/** Lists the revisions that the server keeps, newest first. */
export function backupVersions(): Promise<BackupMeta[]> {
  return authed('GET', '/sync/versions');
}
