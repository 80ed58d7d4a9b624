/**
 * A sync pass uploads the changes of this device, downloads those of other devices, and merges them if both sides have
 * changed.
 */
import { type BackupData, hasDiaryContent, isBackupEmpty } from '../merge/backup-data';
import { hashBackup } from '../merge/fingerprint';
import { withDifferingDaysMarkedForRecheck } from '../merge/days-to-recheck';
import { addLastExchangerQuotesToHistory } from '../merge/last-exchanger-quotes';
import { mergeNonDiaryDataIntoBackup, mergeBackups } from '../merge/merge';
import { fingerprintUserEnteredData } from '../merge/user-data';
import { recordSyncedRevision, recordConflictAndAskUser, ensureDiarySaved, type CloudRevision } from './sync-outcome';
import { type LocalDiaryState, decideSyncStepBeforeDownload, decideSyncStepAfterDownload } from './decide-sync-step';
import { readVersionVector } from './version-vector';
import { resolveUnansweredUpload } from './unanswered-upload';
import { findAccountRevisionOnDevice } from './recovery';
import { finishInterruptedDiaryReplacement, type DiaryBeforeReplace, replaceDiaryAutomatically } from './replace-diary';
import type { QueuedSyncJob } from './sync-session';
import { parseRevisionInfoWithDefaults } from './sync-state';
import {
  downloadAccountCopy,
  fillUnreadablePortfoliosFromAccount,
  downloadAccountRevisionIfAvailable,
  disableMergeIfPortfolioListLost,
  uploadDiaryIfNeeded,
} from './transfer';

/** "again" means that the diary has changed while the pass was deciding what to do, so the pass must start again. */
type RoundResult = 'again' | void;

const MAX_ROUNDS = 3;

function describeLocalDiary({ session, state }: QueuedSyncJob, hash: string): LocalDiaryState {
  const { local } = session;
  return {
    hash,
    isUnchangedByUser: () => Boolean(state.hand) && fingerprintUserEnteredData(local.getLiveData()) === state.hand,
    empty: () => isBackupEmpty(local.getLiveData()),
    bare: () => !hasDiaryContent(local.getLiveData()),
  };
}

/**
 * Ends a sync pass that found no difference between the diary and the account's copy. If the merge base is missing, it
 * is made from the diary.
 */
async function finishInSync(job: QueuedSyncJob): Promise<void> {
  const { session } = job;
  const { rev } = job.state;
  session.updateState({ dirty: false, skipped: null, unrelated: false, error: null, errorCode: null });
  if (!rev || (await job.waitFor(session.mergeBase.exists()))) return;
  const obj = session.local.createBackup();
  const hash = hashBackup(obj);
  if (hash !== job.state.hash) return;
  const data = await job.waitFor(session.ports.server.seal(obj));
  await job.waitFor(session.mergeBase.save({ rev, hash, data }));
}

/**
 * Replaces the diary with `copy`, which must include all data of the account's revision `remote`. If `copy` contains
 * more than `remote`, it is uploaded afterwards. If the diary can't be replaced now, for example because the user is
 * typing, a later pass tries again.
 */
async function adoptCopy(
  job: QueuedSyncJob,
  copy: BackupData,
  remote: CloudRevision,
  before: DiaryBeforeReplace,
): Promise<RoundResult> {
  const { session } = job;
  const hash = copy === remote.obj ? remote.hash : hashBackup(copy);
  if (hash === before.hash) await ensureDiarySaved(job);
  else {
    const outcome = await replaceDiaryAutomatically(job, copy, remote, before);
    if (outcome === 'again') return outcome;
    if (outcome === 'busy') {
      session.updateState({ newer: parseRevisionInfoWithDefaults(remote) });
      if (hash !== remote.hash) session.schedulePass(session.ports.getDelays().retry);
      return;
    }
  }
  await recordSyncedRevision(job, remote);
  if (hash !== remote.hash) await uploadDiaryIfNeeded(job, { byItself: true });
}

/** Uploads the diary although the account has another revision. The diary must include all data of that revision. */
async function publishLocalCopy(job: QueuedSyncJob, replacedRev: number): Promise<void> {
  await uploadDiaryIfNeeded(job, { force: true, resolve: true, baseRev: replacedRev });
}

/**
 * Returns the last copy that both the account and this device had. If the app was closed before this copy was stored as
 * the merge base, it is taken from the uploaded copies, the recovery copies or the account. Returns null if it can't be
 * found.
 */
async function loadAgreedCopy({ session, state: { rev, hash } }: QueuedSyncJob): Promise<BackupData | null> {
  const { mergeBase: base, ports } = session;
  const agreed = await base.readAgreedCopy();
  if (agreed || !rev || !hash || !(await base.isBehind())) return agreed;
  const sent = await base.readSentCopy(hash);
  if (sent) return sent.obj;
  const revision =
    (await findAccountRevisionOnDevice(ports, rev)) ?? (await downloadAccountRevisionIfAvailable(ports, rev));
  return revision?.hash === hash ? revision.obj : null;
}

async function downloadAndMerge(job: QueuedSyncJob): Promise<RoundResult> {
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
  const step = decideSyncStepAfterDownload(job.state, account, describeLocalDiary(job, before.hash));
  if (step === 'agree') return adoptCopy(job, remote.obj, remote, before);
  if (step === 'publish') return publishLocalCopy(job, remote.rev);
  if (step === 'conflict') return recordConflictAndAskUser(session, remote);
  const getLocalData = (): BackupData => session.local.getLiveData();
  const remoteData = addLastExchangerQuotesToHistory(
    withDifferingDaysMarkedForRecheck(remote.obj, getLocalData),
    getLocalData,
  );
  if (step === 'take') return adoptCopy(job, remoteData, remote, before);
  const local = session.local.createBackup();
  if (step === 'adopt') return adoptCopy(job, mergeNonDiaryDataIntoBackup(local, remoteData), remote, before);
  if (step === 'yield') return adoptCopy(job, mergeNonDiaryDataIntoBackup(remoteData, local), remote, before);
  const base = isUnchangedHere || step === 'unite' ? local : agreed;
  if (!base) return recordConflictAndAskUser(session, remote);
  // `remoteData` has no common history with the merge base, so entries that it lacks don't count as deleted.
  const remoteSide = step === 'merge' ? remoteData : mergeBackups(null, base, remoteData);
  return adoptCopy(job, mergeBackups(base, local, remoteSide), remote, before);
}

async function runRound(job: QueuedSyncJob, checkPendingChange: () => void): Promise<RoundResult> {
  const { session } = job;
  await finishInterruptedDiaryReplacement(job);
  const account = parseRevisionInfoWithDefaults(await job.waitFor(session.ports.server.fetchLatestRevision()));
  await resolveUnansweredUpload(job, account.rev);
  if (!job.state.conflict) await fillUnreadablePortfoliosFromAccount(job);
  checkPendingChange();
  disableMergeIfPortfolioListLost(job);
  const hash = session.local.getHash();
  session.updateState({
    initialized: true,
    ...(job.state.hash && { dirty: hash !== job.state.hash && !job.state.skipped }),
  });

  switch (decideSyncStepBeforeDownload(job.state, account, describeLocalDiary(job, hash))) {
    case 'rest':
      return finishInSync(job);
    case 'upload':
      return void (await uploadDiaryIfNeeded(job, { byItself: true }));
    case 'publish':
      return publishLocalCopy(job, account.rev);
    case 'download':
      return downloadAndMerge(job);
    case 'conflict':
      return recordConflictAndAskUser(session, account);
    case 'ask again':
      return session.ports.page.offerChoice();
  }
}

/**
 * Runs a sync pass. `checkPendingChange` must check at once whether the diary has changed. Normally this check follows
 * a change after a short delay.
 */
export async function runDiarySyncPass(job: QueuedSyncJob, checkPendingChange: () => void): Promise<void> {
  for (let rounds = 0; rounds < MAX_ROUNDS; rounds++) if ((await runRound(job, checkPendingChange)) !== 'again') return;
  job.session.schedulePass(job.session.ports.getDelays().retry);
}
