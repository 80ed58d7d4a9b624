/**
 * The synchronisation of the diary through its encrypted copy in the account, as the module `QZ.cloud`. `merge/` and
 * `sync/` hold the logic; `cloud/` connects them to the app. The rules:
 *
 * - An upload is accepted only if it is based on the account's latest revision. Otherwise both sides are merged, based
 * on the last copy that both had (`merge/merge.ts`).
 * - Changes by the user win over automatic ones (`merge/user-data.ts`). Of two automatic versions all devices choose
 * the same, or they would replace each other's without end.
 * - Both sides are stored as recovery copies before this device's diary is replaced, and before the user replaces the
 * account's copy. Ordinary uploads store none. A revision counts as common only once the diary's file contains it.
 * - If a whole diary is replaced or deleted while nobody is signed in, `endAgreement` must be called. The next sign-in
 * then asks the user instead of overwriting the account's copy.
 *
 * `sync/three-devices.test.ts` and `sync/kills.test.ts` simulate several devices, and crashes at every write.
 */
import { runWhenTabBecomesLeader } from '../diary/portfolios/switch-portfolio';
import { QZ } from '../foundation/qz';
import {
  resetSignedOutAccountSyncState,
  forgetSignedOutAccount,
  recordPortfolioCreatedWhileSignedOut,
} from './client/account-record';
import { cloudForms } from './cloud-sheets/forms';
import { createBackup, getBackupDataWithoutCopying } from './cloud/backup-object';
import { syncBeforeAutomaticEdits, startLiveSync, stopLiveSync, diarySynchroniser } from './cloud/live-sync';
import { removeLeftoverNonDiaryData, getNonDiaryDataIfSynced } from './cloud/non-diary-data';
import { markSyncConflictAsShown, isDiarySyncEnabled, syncPorts } from './cloud/sync-ports';
import { listenForBackupRevisions } from './cloud/backup-event-stream';
import { type BackupData, countBackupContents, isBackupEmpty } from './merge/backup-data';
import { hashBackup } from './merge/fingerprint';
import { mergeBackups } from './merge/merge';
import { server } from './server';
import { listRecoveryCopies, readRecoveryCopyFromDevice } from './sync/recovery';
import type { RevisionInfo } from './sync/sync-state';
import { UPLOAD_DEBOUNCE_MS, type SignInResult } from './sync/diary-synchroniser';
import { downloadAccountCopy, type UploadResult, type UploadOptions } from './sync/transfer';

/** Runs the first synchronisation after a sign-in, then starts listening for changes, whatever the result was. */
async function afterSignIn(backup?: Partial<RevisionInfo> | null): Promise<SignInResult> {
  await new Promise<void>(runWhenTabBecomesLeader);
  const result = await diarySynchroniser.afterSignIn(backup).finally(startLiveSync);
  if (result === 'ask') markSyncConflictAsShown();
  return result;
}

function upload(options?: UploadOptions): Promise<UploadResult | undefined> {
  startLiveSync();
  return diarySynchroniser.upload(options);
}

/**
 * Removes the state of former synchronisations. Otherwise the entries that a new or damaged diary lacks would be
 * deleted from the account's copy.
 */
function begunAnew(): void {
  forgetSignedOutAccount();
  diarySynchroniser.startNewDiary();
}

export const cloud = {
  /**
   * The time in milliseconds between the last change of the diary and the check whether there are changes to upload.
   */
  SETTLE: UPLOAD_DEBOUNCE_MS,
  backupObject: createBackup,
  counts: countBackupContents,
  isEmpty: (copy: BackupData = getBackupDataWithoutCopying()): boolean => isBackupEmpty(copy),
  fingerprint: hashBackup,
  merge: mergeBackups,
  enabled: isDiarySyncEnabled,
  status: diarySynchroniser.getStatus.bind(diarySynchroniser),
  /** Call this when the diary may have changed. Changes are uploaded after a delay. */
  changed: diarySynchroniser.handleDiaryChange.bind(diarySynchroniser),
  /**
   * Checks immediately whether the diary has changes to upload, if such a check is already scheduled. Otherwise does
   * nothing.
   */
  settle: diarySynchroniser.checkPendingChange.bind(diarySynchroniser),
  /**
   * Removes the state of earlier synchronisations. Call this when a new diary is started, or when the stored diary is
   * damaged. Otherwise the entries that this diary lacks would be deleted from the account's copy.
   */
  begunAnew,
  portfolioCreated: recordPortfolioCreatedWhileSignedOut,
  /**
   * Call this when the diary is replaced or a portfolio is deleted. If nobody is signed in, the next sign-in then
   * doesn't treat missing entries as deleted. If the diary and the account's copy have different entries, the user must
   * usually choose one of them.
   */
  endAgreement: resetSignedOutAccountSyncState,
  /**
   * Returns the alerts, favourites and demo account that may be removed from this device before another user signs in.
   * Returns undefined if the account doesn't have all of them yet.
   */
  leftBehind: getNonDiaryDataIfSynced,
  /**
   * Removes the alerts, favourites and demo account that the previous user left behind, except those that were changed
   * since. Does nothing if this device has a diary.
   */
  dropLeftBehind: removeLeftoverNonDiaryData,
  /** Uploads all pending changes now, without the usual delay. */
  flush: diarySynchroniser.flush.bind(diarySynchroniser),
  /** Replaces this device's diary with a revision from the account, by default the latest. */
  restore: diarySynchroniser.restore.bind(diarySynchroniser),
  /** Replaces the account's copy with this device's diary. */
  keepLocal: diarySynchroniser.keepLocal.bind(diarySynchroniser),
  /** Synchronises the diary. Automatic changes of the diary wait for this, a few seconds at most. */
  check: syncBeforeAutomaticEdits,
  /**
   * Whether the app may change the diary automatically now. If the diary must be synchronised first, for example after
   * the start, this call begins the synchronisation and returns false. After a few seconds it returns true even if the
   * synchronisation is still running.
   */
  hasLooked: (): boolean => diarySynchroniser.initialSync.isOpen(),
  upload,
  download: (rev?: number) => downloadAccountCopy(syncPorts, rev),
  /**
   * Returns the last copy that both the account and this device had. Returns null if it is missing, can't be decrypted
   * or isn't of the revision `rev`.
   */
  base: (rev?: number): Promise<BackupData | null> => diarySynchroniser.session.mergeBase.read(rev),
  recoveryList: () => listRecoveryCopies(syncPorts),
  recoveryObject: (id: string) => readRecoveryCopyFromDevice(syncPorts, id),
  afterSignIn,
  start: startLiveSync,
  stop: stopLiveSync,
};

QZ.cloud = cloud;
Object.assign(server, { watchBackups: listenForBackupRevisions });
QZ.forms = Object.assign(QZ.forms ?? {}, cloudForms);
