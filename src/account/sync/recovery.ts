/**
 * Stores encrypted copies of this device's diary and of the account's copy before either is replaced, so that the user
 * can restore them.
 */
import { createUniqueId } from '../../foundation/helpers';
import { arrayOrEmpty } from '../../foundation/type-guards';
import { type BackupObject, type BackupData, type DiaryCounts, countBackupContents } from '../merge/backup-data';
import { hashBackup } from '../merge/fingerprint';
import type { CloudRevision } from './sync-outcome';
import { SyncError } from './sync-error';
import type { SyncPorts } from './ports';
import type { QueuedSyncJob } from './sync-session';

export interface RecoveryCopyInfo {
  id: string;
  at: number;
  source: 'local' | 'remote';
  rev: number;
  counts: DiaryCounts;
}

interface StoredRecoveryCopy extends RecoveryCopyInfo {
  data: string;
  /**
   * Whether this copy was made when the user last chose between the diary and the account's copy, or last restored a
   * backup file. It is kept until the next choice, however many automatic copies follow.
   */
  chosen?: boolean;
}

const MAX_COPIES = 6;

const getRecordName = ({ account }: SyncPorts): string => `qz-cloud-recovery-${account.getUserId()}`;

async function readStoredCopies(ports: SyncPorts): Promise<StoredRecoveryCopy[]> {
  return arrayOrEmpty(
    (await ports.storage.loadBig<{ items?: unknown }>(getRecordName(ports)))?.items,
  ) as StoredRecoveryCopy[];
}

export async function saveRecoveryCopies(
  job: QueuedSyncJob,
  local: BackupData,
  remote: CloudRevision | null,
  isUserChoice: boolean,
): Promise<void> {
  const { ports } = job.session;
  const [sealed, olderCopies] = await job.waitFor(Promise.all([ports.server.seal(local), readStoredCopies(ports)]));
  const pair = createUniqueId();
  const at = ports.clock.now();
  const createCopy = (
    source: StoredRecoveryCopy['source'],
    rev: number,
    data: string,
    copy: BackupData,
  ): StoredRecoveryCopy => {
    return { id: `${pair}-${source}`, at, source, rev, data, counts: countBackupContents(copy), chosen: isUserChoice };
  };
  const newCopies = [createCopy('local', job.state.rev ?? 0, sealed, local)];
  if (remote) newCopies.push(createCopy('remote', remote.rev, remote.data, remote.obj));

  const items = [...newCopies, ...olderCopies.map((one) => (isUserChoice ? { ...one, chosen: false } : one))];
  while (items.length > MAX_COPIES || !(await job.waitFor(ports.storage.saveBig(getRecordName(ports), { items })))) {
    const oldest = items.findLastIndex((one) => !one.chosen);
    if (oldest < newCopies.length) throw new SyncError('recovery_failed');
    items.splice(oldest, 1);
  }
}

/**
 * Returns a revision of the account from the recovery copies. Returns null if it isn't stored there or can't be
 * decrypted.
 */
export async function findAccountRevisionOnDevice(ports: SyncPorts, rev: number): Promise<CloudRevision | null> {
  const item = (await readStoredCopies(ports)).find((one) => one.source === 'remote' && one.rev === rev);
  const obj = item && ((await ports.server.open(item.data).catch(() => null)) as BackupData | null);
  return obj ? { rev, at: null, size: item.data.length, obj, hash: hashBackup(obj), data: item.data } : null;
}

/**
 * Lists the recovery copies on this device, newest first. They are copies of the diary and of the account's copy,
 * stored before either was replaced.
 */
export async function listRecoveryCopies(ports: SyncPorts): Promise<RecoveryCopyInfo[]> {
  return (await readStoredCopies(ports)).map(({ id, at, source, rev, counts: held }) => ({
    id,
    at,
    source,
    rev,
    counts: held,
  }));
}

export async function readRecoveryCopyFromDevice(ports: SyncPorts, id: string): Promise<BackupObject> {
  const identity = ports.account.getSessionId();
  const item = (await readStoredCopies(ports)).find((one) => one.id === id);
  if (!item) throw new SyncError('not_found');
  const obj = await ports.server.open(item.data);
  if (ports.account.getSessionId() !== identity) throw new SyncError('cancelled');
  return obj as BackupObject;
}
