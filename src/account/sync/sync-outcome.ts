/** The two ends of a job: both sides hold the same revision, or the person must choose. */
import { hashCanonicalJson } from '../merge/canonical-json';
import { counts, type BackupData } from '../merge/backup-data';
import { extractNonDiaryData } from '../merge/merge';
import { fingerprintUserData } from '../merge/user-data';
import { CloudError } from './errors';
import { mergeVersionVectors, readVersionVector } from './version-vector';
import type { SyncJob, SyncSession } from './sync-session';
import { type RevisionInfo, parseRevisionInfo, type SyncState } from './sync-state';

/** A revision of the account's copy, opened. */
export interface CloudRevision extends RevisionInfo {
  /** `uploads` holds, for each device, the mark of its last upload that this copy grew out of. */
  obj: BackupData & { uploads?: unknown };
  hash: string;
  /** Sealed. */
  data: string;
}

/** Before an agreement: what the file lacked after a restart would count as deleted, and leave the account too. */
export async function ensureDiarySaved(job: SyncJob): Promise<void> {
  if (!(await job.wait(job.session.ports.diary.written()))) throw new CloudError('not_written');
}

/** The diary's file must hold all of the revision, or what the person made of it since. */
export async function recordSyncedRevision(
  job: SyncJob,
  { rev, at, size, obj, hash, data }: CloudRevision,
  but: SyncState = {},
): Promise<void> {
  const { session } = job;
  const { days, ops, portfolios } = counts(obj);
  session.merges = 0;
  session.rest = { failures: 0, until: 0 };
  session.local.fillUnreadablePortfolios(obj, hash);
  const dirty = session.local.freshHash() !== hash;
  session.update({
    rev,
    at,
    size,
    hash,
    hand: fingerprintUserData(obj),
    beside: hashCanonicalJson(extractNonDiaryData(obj)),
    dirty,
    savedAt: session.ports.clock.now(),
    // Whoever takes back a first entry has lost nothing.
    hasHistory: days + ops > 1,
    portfolios,
    // The diary holds what it held before, too.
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
    ...but,
  });
  if (job.state.dirty) session.schedule();
  await job.wait(session.base.keep({ rev, hash, data }));
}

export function markConflict(session: SyncSession, account: unknown): void {
  const conflict = parseRevisionInfo(account);
  const dirty = session.local.freshHash() !== session.state.hash;
  session.update({ conflict, newer: conflict, dirty, error: null, errorCode: null });
  session.ports.page.offerChoice();
}
