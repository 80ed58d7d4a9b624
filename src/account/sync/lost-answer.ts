/**
 * An upload whose answer never came may have been taken. Then it is what the other devices went on from: merged over
 * the copy before it, their later edits would be undone and what was deleted since would come back.
 */
import { listOr } from '../../foundation/untrusted';
import { agree, type Revision } from './agreement';
import { factsOf } from './errors';
import type { Job } from './session';
import type { Sent } from './state';
import { download } from './transfer';

/** The server keeps only its last few revisions. */
const NOT_KEPT = new Set<unknown>(['conflict', 'not_found']);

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
  try {
    const next = await job.wait(download(job.session.ports, over + 1));
    return sent.some(({ hash }) => hash === next.hash) ? next : null;
  } catch (error) {
    const { code } = factsOf(error);
    if (code === 'decrypt') return null;
    if (!NOT_KEPT.has(code)) throw error;
    return byMark(job, sent);
  }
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
