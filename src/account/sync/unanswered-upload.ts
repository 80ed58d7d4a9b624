/**
 * An upload whose answer never came may have been taken. Then it is what the other devices went on from: merged over
 * the copy before it, their later edits would be undone and what was deleted since would come back.
 */
import { recordSyncedRevision } from './sync-outcome';
import { mergeVersionVectors, readVersionVector } from './version-vector';
import type { SyncJob } from './sync-session';
import { download } from './transfer';

/** `rev` is where the account stands now. */
export async function resolveUnansweredUpload(job: SyncJob, rev: number): Promise<void> {
  const { session } = job;
  const { sent = [], marks = [] } = job.state;
  const over = sent.at(-1)?.over;
  if (over === undefined || rev === over) return;

  // The latest copy still names the last upload of each device that it grew out of.
  const latest = rev > 0 ? await job.wait(download(session.ports)) : null;
  const named = latest && readVersionVector(latest.obj);
  const taken = sent.find(({ mark }) => named?.includes(mark));
  if (!latest || !taken) return session.update({ sent: [] });
  const { hash, mark } = taken;
  if (latest.hash === hash) return recordSyncedRevision(job, latest);
  const kept = await job.wait(session.base.sent(hash));
  if (kept) {
    // The same may have been sent twice, and the copy that is kept bears the mark of the one that was refused.
    const others = (readVersionVector(kept.obj) ?? []).filter((one) => !sent.some((upload) => upload.mark === one));
    const obj = { ...kept.obj, uploads: mergeVersionVectors(others, [mark]) };
    // Its number was above the one that it followed, and the account has moved on from it since.
    return recordSyncedRevision(job, { rev: over + 1, at: null, size: 0, hash, ...kept, obj });
  }
  session.update({ hash, sent: [], marks: mergeVersionVectors(marks, [mark]) });
}
