/** Encrypts and uploads the diary, and downloads and decrypts the account's copy. */
import { uid } from '../../foundation/helpers';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';
import { createInvalidResponseError } from '../server-error';
import { type BackupData, isEmpty } from '../merge/backup-data';
import { fingerprint } from '../merge/fingerprint';
import { fingerprintUserData, extractUserData } from '../merge/user-data';
import { recordSyncedRevision, markConflict, ensureDiarySaved, type CloudRevision } from './sync-outcome';
import { CloudError, errorDetails } from './errors';
import { mergeVersionVectors, createUploadMark } from './version-vector';
import type { SyncPorts } from './ports';
import type { SyncJob } from './sync-session';
import { type RevisionInfo, parseRevisionInfo } from './sync-state';

export interface UploadOptions {
  /** Uploads even an empty or unchanged diary. */
  force?: boolean;
  /** Uploads even if the account has a newer copy or there is a conflict. */
  resolve?: boolean;
  /** The revision that the upload replaces; the last synchronised one by default. */
  baseRev?: number;
  /** The upload marks of a copy that the user has rejected. Other devices then know that it was replaced on purpose. */
  replaces?: readonly string[];
  /** Whether to throw an error instead of returning nothing. */
  throw?: boolean;
  /** Whether the upload was started by an automatic pass, not by the user. */
  byItself?: boolean;
}

export type UploadResult = Omit<RevisionInfo, 'size'>;

const MOST_UNANSWERED = 10;

function isCopy(value: unknown): value is BackupData {
  const { db } = recordOrEmpty(value);
  return isRecord(db) && Array.isArray(db['days']) && Array.isArray(db['assets']);
}

/**
 * Downloads and decrypts a revision. If it can't be decrypted, the error's `body` has its revision, so that the user
 * can still replace it.
 */
export async function download({ account, server }: SyncPorts, rev?: number): Promise<CloudRevision> {
  const identity = account.identity();
  const answer = await server.pull(rev);
  if (!parseRevisionInfo(answer).rev) throw createInvalidResponseError();
  const revision = { ...parseRevisionInfo(answer), size: answer.size ?? answer.data.length };
  const obj = await server.open(answer.data).catch((error: unknown) => {
    if (errorDetails(error).code !== 'decrypt') throw error;
  });
  if (account.identity() !== identity) throw new CloudError('cancelled');
  if (!isCopy(obj)) throw new CloudError('decrypt', revision);
  return { ...revision, obj, hash: fingerprint(obj), data: answer.data };
}

/** The server keeps only the latest revisions and responds with these codes for others. */
const NOT_KEPT = new Set<unknown>(['conflict', 'not_found']);

/** Downloads a revision, or returns null if the server no longer has it. */
export async function downloadIfKept(ports: SyncPorts, rev: number): Promise<CloudRevision | null> {
  try {
    return await download(ports, rev);
  } catch (error) {
    if (NOT_KEPT.has(errorDetails(error).code)) return null;
    throw error;
  }
}

/** Takes portfolios whose files can't be read from the last common copy, before the diary is compared or uploaded. */
export async function fillUnreadableFromBase(job: SyncJob): Promise<void> {
  const { local, base, ports } = job.session;
  const { rev, hash } = job.state;
  if (!rev || local.standInsOf === hash || local.unread().length === 0) return;
  local.fillUnreadablePortfolios((await job.wait(base.agreed())) ?? (await job.wait(download(ports))).obj, hash);
}

/** If the list of portfolios was lost, missing portfolios must not count as deleted. */
export function detectLostPortfolioList({ session, state }: SyncJob): void {
  if ((state.portfolios ?? 1) > 1 && session.ports.diary.listed() === null) session.update({ unrelated: true });
}

async function send(
  job: SyncJob,
  copy: BackupData,
  hash: string,
  { baseRev: baseRevision = job.state.rev ?? 0, replaces = [] }: UploadOptions,
): Promise<UploadResult> {
  const { session } = job;
  const { server, clock } = session.ports;
  const { tag = uid(), marks = [], sent = [] } = job.state;
  const mark = createUploadMark(tag, [...marks, ...replaces, ...sent.map((one) => one.mark)], clock.now());
  const obj = { ...copy, uploads: mergeVersionVectors(mergeVersionVectors(marks, replaces), [mark]) };
  const [data] = await job.wait(Promise.all([server.seal(obj), ensureDiarySaved(job)]));
  const unanswered = sent.map((one) => one.hash);
  await job.wait(session.base.keepSent({ hash, data }, unanswered));
  session.update({ tag, sent: [...sent, { over: baseRevision, hash, mark }].slice(-MOST_UNANSWERED) });
  job.hasSent = true;
  const { rev, at } = parseRevisionInfo(await job.wait(server.push(data, baseRevision)));
  // Accepting such a response would make the account's older copy replace the new data.
  if (!Number.isSafeInteger(rev) || rev <= baseRevision || at === null) throw createInvalidResponseError();
  await recordSyncedRevision(job, { rev, at, size: data.length, obj, hash, data });
  return { rev, at };
}

/**
 * Whether the diary differs from the last common copy only in data that the app computes. False if that copy isn't
 * stored.
 */
async function isOnlyComputed(job: SyncJob, copy: BackupData): Promise<boolean> {
  if (fingerprintUserData(copy) !== job.state.hand) return false;
  const agreed = await job.wait(job.session.base.agreed());
  return agreed !== null && fingerprint(copy, extractUserData) === fingerprint(agreed, extractUserData);
}

/** Uploads the diary if it has changed. Returns nothing if no upload was needed or allowed. */
export async function uploadIfNeeded(job: SyncJob, options: UploadOptions = {}): Promise<UploadResult | undefined> {
  const { session } = job;
  const { force, resolve } = options;
  if (!resolve && (job.state.conflict || job.state.newer)) {
    if (options.throw) throw new CloudError('conflict', job.state.conflict ?? job.state.newer);
    return undefined;
  }
  if (!force) await fillUnreadableFromBase(job);
  detectLostPortfolioList(job);
  const { state } = job;
  const copy = session.local.copy();
  const hash = fingerprint(copy);
  if (force || !state.rev) return send(job, copy, hash, options);

  if (hash === state.hash) session.update({ dirty: false, skipped: null });
  else if (state.unrelated) markConflict(session, state);
  // An emptied diary never replaces one with entries automatically. Entries added afterwards cause a conflict.
  else if (isEmpty(copy) && state.hasHistory !== false) session.update({ dirty: false, skipped: 'empty' });
  else if (state.skipped) markConflict(session, state);
  else {
    const isComputedOnly = options.byItself && (await isOnlyComputed(job, copy));
    const delay = isComputedOnly ? session.uploadLimit.waits(session.ports.clock.now()) : 0;
    if (delay === 0) return send(job, copy, hash, options);
    session.schedule(delay);
  }
  return undefined;
}
