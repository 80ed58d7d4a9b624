/**
 * An upload whose answer never came may have been taken. Then it is what the other devices went on from: merged over
 * the copy before it, their later edits would be undone and what was deleted since would come back.
 */
import { listOr } from '../../foundation/untrusted';
import { agree, type Revision } from './agreement';
import { factsOf } from './errors';
import type { Job } from './session';
import type { Sent } from './state';
import { download, keptRevision } from './transfer';

/** The latest copy still names the last upload of each device that it grew out of. */
async function byMark(job: Job, sent: readonly Sent[]): Promise<Revision | null> {
  const latest = await job.wait(download(job.session.ports));
  const taken = sent.find(({ mark }) => listOr(latest.obj.uploads).includes(mark));
  if (!taken) return null;
  if (latest.hash === taken.hash) return latest;
  const obj = await job.wait(job.session.base.sent(taken.hash));
  return obj && { rev: taken.over + 1, at: null, size: 0, hash: taken.hash, obj };
}

async function takenUpload(job: Job, sent: readonly Sent[], over: number): Promise<Revision | null> {
  let next: Revision | null;
  try {
    next = await job.wait(keptRevision(job.session.ports, over + 1));
  } catch (error) {
    if (factsOf(error).code === 'decrypt') return null;
    throw error;
  }
  if (!next) return byMark(job, sent);
  return sent.some(({ hash }) => hash === next.hash) ? next : null;
}

/** `rev` is where the account stands now. */
export async function findLostAnswer(job: Job, rev: number): Promise<void> {
  const { sent = [] } = job.state;
  const over = sent.at(-1)?.over;
  if (over === undefined || rev <= over) return;
  const taken = await takenUpload(job, sent, over);
  if (taken) await agree(job, taken);
  else job.session.update({ sent: [] });
}
