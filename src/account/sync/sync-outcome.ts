/**
 * Records the result of a synchronisation: either this device has all data of a revision, or the user must resolve a
 * conflict.
 */
import { hashCanonicalJson } from '../merge/canonical-json';
import { countBackupContents, type BackupData } from '../merge/backup-data';
import { extractNonDiaryData } from '../merge/merge';
import { fingerprintUserEnteredData } from '../merge/user-data';
import { SyncError } from './sync-error';
import { mergeVersionVectors, readVersionVector } from './version-vector';
import type { QueuedSyncJob, SyncSession } from './sync-session';
import { type RevisionInfo, parseRevisionInfoWithDefaults, type SyncState } from './sync-state';

/** A revision of the account's copy, decrypted. */
export interface CloudRevision extends RevisionInfo {
  /**
   * The decrypted diary. Its field `uploads` lists the last upload of each device that this copy includes (see
   * `version-vector.ts`).
   */
  obj: BackupData & { uploads?: unknown };
  hash: string;
  /** The copy of the diary in encrypted form, as it was uploaded or downloaded. */
  data: string;
}

/**
 * Fails if the diary isn't completely stored. Data that were missing after a restart would count as deleted, and would
 * be deleted in the account too.
 */
export async function ensureDiarySaved(job: QueuedSyncJob): Promise<void> {
  if (!(await job.waitFor(job.session.ports.diary.isWritten()))) throw new SyncError('not_written');
}

/**
 * Records that this device has all data of a revision. Call this only when the diary's file already contains these
 * data.
 */
export async function recordSyncedRevision(
  job: QueuedSyncJob,
  { rev, at, size, obj, hash, data }: CloudRevision,
  overrides: SyncState = {},
): Promise<void> {
  const { session } = job;
  const { days, ops, portfolios } = countBackupContents(obj);
  session.mergeRetries = 0;
  session.backoff = { failures: 0, until: 0 };
  session.local.fillUnreadablePortfolios(obj, hash);
  const dirty = session.local.computeHash() !== hash;
  session.updateState({
    rev,
    at,
    size,
    hash,
    hand: fingerprintUserEnteredData(obj),
    beside: hashCanonicalJson(extractNonDiaryData(obj)),
    dirty,
    savedAt: session.ports.clock.now(),
    // A diary with only one entry doesn't count as having a history. If the user undoes the first entry, the empty
    // diary is therefore still uploaded.
    hasHistory: days + ops > 1,
    portfolios,
    // The marks of earlier uploads are kept, because the diary still includes their data.
    marks: mergeVersionVectors(job.state.marks ?? [], readVersionVector(obj) ?? []),
    sent: [],
    legacy: false,
    unrelated: false,
    fromNothing: false,
    placing: null,
    error: null,
    errorCode: null,
    conflict: null,
    newer: null,
    skipped: null,
    ...overrides,
  });
  if (job.state.dirty) session.schedulePass();
  await job.waitFor(session.mergeBase.save({ rev, hash, data }));
}

export function recordConflictAndAskUser(session: SyncSession, accountRevision: unknown): void {
  const conflict = parseRevisionInfoWithDefaults(accountRevision);
  const dirty = session.local.computeHash() !== session.state.hash;
  session.updateState({ conflict, newer: conflict, dirty, error: null, errorCode: null });
  session.ports.page.offerChoice();
}
