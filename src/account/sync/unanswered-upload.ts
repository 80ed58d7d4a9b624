/**
 * Finds out whether the account has accepted an upload that got no response. If it has, other devices have continued
 * from it. A merge with an older merge base would then undo their edits and restore deleted entries.
 */
import { recordSyncedRevision } from './sync-outcome';
import { mergeVersionVectors, readVersionVector } from './version-vector';
import type { SyncJob } from './sync-session';
import { download } from './transfer';

/** `accountRev` is the account's latest revision. */
export async function resolveUnansweredUpload(job: SyncJob, rev: number): Promise<void> {
  const { session } = job;
  const { sent = [], marks = [] } = job.state;
  const over = sent.at(-1)?.over;
  if (over === undefined || rev === over) return;

  // The latest copy contains the mark of the last upload of each device that it includes.
  const latest = rev > 0 ? await job.wait(download(session.ports)) : null;
  const named = latest && readVersionVector(latest.obj);
  const taken = sent.find(({ mark }) => named?.includes(mark));
  if (!latest || !taken) return session.update({ sent: [] });
  const { hash, mark } = taken;
  if (latest.hash === hash) return recordSyncedRevision(job, latest);
  const kept = await job.wait(session.base.sent(hash));
  if (kept) {
    // The same data may have been uploaded twice, and the stored copy may have the mark of the refused upload.
    const others = (readVersionVector(kept.obj) ?? []).filter((one) => !sent.some((upload) => upload.mark === one));
    const obj = { ...kept.obj, uploads: mergeVersionVectors(others, [mark]) };
    // The exact revision isn't known. It was higher than the one before it, and the account has a newer one by now.
    return recordSyncedRevision(job, { rev: over + 1, at: null, size: 0, hash, ...kept, obj });
  }
  session.update({ hash, sent: [], marks: mergeVersionVectors(marks, [mark]) });
}
