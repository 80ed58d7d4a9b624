/**
 * An upload whose answer never came may have been taken. Then it is what the other devices went on from: merged over
 * the copy before it, their later edits would be undone and what was deleted since would come back.
 */
import { agree } from './agreement';
import { joinedMarks, marksOf } from './lineage';
import type { Job } from './session';
import { download } from './transfer';

/** `rev` is where the account stands now. */
export async function findLostAnswer(job: Job, rev: number): Promise<void> {
  const { session } = job;
  const { sent = [], marks = [] } = job.state;
  const over = sent.at(-1)?.over;
  if (over === undefined || rev === over) return;

  // The latest copy still names the last upload of each device that it grew out of.
  const latest = rev > 0 ? await job.wait(download(session.ports)) : null;
  const named = latest && marksOf(latest.obj);
  const taken = sent.find(({ mark }) => named?.includes(mark));
  if (!latest || !taken) return session.update({ sent: [] });
  const { hash, mark } = taken;
  if (latest.hash === hash) return agree(job, latest);
  const kept = await job.wait(session.base.sent(hash));
  // Its number was above the one that it followed, and the account has moved on from it since.
  if (kept) return agree(job, { rev: over + 1, at: null, size: 0, hash, ...kept });
  session.update({ hash, sent: [], marks: joinedMarks(marks, [mark]) });
}
