/** The account's copy, or a merged one, takes the place of this device's diary. */
import type { Copy } from '../merge/copy';
import { recordAgreement, markConflict, ensureDiarySaved, type Revision } from './agreement';
import { CloudError } from './errors';
import { type Prints, printsOf } from './local-side';
import { keepRecovery, revisionFromRecovery } from './recovery';
import type { Job } from './session';
import type { Placing } from './state';
import { keptRevision } from './transfer';

/** Whether the app has written by itself since the person chose. After an entry of theirs they choose anew. */
function chosenBefore(job: Job, before: Prints, remote: Revision): void {
  if (job.session.local.writerSince(before) !== 'person') return;
  markConflict(job.session, remote);
  throw new CloudError('local_changed');
}

/**
 * Until the agreement that follows, nobody can tell which copy the diary grew out of. Merged over the older one after a
 * kill, what came with this copy would pass for this device's own edits, and undo later ones.
 */
async function putInPlace(job: Job, copy: Copy, by?: Pick<Placing, 'rev' | 'copy'>): Promise<void> {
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
    const replaced = session.ports.diary.replace(copy, { live: by !== undefined, guard: () => job.alive() });
    await job.wait(replaced.finally(noteOutcome));
  } catch (error) {
    if (job.alive() && session.local.freshHash() === over.hash) session.update({ ...before, placing: null });
    throw error;
  } finally {
    session.applying--;
  }
}

/** Whether the diary grew out of this one and not the other. The app writes into it before the first pass. */
function isOf(now: Prints, one: Prints, other: Prints): boolean {
  return now.hash === one.hash || (now.hand === one.hand && now.hand !== other.hand);
}

/** After a kill in the middle of a replacement. What the person chose is asked for again instead. */
export async function finishReplacing(job: Job): Promise<void> {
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
    (await job.wait(revisionFromRecovery(session.ports, rev))) ?? (await job.wait(keptRevision(session.ports, rev)));
  if (revision) await recordAgreement(job, revision);
  else session.update({ placing: null });
}

/** The diary that a copy was decided on, and whether it holds entries that the copy is merged with. */
export interface Found extends Prints {
  own: boolean;
}

/** For a pass. Nothing waits between the last look and the change. A locked device follows, but merges nothing unseen. */
export async function replaceQuietly(
  job: Job,
  copy: Copy,
  remote: Revision,
  before: Found,
): Promise<'done' | 'busy' | 'again'> {
  const { local, ports } = job.session;
  const mayReplace = (): boolean => ports.page.calm() && !(before.own && ports.page.locked());
  if (!mayReplace()) return 'busy';
  await keepRecovery(job, local.copy(), remote, false);
  if (local.writerSince(before) !== 'nobody') return 'again';
  if (!mayReplace()) return 'busy';
  await putInPlace(job, copy, { rev: remote.rev, copy: printsOf(copy) });
  return 'done';
}

/** The person chose it. */
export async function replaceAsChosen(job: Job, remote: Revision, before: Prints, copy = remote.obj): Promise<void> {
  const { session } = job;
  chosenBefore(job, before, remote);
  await keepRecovery(job, session.local.copy(), remote, true);
  chosenBefore(job, before, remote);
  await putInPlace(job, copy);
}
