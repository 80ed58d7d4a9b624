/** The account's copy, or a merged one, takes the place of this device's diary. */
import type { BackupData } from '../merge/backup-data';
import { recordSyncedRevision, markConflict, ensureDiarySaved, type CloudRevision } from './sync-outcome';
import { CloudError } from './errors';
import { type DiaryFingerprints, fingerprintDiary } from './local-diary';
import { saveRecoveryCopies, findRevisionInRecovery } from './recovery';
import type { SyncJob } from './sync-session';
import type { PendingReplace } from './sync-state';
import { downloadIfKept } from './transfer';

/** Whether the app has written by itself since the person chose. After an entry of theirs they choose anew. */
function chosenBefore(job: SyncJob, before: DiaryFingerprints, remote: CloudRevision): void {
  if (job.session.local.writerSince(before) !== 'person') return;
  markConflict(job.session, remote);
  throw new CloudError('local_changed');
}

/**
 * Until the agreement that follows, nobody can tell which copy the diary grew out of. Merged over the older one after a
 * kill, what came with this copy would pass for this device's own edits, and undo later ones.
 */
async function putInPlace(job: SyncJob, copy: BackupData, by?: Pick<PendingReplace, 'rev' | 'copy'>): Promise<void> {
  const { session, state } = job;
  // Noted even after a sign-out in the middle: entries may come before the next sign-in goes on from here.
  const noteOutcome = (): void => {
    const { placing } = state;
    if (placing?.copy?.hash === session.local.freshHash()) placing.copy = null;
  };
  const { unrelated, newer, sent } = job.state;
  const over = session.local.prints();
  const before = { unrelated, newer, sent };
  session.update({ unrelated: true, newer: null, sent: [], placing: by ? { ...by, over, before } : null });
  session.applying++;
  try {
    const replaced = session.ports.diary.replace(copy, { live: by !== undefined, guard: () => job.isActive() });
    await job.wait(replaced.finally(noteOutcome));
  } catch (error) {
    if (job.isActive() && session.local.freshHash() === over.hash) session.update({ ...before, placing: null });
    throw error;
  } finally {
    session.applying--;
  }
}

/** Whether the diary grew out of this one and not the other. The app writes into it before the first pass. */
function isOf(now: DiaryFingerprints, one: DiaryFingerprints, other: DiaryFingerprints): boolean {
  return now.hash === one.hash || (now.hand === one.hand && now.hand !== other.hand);
}

/** After a kill in the middle of a replacement. What the person chose is asked for again instead. */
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
  // By now the account may be many revisions further.
  const revision =
    (await job.wait(findRevisionInRecovery(session.ports, rev))) ??
    (await job.wait(downloadIfKept(session.ports, rev)));
  if (revision) await recordSyncedRevision(job, revision);
  else session.update({ placing: null });
}

/** The diary that a copy was decided on, and whether it holds entries that the copy is merged with. */
export interface DiaryBeforeReplace extends DiaryFingerprints {
  own: boolean;
}

/** For a pass. Nothing waits between the last look and the change. A locked device follows, but merges nothing unseen. */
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

/** The person chose it. */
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
