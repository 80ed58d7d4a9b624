/** Replaces this device's diary with the account's copy or a merged one. */
import type { BackupData } from '../merge/backup-data';
import { recordSyncedRevision, recordConflictAndAskUser, ensureDiarySaved, type CloudRevision } from './sync-outcome';
import { SyncError } from './sync-error';
import { fingerprintDiary } from './local-diary';
import { saveRecoveryCopies, findAccountRevisionOnDevice } from './recovery';
import type { QueuedSyncJob } from './sync-session';
import type { DiaryFingerprints, PendingReplace } from './sync-state';
import { downloadAccountRevisionIfAvailable } from './transfer';

/**
 * Fails if the user has changed the diary since choosing the copy that replaces it. The user must then choose again.
 * Automatic changes don't matter.
 */
function ensureNoUserChanges(job: QueuedSyncJob, before: DiaryFingerprints, remote: CloudRevision): void {
  if (job.session.local.findWriterSince(before) !== 'person') return;
  recordConflictAndAskUser(job.session, remote);
  throw new SyncError('local_changed');
}

/**
 * Replaces the diary. Until the new revision is recorded, the sync state says that the diary has no common history with
 * the account's copy. Otherwise, if the app were closed in between, the next merge would use the old merge base and
 * treat the new copy's data as edits of this device.
 */
async function replaceDiary(
  job: QueuedSyncJob,
  newDiary: BackupData,
  backgroundReplace?: Pick<PendingReplace, 'rev' | 'copy'>,
): Promise<void> {
  const { session, state } = job;
  // The sync state notes that the diary was replaced, even if the user has signed out meanwhile. The next sign-in
  // continues from this state. By then the diary may have new entries, so its fingerprint would no longer show this.
  const noteOutcome = (): void => {
    const { placing } = state;
    if (placing?.copy?.hash === session.local.computeHash()) placing.copy = null;
  };
  const { unrelated, newer, sent } = job.state;
  const currentFingerprints = session.local.computeFingerprints();
  const previousState = { unrelated, newer, sent };
  session.updateState({
    unrelated: true,
    newer: null,
    sent: [],
    placing: backgroundReplace ? { ...backgroundReplace, over: currentFingerprints, before: previousState } : null,
  });
  session.runningReplacements++;
  try {
    const replaced = session.ports.diary.replace(newDiary, {
      live: backgroundReplace !== undefined,
      guard: () => job.isActive(),
    });
    await job.waitFor(replaced.finally(noteOutcome));
  } catch (error) {
    if (job.isActive() && session.local.computeHash() === currentFingerprints.hash)
      session.updateState({ ...previousState, placing: null });
    throw error;
  } finally {
    session.runningReplacements--;
  }
}

/**
 * Whether the diary comes from the copy `candidate` and not from `other`. The app may already have changed the diary
 * automatically since the start. The fingerprints of the user's entries are therefore compared too.
 */
function isDerivedFrom(now: DiaryFingerprints, candidate: DiaryFingerprints, other: DiaryFingerprints): boolean {
  return now.hash === candidate.hash || (now.hand === candidate.hand && now.hand !== other.hand);
}

/**
 * Finds out whether an automatic replacement of the diary took place before the app was closed, and corrects the sync
 * state accordingly. Does nothing for a replacement that the user had chosen.
 */
export async function finishInterruptedDiaryReplacement(job: QueuedSyncJob): Promise<void> {
  const { session } = job;
  const { placing } = job.state;
  if (!placing) return;
  const { rev, over, before, copy } = placing;
  if (copy) {
    const now = session.local.computeFingerprints();
    if (isDerivedFrom(now, over, copy)) return session.updateState({ ...before, placing: null });
    if (!isDerivedFrom(now, copy, over)) return session.updateState({ placing: null });
    session.updateState({ placing: { ...placing, copy: null } });
  }
  await ensureDiarySaved(job);
  // The account may have newer revisions by now, so the revision that replaced the diary is looked up by its number.
  const revision =
    (await job.waitFor(findAccountRevisionOnDevice(session.ports, rev))) ??
    (await job.waitFor(downloadAccountRevisionIfAvailable(session.ports, rev)));
  if (revision) await recordSyncedRevision(job, revision);
  else session.updateState({ placing: null });
}

/**
 * The fingerprints of the diary at the time when a sync pass decided to replace it. `own` tells whether the diary may
 * have entries of the user that the last common copy lacks.
 */
export interface DiaryBeforeReplace extends DiaryFingerprints {
  own: boolean;
}

/**
 * Replaces the diary during a sync pass. Returns "again" if the diary has changed since the pass decided to replace it.
 * Returns "busy" if the replacement would disturb the user, or if the app is locked and the diary may have entries of
 * the user that the last common copy lacks.
 */
export async function replaceDiaryAutomatically(
  job: QueuedSyncJob,
  newDiary: BackupData,
  remote: CloudRevision,
  before: DiaryBeforeReplace,
): Promise<'done' | 'busy' | 'again'> {
  const { local, ports } = job.session;
  const mayReplace = (): boolean => ports.page.canReplaceDiary() && !(before.own && ports.page.isLocked());
  if (!mayReplace()) return 'busy';
  await saveRecoveryCopies(job, local.createBackup(), remote, false);
  if (local.findWriterSince(before) !== 'nobody') return 'again';
  if (!mayReplace()) return 'busy';
  await replaceDiary(job, newDiary, { rev: remote.rev, copy: fingerprintDiary(newDiary) });
  return 'done';
}

/**
 * Replaces the diary with the copy that the user has chosen. Fails if the user has changed the diary since the choice.
 */
export async function replaceDiaryWithUserChosenCopy(
  job: QueuedSyncJob,
  remote: CloudRevision,
  before: DiaryFingerprints,
  newDiary = remote.obj,
): Promise<void> {
  const { session } = job;
  ensureNoUserChanges(job, before, remote);
  await saveRecoveryCopies(job, session.local.createBackup(), remote, true);
  ensureNoUserChanges(job, before, remote);
  await replaceDiary(job, newDiary);
}
