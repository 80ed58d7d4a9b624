/** Encrypts and uploads the diary, and downloads and decrypts the account's copy. */
import { createUniqueId } from '../../foundation/helpers';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import { createInvalidResponseError } from '../server-error';
import { type BackupData, isBackupEmpty } from '../merge/backup-data';
import { hashBackup } from '../merge/fingerprint';
import { fingerprintUserEnteredData, extractUserEnteredData } from '../merge/user-data';
import { recordSyncedRevision, recordConflictAndAskUser, ensureDiarySaved, type CloudRevision } from './sync-outcome';
import { SyncError, getErrorDetails } from './sync-error';
import { mergeVersionVectors, createVersionVectorEntry } from './version-vector';
import type { SyncPorts } from './ports';
import type { QueuedSyncJob } from './sync-session';
import { type RevisionInfo, parseRevisionInfoWithDefaults } from './sync-state';

export interface UploadOptions {
  /** Uploads even an empty or unchanged diary. */
  force?: boolean;
  /** Uploads even if the account has a newer copy or there is a conflict. */
  resolve?: boolean;
  /** The revision that the upload replaces; the last synchronised one by default. */
  baseRev?: number;
  /**
   * The upload marks of the account's copy that the user has chosen to replace. They are added to the new copy, so that
   * other devices know that the old one was replaced on purpose.
   */
  replaces?: readonly string[];
  /** Whether to throw an error if the upload fails or isn't allowed. Otherwise the upload returns nothing. */
  throw?: boolean;
  /** Whether the upload was started by an automatic pass, not by the user. */
  byItself?: boolean;
}

export type UploadResult = Omit<RevisionInfo, 'size'>;

const MAX_UNANSWERED = 10;

function isBackupData(value: unknown): value is BackupData {
  const { db } = recordOrEmpty(value);
  return isRecord(db) && Array.isArray(db['days']) && Array.isArray(db['assets']);
}

/**
 * Downloads and decrypts a revision of the account's copy of the diary. If it can't be decrypted, the `body` of the
 * thrown error describes the revision, so that the user can still replace it.
 */
export async function downloadAccountCopy({ account, server }: SyncPorts, rev?: number): Promise<CloudRevision> {
  const identity = account.getSessionId();
  const answer = await server.pull(rev);
  if (!parseRevisionInfoWithDefaults(answer).rev) throw createInvalidResponseError();
  const revision = { ...parseRevisionInfoWithDefaults(answer), size: answer.size ?? answer.data.length };
  const obj = await server.open(answer.data).catch((error: unknown) => {
    if (getErrorDetails(error).code !== 'decrypt') throw error;
  });
  if (account.getSessionId() !== identity) throw new SyncError('cancelled');
  if (!isBackupData(obj)) throw new SyncError('decrypt', revision);
  return { ...revision, obj, hash: hashBackup(obj), data: answer.data };
}

/**
 * The server keeps only the latest revisions of the account's copy. A request for any other fails with one of these
 * error codes.
 */
const MISSING_REVISION_CODES = new Set<unknown>(['conflict', 'not_found']);

export async function downloadAccountRevisionIfAvailable(ports: SyncPorts, rev: number): Promise<CloudRevision | null> {
  try {
    return await downloadAccountCopy(ports, rev);
  } catch (error) {
    if (MISSING_REVISION_CODES.has(getErrorDetails(error).code)) return null;
    throw error;
  }
}

/**
 * Adds the portfolios whose files can't be read to the data that are compared and uploaded. They are taken from the
 * last synchronised copy or, if this device doesn't have that copy, from the account's latest one. Call this before the
 * diary is compared or uploaded, because missing portfolios count as deleted.
 */
export async function fillUnreadablePortfoliosFromAccount(job: QueuedSyncJob): Promise<void> {
  const { local, mergeBase: base, ports } = job.session;
  const { rev, hash } = job.state;
  if (!rev || local.replacementsHash === hash || local.listUnreadableIds().length === 0) return;
  local.fillUnreadablePortfolios(
    (await job.waitFor(base.readAgreedCopy())) ?? (await job.waitFor(downloadAccountCopy(ports))).obj,
    hash,
  );
}

/**
 * Prevents automatic merges if this device has lost its list of several portfolios, because the missing portfolios
 * would count as deleted.
 */
export function disableMergeIfPortfolioListLost({ session, state }: QueuedSyncJob): void {
  if ((state.portfolios ?? 1) > 1 && session.ports.diary.listPortfolioIds() === null)
    session.updateState({ unrelated: true });
}

async function uploadCopy(
  job: QueuedSyncJob,
  copy: BackupData,
  hash: string,
  { baseRev: baseRevision = job.state.rev ?? 0, replaces = [] }: UploadOptions,
): Promise<UploadResult> {
  const { session } = job;
  const { server, clock } = session.ports;
  const { tag = createUniqueId(), marks = [], sent = [] } = job.state;
  const mark = createVersionVectorEntry(tag, [...marks, ...replaces, ...sent.map((one) => one.mark)], clock.now());
  const obj = { ...copy, uploads: mergeVersionVectors(mergeVersionVectors(marks, replaces), [mark]) };
  const [data] = await job.waitFor(Promise.all([server.seal(obj), ensureDiarySaved(job)]));
  const unanswered = sent.map((one) => one.hash);
  await job.waitFor(session.mergeBase.saveSentCopy({ hash, data }, unanswered));
  session.updateState({ tag, sent: [...sent, { over: baseRevision, hash, mark }].slice(-MAX_UNANSWERED) });
  job.hasUploaded = true;
  const { rev, at } = parseRevisionInfoWithDefaults(await job.waitFor(server.push(data, baseRevision)));
  // A response without a valid newer revision is refused. If it were accepted, the account's older copy would replace
  // the new data.
  if (!Number.isSafeInteger(rev) || rev <= baseRevision || at === null) throw createInvalidResponseError();
  await recordSyncedRevision(job, { rev, at, size: data.length, obj, hash, data });
  return { rev, at };
}

/**
 * Whether the diary differs from the last synchronised copy only in data that the app computes. False if that copy
 * isn't stored on this device.
 */
async function isOnlyComputed(job: QueuedSyncJob, copy: BackupData): Promise<boolean> {
  if (fingerprintUserEnteredData(copy) !== job.state.hand) return false;
  const agreed = await job.waitFor(job.session.mergeBase.readAgreedCopy());
  return agreed !== null && hashBackup(copy, extractUserEnteredData) === hashBackup(agreed, extractUserEnteredData);
}

/**
 * Uploads the diary if it has changed, or with `force` even if it hasn't. Returns nothing if no upload was needed or
 * allowed. With `throw`, an unresolved conflict or a newer copy in the account causes an error instead.
 */
export async function uploadDiaryIfNeeded(
  job: QueuedSyncJob,
  options: UploadOptions = {},
): Promise<UploadResult | undefined> {
  const { session } = job;
  const { force, resolve } = options;
  if (!resolve && (job.state.conflict || job.state.newer)) {
    if (options.throw) throw new SyncError('conflict', job.state.conflict ?? job.state.newer);
    return undefined;
  }
  if (!force) await fillUnreadablePortfoliosFromAccount(job);
  disableMergeIfPortfolioListLost(job);
  const { state } = job;
  const copy = session.local.createBackup();
  const hash = hashBackup(copy);
  if (force || !state.rev) return uploadCopy(job, copy, hash, options);

  if (hash === state.hash) session.updateState({ dirty: false, skipped: null });
  else if (state.unrelated) recordConflictAndAskUser(session, state);
  // An emptied diary never replaces one with entries automatically. Entries added afterwards cause a conflict.
  else if (isBackupEmpty(copy) && state.hasHistory !== false) session.updateState({ dirty: false, skipped: 'empty' });
  else if (state.skipped) recordConflictAndAskUser(session, state);
  else {
    const isComputedOnly = options.byItself && (await isOnlyComputed(job, copy));
    const delay = isComputedOnly ? session.uploadLimit.countOrDelay(session.ports.clock.now()) : 0;
    if (delay === 0) return uploadCopy(job, copy, hash, options);
    session.schedulePass(delay);
  }
  return undefined;
}
