/** The account's copy, or a merged one, takes the place of this device's diary. */
import type { Copy } from '../merge/copy';
import { markConflict } from './agreement';
import { CloudError } from './errors';
import type { Prints } from './local-side';
import { keepRecovery } from './recovery';
import type { Job } from './session';
import type { Downloaded } from './transfer';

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
async function putInPlace(job: Job, copy: Copy, live: boolean): Promise<void> {
  const { session } = job;
  const { unrelated, newer, sent } = job.state;
  const before = session.local.hash();
  session.update({ unrelated: true, newer: null, sent: [] });
  session.applying++;
  try {
    await job.wait(session.ports.diary.replace(copy, { live, guard: () => job.alive() }));
  } catch (error) {
    if (job.alive() && session.local.freshHash() === before) session.update({ unrelated, newer, sent });
    throw error;
  } finally {
    session.applying--;
  }
}

/** For a pass. `before` is the diary that the copy was decided on; nothing waits between the last look and the change. */
export async function replaceQuietly(
  job: Job,
  copy: Copy,
  remote: Downloaded,
  before: Prints,
): Promise<'done' | 'busy' | 'again'> {
  const { local, ports } = job.session;
  if (!ports.page.calm()) return 'busy';
  await keepRecovery(job, local.copy(), remote, false);
  if (appWroteSince(job, before, remote)) return 'again';
  if (!ports.page.calm()) return 'busy';
  await putInPlace(job, copy, true);
  return 'done';
}

/** The person chose it. */
export async function replaceAsChosen(job: Job, remote: Downloaded, before: Prints): Promise<void> {
  const { session } = job;
  appWroteSince(job, before, remote);
  await keepRecovery(job, session.local.copy(), remote, true);
  appWroteSince(job, before, remote);
  await putInPlace(job, remote.obj, false);
}
