/** The account's copy, or a merged one, takes the place of this device's diary. */
import type { Copy } from '../merge/copy';
import { agree, markConflict, onDisk } from './agreement';
import { CloudError } from './errors';
import type { Prints } from './local-side';
import { keepRecovery } from './recovery';
import type { Job } from './session';
import type { Placing } from './state';
import { type Downloaded, keptRevision } from './transfer';

/** Whether the app has written by itself since then. An entry by the person ends the job: only they can choose now. */
export function appWroteSince(job: Job, before: Prints, remote: Downloaded): boolean {
  const writer = job.session.local.writerSince(before);
  if (writer !== 'person') return writer === 'app';
  markConflict(job.session, remote);
  throw new CloudError('local_changed');
}

/**
 * Until the agreement that follows, nobody can tell which copy the diary grew out of. Merged over the older one after a
 * kill, what came with this copy would pass for this device's own edits, and undo later ones.
 */
async function putInPlace(job: Job, copy: Copy, by?: Pick<Placing, 'rev' | 'hash'>): Promise<void> {
  const { session } = job;
  const { unrelated, newer, sent } = job.state;
  const over = session.local.hash();
  const before = { unrelated, newer, sent };
  session.update({ unrelated: true, newer: null, sent: [], placing: by ? { ...by, over, before } : null });
  session.applying++;
  try {
    await job.wait(session.ports.diary.replace(copy, { live: by !== undefined, guard: () => job.alive() }));
  } catch (error) {
    if (job.alive() && session.local.freshHash() === over) session.update({ ...before, placing: null });
    throw error;
  } finally {
    session.applying--;
  }
}

/** After a kill in the middle of a replacement. What the person chose is asked for again instead. */
export async function finishReplacing(job: Job): Promise<void> {
  const { session } = job;
  const { placing } = job.state;
  if (!placing) return;
  const now = session.local.freshHash();
  if (now === placing.over) return session.update({ ...placing.before, placing: null });
  if (placing.hash !== null && placing.hash !== now) return session.update({ placing: null });
  session.update({ placing: { ...placing, hash: null } });
  await onDisk(job);
  const revision = await job.wait(keptRevision(session.ports, placing.rev));
  if (revision) await agree(job, revision);
  else session.update({ placing: null });
}

/** For a pass. `before` is the diary that the copy was decided on; nothing waits between the last look and the change. */
export async function replaceQuietly(
  job: Job,
  copy: Copy,
  hash: string,
  remote: Downloaded,
  before: Prints,
): Promise<'done' | 'busy' | 'again'> {
  const { local, ports } = job.session;
  if (!ports.page.calm()) return 'busy';
  await keepRecovery(job, local.copy(), remote, false);
  if (appWroteSince(job, before, remote)) return 'again';
  if (!ports.page.calm()) return 'busy';
  await putInPlace(job, copy, { rev: remote.rev, hash });
  return 'done';
}

/** The person chose it. */
export async function replaceAsChosen(job: Job, remote: Downloaded, before: Prints): Promise<void> {
  const { session } = job;
  appWroteSince(job, before, remote);
  await keepRecovery(job, session.local.copy(), remote, true);
  appWroteSince(job, before, remote);
  await putInPlace(job, remote.obj);
}
