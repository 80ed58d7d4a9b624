/** A sync pass: uploads changes of this device, downloads changes of others, and merges if both sides have changed. */
import { type BackupData, hasDiaryContent, isEmpty } from '../merge/backup-data';
import { fingerprint } from '../merge/fingerprint';
import { markDaysForRecheck } from '../merge/days-to-recheck';
import { addLastReportedRates } from '../merge/last-reported-rates';
import { addNonDiaryData, merge } from '../merge/merge';
import { fingerprintUserData } from '../merge/user-data';
import { recordSyncedRevision, markConflict, ensureDiarySaved, type CloudRevision } from './sync-outcome';
import { type LocalDiaryState, decideBeforeDownload, decideWithCopy } from './decide-sync-step';
import { readVersionVector } from './version-vector';
import { resolveUnansweredUpload } from './unanswered-upload';
import { findRevisionInRecovery } from './recovery';
import { finishInterruptedReplace, type DiaryBeforeReplace, replaceInBackground } from './replace-diary';
import type { SyncJob } from './sync-session';
import { parseRevisionInfo } from './sync-state';
import { download, fillUnreadableFromBase, downloadIfKept, detectLostPortfolioList, uploadIfNeeded } from './transfer';

/** The diary has changed meanwhile, so the decision is outdated and the pass starts again. */
type Outcome = 'again' | void;

const MOST_ROUNDS = 3;

function diaryOf({ session, state }: SyncJob, hash: string): LocalDiaryState {
  const { local } = session;
  return {
    hash,
    asLeft: () => Boolean(state.hand) && fingerprintUserData(local.view()) === state.hand,
    empty: () => isEmpty(local.view()),
    bare: () => !hasDiaryContent(local.view()),
  };
}

/** Both sides are the same. If the merge base couldn't be stored earlier, it is made from the diary. */
async function rest(job: SyncJob): Promise<void> {
  const { session } = job;
  const { rev } = job.state;
  session.update({ dirty: false, skipped: null, unrelated: false, error: null, errorCode: null });
  if (!rev || (await job.wait(session.base.exists()))) return;
  const obj = session.local.copy();
  const hash = fingerprint(obj);
  if (hash !== job.state.hash) return;
  const data = await job.wait(session.ports.server.seal(obj));
  await job.wait(session.base.keep({ rev, hash, data }));
}

/**
 * Replaces the diary with `copy`, which includes all data of the account's revision. If it has more, it is uploaded.
 */
async function become(
  job: SyncJob,
  copy: BackupData,
  remote: CloudRevision,
  before: DiaryBeforeReplace,
): Promise<Outcome> {
  const { session } = job;
  const hash = copy === remote.obj ? remote.hash : fingerprint(copy);
  if (hash === before.hash) await ensureDiarySaved(job);
  else {
    const outcome = await replaceInBackground(job, copy, remote, before);
    if (outcome === 'again') return outcome;
    if (outcome === 'busy') {
      session.update({ newer: parseRevisionInfo(remote) });
      if (hash !== remote.hash) session.schedule(session.ports.delays().retry);
      return;
    }
  }
  await recordSyncedRevision(job, remote);
  if (hash !== remote.hash) await uploadIfNeeded(job, { byItself: true });
}

/** Uploads the diary, which includes all data of the account and more. */
async function publish(job: SyncJob, replacedRev: number): Promise<void> {
  await uploadIfNeeded(job, { force: true, resolve: true, baseRev: replacedRev });
}

/**
 * Returns the last copy that both sides had. If the app was closed before it was stored, it is taken from where it came
 * from.
 */
async function agreedCopy({ session, state: { rev, hash } }: SyncJob): Promise<BackupData | null> {
  const { base, ports } = session;
  const agreed = await base.agreed();
  if (agreed || !rev || !hash || !(await base.isBehind())) return agreed;
  const sent = await base.sent(hash);
  if (sent) return sent.obj;
  const revision = (await findRevisionInRecovery(ports, rev)) ?? (await downloadIfKept(ports, rev));
  return revision?.hash === hash ? revision.obj : null;
}

async function follow(job: SyncJob): Promise<Outcome> {
  const { session } = job;
  const fingerprints = session.local.prints();
  const isUnchangedHere = fingerprints.hash === job.state.hash;
  const [remote, agreed] = await job.wait(
    Promise.all([download(session.ports), isUnchangedHere ? null : agreedCopy(job)]),
  );
  const hasOwnEntries = !isUnchangedHere && (!agreed || fingerprintUserData(agreed) !== fingerprints.hand);
  const before = { ...fingerprints, own: hasOwnEntries };
  if (session.local.freshHash() === remote.hash)
    return become(job, remote.obj, remote, { ...session.local.prints(), own: hasOwnEntries });
  if (session.local.writerSince(before) !== 'nobody') return 'again';

  const account = {
    ...remote,
    marks: readVersionVector(remote.obj),
    alike: () => fingerprintUserData(remote.obj) === before.hand,
    bare: () => !hasDiaryContent(remote.obj),
  };
  const step = decideWithCopy(job.state, account, diaryOf(job, before.hash));
  if (step === 'agree') return become(job, remote.obj, remote, before);
  if (step === 'publish') return publish(job, remote.rev);
  if (step === 'conflict') return markConflict(session, remote);
  const getLocalData = (): BackupData => session.local.view();
  const remoteData = addLastReportedRates(markDaysForRecheck(remote.obj, getLocalData), getLocalData);
  if (step === 'take') return become(job, remoteData, remote, before);
  const local = session.local.copy();
  if (step === 'adopt') return become(job, addNonDiaryData(local, remoteData), remote, before);
  if (step === 'yield') return become(job, addNonDiaryData(remoteData, local), remote, before);
  const base = isUnchangedHere || step === 'unite' ? local : agreed;
  if (!base) return markConflict(session, remote);
  // `remoteData` has no common history with the merge base, so entries that it lacks don't count as deleted.
  const remoteSide = step === 'merge' ? remoteData : merge(null, base, remoteData);
  return become(job, merge(base, local, remoteSide), remote, before);
}

async function round(job: SyncJob, checkPendingChange: () => void): Promise<Outcome> {
  const { session } = job;
  await finishInterruptedReplace(job);
  const account = parseRevisionInfo(await job.wait(session.ports.server.latest()));
  await resolveUnansweredUpload(job, account.rev);
  if (!job.state.conflict) await fillUnreadableFromBase(job);
  checkPendingChange();
  detectLostPortfolioList(job);
  const hash = session.local.hash();
  session.update({
    initialized: true,
    ...(job.state.hash && { dirty: hash !== job.state.hash && !job.state.skipped }),
  });

  switch (decideBeforeDownload(job.state, account, diaryOf(job, hash))) {
    case 'rest':
      return rest(job);
    case 'upload':
      return void (await uploadIfNeeded(job, { byItself: true }));
    case 'publish':
      return publish(job, account.rev);
    case 'download':
      return follow(job);
    case 'conflict':
      return markConflict(session, account);
    case 'ask again':
      return session.ports.page.offerChoice();
  }
}

/** Runs a sync pass. `checkPendingChange` checks a reported change that still waits for its delay. */
export async function runSyncPass(job: SyncJob, checkPendingChange: () => void): Promise<void> {
  for (let rounds = 0; rounds < MOST_ROUNDS; rounds++) if ((await round(job, checkPendingChange)) !== 'again') return;
  job.session.schedule(job.session.ports.delays().retry);
}
