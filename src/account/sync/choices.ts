/** What the person decides: the account's copy takes this device's place, or the other way round. */
import { same } from '../merge/canonical';
import { type Copy, entriesOf } from '../merge/copy';
import { withLastReportedRates } from '../merge/last-reported-rates';
import { joinedBy } from '../merge/merge';
import { userData } from '../merge/user-data';
import { recordAgreement, markConflict, type Revision } from './agreement';
import { CloudError, errorDetails } from './errors';
import { marksOf } from './version-vector';
import { keepRecovery } from './recovery';
import { replaceAsChosen } from './replace';
import type { Job } from './session';
import { metaOf } from './state';
import { download, type Uploaded, uploadStep } from './transfer';

const dataOf = (side: Copy) => new Map(entriesOf(side).map((entry) => [entry.id, userData(entry)]));

/** A portfolio that is damaged in the copy isn't put in place: the device lacks it, or still has its own version. */
function stayedOut(copy: Copy, former: Copy, now: Copy): boolean {
  const [had, has] = [dataOf(former), dataOf(now)];
  return [...dataOf(copy)].some(([id, data]) => same(has.get(id), had.get(id)) && !same(has.get(id), data));
}

export interface RestoreOptions {
  /** A kept revision, the latest when missing. */
  rev?: number | undefined;
  /** The one that the person was shown. */
  expected?: number | undefined;
  /** What this device has beside a diary stays. */
  joins?: boolean;
}

export async function restore(job: Job, { rev, expected, joins }: RestoreOptions): Promise<Revision> {
  const { session } = job;
  const before = session.local.prints();
  const agreed = metaOf(job.state);
  const remote = await job.wait(download(session.ports, rev));
  if (expected !== undefined && remote.rev !== expected) {
    markConflict(session, remote);
    throw new CloudError('conflict', metaOf(remote));
  }
  const former = session.ports.diary.copy();
  const copy = withLastReportedRates(remote.obj, () => former);
  await replaceAsChosen(job, remote, before, joins ? joinedBy(copy, former) : copy);

  // Older data, or a copy of which a damaged portfolio stayed out, reach the other devices only by a second choice.
  const partly = stayedOut(remote.obj, former, session.ports.diary.copy());
  const conflict = { rev: Math.max(agreed.rev, remote.rev), at: agreed.at ?? remote.at, size: 0 };
  const undecided = { rev: conflict.rev, hash: null, dirty: true, conflict, newer: conflict };
  await recordAgreement(job, remote, rev !== undefined || partly ? undecided : {});
  return remote;
}

/** Null for one that doesn't open: it is of no use to anybody, and must not stand in the way. */
async function copyToReplace(job: Job, rev: number): Promise<Revision | null> {
  try {
    return rev === 0 ? null : await job.wait(download(job.session.ports, rev));
  } catch (error) {
    if (errorDetails(error).code === 'decrypt') return null;
    throw error;
  }
}

/** Only while the account still stands at the revision that the person was shown. */
export async function keepLocal(job: Job, expected?: number): Promise<Uploaded | undefined> {
  const { local } = job.session;
  const { conflict, newer, rev } = job.state;
  const over = expected ?? (conflict ?? newer)?.rev ?? rev ?? 0;
  const remote = await copyToReplace(job, over);
  if (remote) local.takeStandIns(remote.obj, remote.hash);
  await keepRecovery(job, local.copy(), remote, true);
  const replaces = (remote && marksOf(remote.obj)) ?? [];
  return uploadStep(job, { force: true, resolve: true, throw: true, baseRev: over, replaces });
}
