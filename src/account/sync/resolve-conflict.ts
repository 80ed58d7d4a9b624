/** Carries out the user's choice: the account's copy replaces this device's diary, or the other way round. */
import { isEqualCanonicalJson } from '../merge/canonical-json';
import { type BackupData, listPortfolioRecords } from '../merge/backup-data';
import { addLastExchangerQuotesToHistory } from '../merge/last-exchanger-quotes';
import { mergeNonDiaryDataIntoBackup } from '../merge/merge';
import { extractUserEnteredData } from '../merge/user-data';
import { recordSyncedRevision, recordConflictAndAskUser, type CloudRevision } from './sync-outcome';
import { SyncError, getErrorDetails } from './sync-error';
import { readVersionVector } from './version-vector';
import { saveRecoveryCopies } from './recovery';
import { replaceDiaryWithUserChosenCopy } from './replace-diary';
import type { QueuedSyncJob } from './sync-session';
import { parseRevisionInfoWithDefaults } from './sync-state';
import { downloadAccountCopy, type UploadResult, uploadDiaryIfNeeded } from './transfer';

const mapUserDataById = (side: BackupData) =>
  new Map(listPortfolioRecords(side).map((entry) => [entry.id, extractUserEnteredData(entry)]));

/**
 * Whether a portfolio in `copy` couldn't be restored because its data there is damaged. `former` is this device's data
 * before the restore, and `now` is the data after it.
 */
function hasSkippedPortfolio(copy: BackupData, former: BackupData, now: BackupData): boolean {
  const [had, has] = [mapUserDataById(former), mapUserDataById(now)];
  return [...mapUserDataById(copy)].some(
    ([id, data]) => isEqualCanonicalJson(has.get(id), had.get(id)) && !isEqualCanonicalJson(has.get(id), data),
  );
}

export interface RestoreOptions {
  /** The revision to restore; the latest by default. */
  rev?: number | undefined;
  /** The revision that the user has seen. If another one is downloaded, the restore fails. */
  expectedRev?: number | undefined;
  /** Whether this device's alerts, favourites and demo account are merged into the restored copy. */
  keepsNonDiaryData?: boolean;
}

export async function restoreDiaryFromAccount(
  job: QueuedSyncJob,
  { rev, expectedRev, keepsNonDiaryData }: RestoreOptions,
): Promise<CloudRevision> {
  const { session } = job;
  const before = session.local.computeFingerprints();
  const agreedRevision = parseRevisionInfoWithDefaults(job.state);
  const remote = await job.waitFor(downloadAccountCopy(session.ports, rev));
  if (expectedRev !== undefined && remote.rev !== expectedRev) {
    recordConflictAndAskUser(session, remote);
    throw new SyncError('conflict', parseRevisionInfoWithDefaults(remote));
  }
  const former = session.ports.diary.createBackup();
  const copy = addLastExchangerQuotesToHistory(remote.obj, () => former);
  await replaceDiaryWithUserChosenCopy(
    job,
    remote,
    before,
    keepsNonDiaryData ? mergeNonDiaryDataIntoBackup(copy, former) : copy,
  );

  // After restoring an older revision, or a copy with a damaged portfolio, the other devices keep their data until the
  // user chooses again.
  const isIncomplete = hasSkippedPortfolio(remote.obj, former, session.ports.diary.createBackup());
  const conflict = { rev: Math.max(agreedRevision.rev, remote.rev), at: agreedRevision.at ?? remote.at, size: 0 };
  const undecided = { rev: conflict.rev, hash: null, dirty: true, conflict, newer: conflict };
  await recordSyncedRevision(job, remote, rev !== undefined || isIncomplete ? undecided : {});
  return remote;
}

/**
 * Downloads the account's copy before this device's diary replaces it. Returns null if the account has no copy, or if
 * the copy can't be decrypted and is therefore useless.
 */
async function downloadCopyToReplace(job: QueuedSyncJob, rev: number): Promise<CloudRevision | null> {
  try {
    return rev === 0 ? null : await job.waitFor(downloadAccountCopy(job.session.ports, rev));
  } catch (error) {
    if (getErrorDetails(error).code === 'decrypt') return null;
    throw error;
  }
}

/**
 * Uploads this device's diary in place of the account's copy, if the account still has the revision that the user has
 * seen.
 */
export async function replaceAccountCopyWithDiary(
  job: QueuedSyncJob,
  expectedRev?: number,
): Promise<UploadResult | undefined> {
  const { local } = job.session;
  const { conflict, newer, rev } = job.state;
  const replacedRev = expectedRev ?? (conflict ?? newer)?.rev ?? rev ?? 0;
  const remote = await downloadCopyToReplace(job, replacedRev);
  if (remote) local.fillUnreadablePortfolios(remote.obj, remote.hash);
  await saveRecoveryCopies(job, local.createBackup(), remote, true);
  const replacedMarks = (remote && readVersionVector(remote.obj)) ?? [];
  return uploadDiaryIfNeeded(job, {
    force: true,
    resolve: true,
    throw: true,
    baseRev: replacedRev,
    replaces: replacedMarks,
  });
}
