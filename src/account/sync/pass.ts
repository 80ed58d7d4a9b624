/** One round of the copy: what waits here goes up, what is new there comes down, and what changed on both is merged. */
import { type Copy, isEmpty } from '../merge/copy';
import { fingerprint } from '../merge/fingerprint';
import { merge } from '../merge/merge';
import { agree, markConflict, onDisk } from './agreement';
import { type Diary, firstStep, withCopy } from './decide';
import type { Prints } from './local-side';
import { findLostAnswer } from './lost-answer';
import { appWroteSince, finishReplacing, replaceQuietly } from './replace';
import type { Job } from './session';
import { metaOf } from './state';
import { download, type Downloaded, fillUnread, noticeLostList, uploadStep } from './transfer';

/** The app wrote into the diary meanwhile, so what was decided is out of date. */
type Outcome = 'again' | void;

const MOST_ROUNDS = 3;

function diaryOf({ session }: Job, hash: string): Diary {
  return { hash, empty: () => isEmpty(session.local.view()) };
}

/** Both sides hold the same. A base copy that couldn't be written is made of the diary itself. */
async function rest(job: Job): Promise<void> {
  const { session } = job;
  const { rev } = job.state;
  session.update({ dirty: false, skipped: null, unrelated: false, error: null, errorCode: null });
  if (!rev || (await job.wait(session.base.exists()))) return;
  const obj = session.local.copy();
  const hash = fingerprint(obj);
  if (hash === job.state.hash) await job.wait(session.base.keep({ rev, hash, obj }));
}

/** The diary becomes `copy`, which holds all of the account's revision; what it holds beyond that goes up. */
async function become(job: Job, copy: Copy, remote: Downloaded, before: Prints): Promise<Outcome> {
  const { session } = job;
  const hash = copy === remote.obj ? remote.hash : fingerprint(copy);
  if (hash === before.hash) await onDisk(job);
  else {
    const outcome = await replaceQuietly(job, copy, hash, remote, before);
    if (outcome === 'again') return outcome;
    if (outcome === 'busy') {
      session.update({ newer: metaOf(remote) });
      if (hash !== remote.hash) session.schedule(session.ports.delays().retry);
      return;
    }
  }
  await agree(job, remote);
  if (hash !== remote.hash) await uploadStep(job);
}

async function follow(job: Job): Promise<Outcome> {
  const { session } = job;
  const before = session.local.prints();
  const [remote, base] = await job.wait(
    Promise.all([download(session.ports), before.hash === job.state.hash ? null : session.base.agreed()]),
  );
  if (session.local.freshHash() === remote.hash) return become(job, remote.obj, remote, session.local.prints());
  if (appWroteSince(job, before, remote)) return 'again';

  const step = withCopy(job.state, remote, diaryOf(job, before.hash));
  if (step === 'merge' && base) return become(job, merge(base, session.local.copy(), remote.obj), remote, before);
  if (step === 'take' || step === 'agree') return become(job, remote.obj, remote, before);
  return markConflict(session, remote);
}

async function round(job: Job, settle: () => void): Promise<Outcome> {
  const { session } = job;
  await finishReplacing(job);
  const account = metaOf(await job.wait(session.ports.server.latest()));
  await findLostAnswer(job, account.rev);
  if (account.rev > 0 && !job.state.conflict) await fillUnread(job);
  settle();
  noticeLostList(job);
  const hash = session.local.hash();
  session.update({
    initialized: true,
    ...(job.state.hash && { dirty: hash !== job.state.hash && !job.state.skipped }),
  });

  switch (firstStep(job.state, account, diaryOf(job, hash))) {
    case 'rest':
      return rest(job);
    case 'upload':
      return void (await uploadStep(job));
    case 'download':
      return follow(job);
    case 'conflict':
      return markConflict(session, account);
    case 'ask again':
      return session.ports.page.offerChoice();
  }
}

/** `settle` looks at a change that is still waiting for its quiet moment. */
export async function syncPass(job: Job, settle: () => void): Promise<void> {
  for (let rounds = 0; rounds < MOST_ROUNDS; rounds++) if ((await round(job, settle)) !== 'again') return;
  job.session.schedule(job.session.ports.delays().retry);
}
