/** The two ends of a job: both sides hold the same revision, or the person must choose. */
import { digest } from '../merge/canonical';
import { counts, type Copy } from '../merge/copy';
import { besideDiary } from '../merge/merge';
import { userDataFingerprint } from '../merge/user-data';
import { CloudError } from './errors';
import { joinedMarks, marksOf } from './version-vector';
import type { Job, Session } from './session';
import { type Meta, metaOf, type SyncState } from './state';

/** A revision of the account's copy, opened. */
export interface Revision extends Meta {
  /** `uploads` holds, for each device, the mark of its last upload that this copy grew out of. */
  obj: Copy & { uploads?: unknown };
  hash: string;
  /** Sealed. */
  data: string;
}

/** Before an agreement: what the file lacked after a restart would count as deleted, and leave the account too. */
export async function ensureDiarySaved(job: Job): Promise<void> {
  if (!(await job.wait(job.session.ports.diary.written()))) throw new CloudError('not_written');
}

/** The diary's file must hold all of the revision, or what the person made of it since. */
export async function recordAgreement(
  job: Job,
  { rev, at, size, obj, hash, data }: Revision,
  but: SyncState = {},
): Promise<void> {
  const { session } = job;
  const { days, ops, portfolios } = counts(obj);
  session.merges = 0;
  session.rest = { failures: 0, until: 0 };
  session.local.takeStandIns(obj, hash);
  const dirty = session.local.freshHash() !== hash;
  session.update({
    rev,
    at,
    size,
    hash,
    hand: userDataFingerprint(obj),
    beside: digest(besideDiary(obj)),
    dirty,
    savedAt: session.ports.clock.now(),
    // Whoever takes back a first entry has lost nothing.
    hasHistory: days + ops > 1,
    portfolios,
    // The diary holds what it held before, too.
    marks: joinedMarks(job.state.marks ?? [], marksOf(obj) ?? []),
    sent: [],
    legacy: false,
    unrelated: false,
    fromNothing: false,
    placing: null,
    error: null,
    errorCode: null,
    conflict: null,
    newer: null,
    skipped: null,
    ...but,
  });
  if (job.state.dirty) session.schedule();
  await job.wait(session.base.keep({ rev, hash, data }));
}

export function markConflict(session: Session, account: unknown): void {
  const conflict = metaOf(account);
  const dirty = session.local.freshHash() !== session.state.hash;
  session.update({ conflict, newer: conflict, dirty, error: null, errorCode: null });
  session.ports.page.offerChoice();
}
