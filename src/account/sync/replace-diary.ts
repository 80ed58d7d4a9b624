/** Replaces this device's diary with the account's copy or a merged one. */
import type { BackupData } from '../merge/backup-data';
import { recordSyncedRevision, markConflict, ensureDiarySaved, type CloudRevision } from './sync-outcome';
import { CloudError } from './errors';
import { type DiaryFingerprints, fingerprintDiary } from './local-diary';
import { saveRecoveryCopies, findRevisionInRecovery } from './recovery';
import type { SyncJob } from './sync-session';
import type { PendingReplace } from './sync-state';
import { downloadIfKept } from './transfer';

/**
 * Fails if the user has changed the diary since the choice, so that they must choose again. Automatic changes don't
 * matter.
 */
function chosenBefore(job: SyncJob, before: DiaryFingerprints, remote: CloudRevision): void {
  if (job.session.local.writerSince(before) !== 'person') return;
  markConflict(job.session, remote);
  throw new CloudError('local_changed');
}

/**
 * Replaces the diary. Until the new revision is recorded, the state notes that a replacement is running. Otherwise, if
 * the app were closed in between, the next merge would use the old merge base and treat the new copy's data as edits of
 * this device.
 */
async function putInPlace(
  job: SyncJob,
  copy: BackupData,
  backgroundReplace?: Pick<PendingReplace, 'rev' | 'copy'>,
): Promise<void> {
  const { session, state } = job;
  // The result is stored even after a sign-out, because the user may add entries before the next sign-in continues from
  // here.
  const noteOutcome = (): void => {
    const { placing } = state;
    if (placing?.copy?.hash === session.local.freshHash()) placing.copy = null;
  };
  const { unrelated, newer, sent } = job.state;
  const currentFingerprints = session.local.prints();
  const previousState = { unrelated, newer, sent };
  session.update({
    unrelated: true,
    newer: null,
    sent: [],
    placing: backgroundReplace ? { ...backgroundReplace, over: currentFingerprints, before: previousState } : null,
  });
  session.applying++;
  try {
    const replaced = session.ports.diary.replace(copy, {
      live: backgroundReplace !== undefined,
      guard: () => job.isActive(),
    });
    await job.wait(replaced.finally(noteOutcome));
  } catch (error) {
    if (job.isActive() && session.local.freshHash() === currentFingerprints.hash)
      session.update({ ...previousState, placing: null });
    throw error;
  } finally {
    session.applying--;
  }
}

/**
 * Whether the diary has developed from `candidate` and not from `other`. After a restart the app changes the diary
 * before the first sync pass, so the user's entries are compared too.
 */
function isOf(now: DiaryFingerprints, candidate: DiaryFingerprints, other: DiaryFingerprints): boolean {
  return now.hash === candidate.hash || (now.hand === candidate.hand && now.hand !== other.hand);
}

/**
 * Completes a replacement that was interrupted because the app was closed. A replacement chosen by the user isn't
 * completed; the user is asked again.
 */
export async function finishInterruptedReplace(job: SyncJob): Promise<void> {
  const { session } = job;
  const { placing } = job.state;
  if (!placing) return;
  const { rev, over, before, copy } = placing;
  if (copy) {
    const now = session.local.prints();
    if (isOf(now, over, copy)) return session.update({ ...before, placing: null });
    if (!isOf(now, copy, over)) return session.update({ placing: null });
    session.update({ placing: { ...placing, copy: null } });
  }
  await ensureDiarySaved(job);
  // The account may have much newer revisions by now.
  const revision =
    (await job.wait(findRevisionInRecovery(session.ports, rev))) ??
    (await job.wait(downloadIfKept(session.ports, rev)));
  if (revision) await recordSyncedRevision(job, revision);
  else session.update({ placing: null });
}

/** The diary on which the decision was based. `own` tells whether it has entries that must be merged into the copy. */
export interface DiaryBeforeReplace extends DiaryFingerprints {
  own: boolean;
}

/**
 * Replaces the diary during a sync pass. While the app is locked, the account's copy may be taken, but nothing is
 * merged. Nothing asynchronous happens between the last check and the replacement, so no change is lost.
 */
export async function replaceInBackground(
  job: SyncJob,
  copy: BackupData,
  remote: CloudRevision,
  before: DiaryBeforeReplace,
): Promise<'done' | 'busy' | 'again'> {
  const { local, ports } = job.session;
  const mayReplace = (): boolean => ports.page.calm() && !(before.own && ports.page.locked());
  if (!mayReplace()) return 'busy';
  await saveRecoveryCopies(job, local.copy(), remote, false);
  if (local.writerSince(before) !== 'nobody') return 'again';
  if (!mayReplace()) return 'busy';
  await putInPlace(job, copy, { rev: remote.rev, copy: fingerprintDiary(copy) });
  return 'done';
}

/** Replaces the diary because the user has chosen the copy. */
export async function replaceByUserChoice(
  job: SyncJob,
  remote: CloudRevision,
  before: DiaryFingerprints,
  copy = remote.obj,
): Promise<void> {
  const { session } = job;
  chosenBefore(job, before, remote);
  await saveRecoveryCopies(job, session.local.copy(), remote, true);
  chosenBefore(job, before, remote);
  await putInPlace(job, copy);
}
