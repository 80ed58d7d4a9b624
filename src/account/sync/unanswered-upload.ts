/**
 * Finds out whether the account has accepted an upload that got no response. If so, other devices may have continued
 * from this upload. A merge with an older merge base would undo their edits and restore deleted entries.
 */
import { recordSyncedRevision } from './sync-outcome';
import { mergeVersionVectors, readVersionVector } from './version-vector';
import type { QueuedSyncJob } from './sync-session';
import { downloadAccountCopy } from './transfer';

/**
 * If the account has accepted an unanswered upload, records it as the last common copy. `latestRevision` is the latest
 * revision of the account.
 */
export async function resolveUnansweredUpload(job: QueuedSyncJob, latestRevision: number): Promise<void> {
  const { session } = job;
  const { sent = [], marks = [] } = job.state;
  const baseRev = sent.at(-1)?.over;
  if (baseRev === undefined || latestRevision === baseRev) return;

  // For each device, the account's latest copy contains the mark of the last upload that the copy includes. The marks
  // therefore show whether an unanswered upload was accepted.
  const latest = latestRevision > 0 ? await job.waitFor(downloadAccountCopy(session.ports)) : null;
  const namedMarks = latest && readVersionVector(latest.obj);
  const acceptedUpload = sent.find(({ mark }) => namedMarks?.includes(mark));
  if (!latest || !acceptedUpload) return session.updateState({ sent: [] });
  const { hash, mark } = acceptedUpload;
  if (latest.hash === hash) return recordSyncedRevision(job, latest);
  const sentCopy = await job.waitFor(session.mergeBase.readSentCopy(hash));
  if (sentCopy) {
    // The same data may have been uploaded twice, and the stored copy may have the mark of the refused upload.
    const others = (readVersionVector(sentCopy.obj) ?? []).filter((one) => !sent.some((upload) => upload.mark === one));
    const obj = { ...sentCopy.obj, uploads: mergeVersionVectors(others, [mark]) };
    // The exact revision isn't known. It was higher than the one before it, and the account has a newer one by now.
    return recordSyncedRevision(job, { rev: baseRev + 1, at: null, size: 0, hash, ...sentCopy, obj });
  }
  session.updateState({ hash, sent: [], marks: mergeVersionVectors(marks, [mark]) });
}
