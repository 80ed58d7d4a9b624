/** The account's copy at the server: sealed blobs under rising revisions. */
import { authed, withQuery } from './requests';

export interface BackupMeta {
  rev: number;
  at: number;
  size: number;
}

const SLOW = { timeout: 60_000 };

/** Taken only while the account still stands at `baseRev`. */
export function pushBackup(data: string, baseRev: number): Promise<Pick<BackupMeta, 'rev' | 'at'>> {
  return authed('PUT', '/sync/backup', { data, at: Date.now(), baseRev }, SLOW);
}

/** The latest one, unless a revision is named. */
export function pullBackup(rev?: number | null): Promise<BackupMeta & { data: string }> {
  return authed('GET', withQuery('/sync/backup', { rev: rev || null }), null, SLOW);
}

/** Newest first. */
export function backupVersions(): Promise<BackupMeta[]> {
  return authed('GET', '/sync/versions');
}
