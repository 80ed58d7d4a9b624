/** Decides what follows when a sync job has failed. */
import type { ErrorCode } from '../../foundation/network/error-codes';
import { getBackoffDelay } from '../../foundation/time/waiting';
import { recordOrEmpty } from '../../foundation/type-guards';
import { markConflict } from './sync-outcome';
import { errorDetails } from './errors';
import { type SyncJob, MAX_SYNC_BACKOFF } from './sync-session';

const MOST_MERGES = 3;
const MERGE_IN = 150;
const TOO_SOON = 3100;
/** Errors that usually end within seconds. */
const PASSING = new Set<unknown>(['busy', 'maintenance', 'not_written'] satisfies ErrorCode[]);
/** With this status or a higher one a gateway reports that the server didn't respond. */
const NO_ANSWER = 502;
/** These errors are handled elsewhere, by a sign-out or by the user's choice. */
const SILENT = new Set<unknown>([401, 403, 'local_changed', 'cancelled']);

/** Whether a refused upload may be followed by a merge. Counts the attempts. */
export function canRetryWithMerge({ session }: SyncJob): boolean {
  return session.merges++ < MOST_MERGES;
}

/** Returns the delay in milliseconds after which the server accepts the next upload, or null for other errors. */
export function getUploadRetryDelay(error: unknown): number | null {
  const { code, retryAfter, body } = errorDetails(error);
  if (code !== 'too_soon') return null;
  return Math.max(TOO_SOON, 1000 * (Number(retryAfter ?? recordOrEmpty(body)['retryAfter']) || 0));
}

/**
 * Whether the job can be repeated soon. Other errors would probably happen again, and each attempt uploads or downloads
 * the whole diary.
 */
function mayTryAtOnce({ hasSent }: SyncJob, { code, status }: ReturnType<typeof errorDetails>): boolean {
  if (!code && (status ?? NO_ANSWER) >= NO_ANSWER) return true;
  const isSmallRequest = status !== undefined && !hasSent;
  return PASSING.has(code) || isSmallRequest;
}

function tryLater(job: SyncJob, error: unknown): void {
  const { session } = job;
  const { server, clock, delays } = session.ports;
  const details = errorDetails(error);
  session.update({ error: server.errorText(error), errorCode: details.code ?? null });
  if (!mayTryAtOnce(job, details)) {
    const failures = session.rest.failures + 1;
    session.rest = { failures, until: clock.now() + getBackoffDelay(delays().retry, failures, MAX_SYNC_BACKOFF) };
  }
  session.schedule(delays().retry);
}

export function handleSyncFailure(job: SyncJob, error: unknown): void {
  if (!job.isActive()) return;
  const { session } = job;
  const { code, status, body } = errorDetails(error);
  const uploadRetryDelay = getUploadRetryDelay(error);
  if (code === 'conflict') {
    if (canRetryWithMerge(job)) session.schedule(MERGE_IN);
    else markConflict(session, body);
  } else if (uploadRetryDelay !== null) session.schedule(uploadRetryDelay);
  else if (!SILENT.has(code) && !SILENT.has(status)) tryLater(job, error);
}
