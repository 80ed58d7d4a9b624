/** A sync pass: uploads changes of this device, downloads changes of others, and merges if both sides have changed. */
import { type BackupData, hasDiaryContent, isEmpty } from '../merge/backup-data';
import { fingerprint } from '../merge/fingerprint';
import { markDaysForRecheck } from '../merge/days-to-recheck';
import { addLastExchangerQuotesToHistory } from '../merge/last-exchanger-quotes';
import { addNonDiaryData, merge } from '../merge/merge';
import { fingerprintUserEnteredData } from '../merge/user-data';
import { recordSyncedRevision, markConflict, ensureDiarySaved, type CloudRevision } from './sync-outcome';
import { type LocalDiaryState, decideBeforeDownload, decideAfterDownload } from './decide-sync-step';
import { readVersionVector } from './version-vector';
import { resolveUnansweredUpload } from './unanswered-upload';
import { findRevisionInRecoveryCopies } from './recovery';
import { finishInterruptedReplace, type DiaryBeforeReplace, replaceDiaryInBackground } from './replace-diary';
import type { SyncJob } from './sync-session';
import { parseRevisionInfo } from './sync-state';
import {
  downloadAccountCopy,
  substituteUnreadablePortfolios,
  downloadAccountCopyIfAvailable,
  preventMergeIfPortfolioListLost,
  uploadIfNeeded,
} from './transfer';

/** "again" means that the diary has changed in the meantime, so the decision is outdated and the pass starts again. */
type RoundResult = 'again' | void;

const MAX_ROUNDS = 3;

function describeLocalDiary({ session, state }: SyncJob, hash: string): LocalDiaryState {
  const { local } = session;
  return {
    hash,
    isUnchangedByUser: () => Boolean(state.hand) && fingerprintUserEnteredData(local.getLiveData()) === state.hand,
    empty: () => isEmpty(local.getLiveData()),
    bare: () => !hasDiaryContent(local.getLiveData()),
  };
}

/**
 * Ends a pass in which both sides are the same. If the merge base couldn't be stored earlier, it is made from the
 * diary.
 */
async function finishInSync(job: SyncJob): Promise<void> {
  const { session } = job;
  const { rev } = job.state;
  session.updateState({ dirty: false, skipped: null, unrelated: false, error: null, errorCode: null });
  if (!rev || (await job.waitFor(session.mergeBase.exists()))) return;
  const obj = session.local.createBackup();
  const hash = fingerprint(obj);
  if (hash !== job.state.hash) return;
  const data = await job.waitFor(session.ports.server.seal(obj));
  await job.waitFor(session.mergeBase.save({ rev, hash, data }));
}

/**
 * Replaces the diary with `copy`, which includes all data of the account's revision. If it has more, it is uploaded.
 */
async function adoptCopy(
  job: SyncJob,
  copy: BackupData,
  remote: CloudRevision,
  before: DiaryBeforeReplace,
): Promise<RoundResult> {
  const { session } = job;
  const hash = copy === remote.obj ? remote.hash : fingerprint(copy);
  if (hash === before.hash) await ensureDiarySaved(job);
  else {
    const outcome = await replaceDiaryInBackground(job, copy, remote, before);
    if (outcome === 'again') return outcome;
    if (outcome === 'busy') {
      session.updateState({ newer: parseRevisionInfo(remote) });
      if (hash !== remote.hash) session.schedulePass(session.ports.getDelays().retry);
      return;
    }
  }
  await recordSyncedRevision(job, remote);
  if (hash !== remote.hash) await uploadIfNeeded(job, { byItself: true });
}

/** Uploads the diary, which includes all data of the account and more. */
async function publishLocalCopy(job: SyncJob, replacedRev: number): Promise<void> {
  await uploadIfNeeded(job, { force: true, resolve: true, baseRev: replacedRev });
}

/**
 * Returns the last copy that both sides had. If the app was closed before this copy was stored, it is taken from the
 * uploaded copies, the recovery copies or the account.
 */
async function loadAgreedCopy({ session, state: { rev, hash } }: SyncJob): Promise<BackupData | null> {
  const { mergeBase: base, ports } = session;
  const agreed = await base.readAgreedCopy();
  if (agreed || !rev || !hash || !(await base.isBehind())) return agreed;
  const sent = await base.readSentCopy(hash);
  if (sent) return sent.obj;
  const revision =
    (await findRevisionInRecoveryCopies(ports, rev)) ?? (await downloadAccountCopyIfAvailable(ports, rev));
  return revision?.hash === hash ? revision.obj : null;
}

async function downloadAndMerge(job: SyncJob): Promise<RoundResult> {
  const { session } = job;
  const fingerprints = session.local.computeFingerprints();
  const isUnchangedHere = fingerprints.hash === job.state.hash;
  const [remote, agreed] = await job.waitFor(
    Promise.all([downloadAccountCopy(session.ports), isUnchangedHere ? null : loadAgreedCopy(job)]),
  );
  const hasOwnEntries = !isUnchangedHere && (!agreed || fingerprintUserEnteredData(agreed) !== fingerprints.hand);
  const before = { ...fingerprints, own: hasOwnEntries };
  if (session.local.computeHash() === remote.hash)
    return adoptCopy(job, remote.obj, remote, { ...session.local.computeFingerprints(), own: hasOwnEntries });
  if (session.local.findWriterSince(before) !== 'nobody') return 'again';

  const account = {
    ...remote,
    marks: readVersionVector(remote.obj),
    alike: () => fingerprintUserEnteredData(remote.obj) === before.hand,
    bare: () => !hasDiaryContent(remote.obj),
  };
  const step = decideAfterDownload(job.state, account, describeLocalDiary(job, before.hash));
  if (step === 'agree') return adoptCopy(job, remote.obj, remote, before);
  if (step === 'publish') return publishLocalCopy(job, remote.rev);
  if (step === 'conflict') return markConflict(session, remote);
  const getLocalData = (): BackupData => session.local.getLiveData();
  const remoteData = addLastExchangerQuotesToHistory(markDaysForRecheck(remote.obj, getLocalData), getLocalData);
  if (step === 'take') return adoptCopy(job, remoteData, remote, before);
  const local = session.local.createBackup();
  if (step === 'adopt') return adoptCopy(job, addNonDiaryData(local, remoteData), remote, before);
  if (step === 'yield') return adoptCopy(job, addNonDiaryData(remoteData, local), remote, before);
  const base = isUnchangedHere || step === 'unite' ? local : agreed;
  if (!base) return markConflict(session, remote);
  // `remoteData` has no common history with the merge base, so entries that it lacks don't count as deleted.
  const remoteSide = step === 'merge' ? remoteData : merge(null, base, remoteData);
  return adoptCopy(job, merge(base, local, remoteSide), remote, before);
}

async function runRound(job: SyncJob, checkPendingChange: () => void): Promise<RoundResult> {
  const { session } = job;
  await finishInterruptedReplace(job);
  const account = parseRevisionInfo(await job.waitFor(session.ports.server.fetchLatestRevision()));
  await resolveUnansweredUpload(job, account.rev);
  if (!job.state.conflict) await substituteUnreadablePortfolios(job);
  checkPendingChange();
  preventMergeIfPortfolioListLost(job);
  const hash = session.local.getHash();
  session.updateState({
    initialized: true,
    ...(job.state.hash && { dirty: hash !== job.state.hash && !job.state.skipped }),
  });

  switch (decideBeforeDownload(job.state, account, describeLocalDiary(job, hash))) {
    case 'rest':
      return finishInSync(job);
    case 'upload':
      return void (await uploadIfNeeded(job, { byItself: true }));
    case 'publish':
      return publishLocalCopy(job, account.rev);
    case 'download':
      return downloadAndMerge(job);
    case 'conflict':
      return markConflict(session, account);
    case 'ask again':
      return session.ports.page.offerChoice();
  }
}

/** Runs a sync pass. `checkPendingChange` checks a reported change that still waits for its delay. */
export async function runSyncPass(job: SyncJob, checkPendingChange: () => void): Promise<void> {
  for (let rounds = 0; rounds < MAX_ROUNDS; rounds++) if ((await runRound(job, checkPendingChange)) !== 'again') return;
  job.session.schedulePass(job.session.ports.getDelays().retry);
}
