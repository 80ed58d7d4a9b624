/** Decides whether and when a failed sync job is repeated, or whether the user must resolve a conflict. */
import type { ErrorCode } from '../../foundation/network/error-codes';
import { getBackoffDelay } from '../../foundation/time/waiting';
import { recordOrEmpty } from '../../foundation/type-guards';
import { recordConflictAndAskUser } from './sync-outcome';
import { getErrorDetails } from './sync-error';
import { type QueuedSyncJob, MAX_SYNC_BACKOFF } from './sync-session';

const MAX_MERGE_RETRIES = 3;
const MERGE_DELAY_MS = 150;
const MIN_RETRY_DELAY_MS = 3100;
/** After these errors the job is repeated without a growing delay, because they aren't caused by the diary's data. */
const TEMPORARY_ERRORS = new Set<unknown>(['busy', 'maintenance', 'not_written'] satisfies ErrorCode[]);
/** The lowest HTTP status with which a gateway reports that the server didn't respond. */
const BAD_GATEWAY = 502;
/**
 * If a sync fails with one of these errors, no further attempt is scheduled. Either the user must sign in again or
 * repeat the choice between two copies of the diary, or the sync was cancelled.
 */
const IGNORED_ERRORS = new Set<unknown>([401, 403, 'local_changed', 'cancelled']);

/** Whether a refused upload may be followed by a merge. Each call uses up one of the allowed attempts. */
export function tryConsumeMergeRetry({ session }: QueuedSyncJob): boolean {
  return session.mergeRetries++ < MAX_MERGE_RETRIES;
}

/**
 * Returns how many milliseconds to wait before the next upload, if the server has limited the rate of uploads. Returns
 * null for any other error.
 */
export function getUploadRetryDelayMs(error: unknown): number | null {
  const { code, retryAfter, body } = getErrorDetails(error);
  if (code !== 'too_soon') return null;
  return Math.max(MIN_RETRY_DELAY_MS, 1000 * (Number(retryAfter ?? recordOrEmpty(body)['retryAfter']) || 0));
}

/**
 * Whether the failed job can be repeated soon: the server didn't respond or is busy, or it refused a request before the
 * diary was uploaded. Any other error would probably happen again, and each attempt uploads or downloads the whole
 * diary.
 */
function canRetryWithoutBackoff(
  { hasUploaded: hasSent }: QueuedSyncJob,
  { code, status }: ReturnType<typeof getErrorDetails>,
): boolean {
  if (!code && (status ?? BAD_GATEWAY) >= BAD_GATEWAY) return true;
  const isSmallRequest = status !== undefined && !hasSent;
  return TEMPORARY_ERRORS.has(code) || isSmallRequest;
}

function scheduleRetry(job: QueuedSyncJob, error: unknown): void {
  const { session } = job;
  const { server, clock, getDelays: delays } = session.ports;
  const details = getErrorDetails(error);
  session.updateState({ error: server.errorText(error), errorCode: details.code ?? null });
  if (!canRetryWithoutBackoff(job, details)) {
    const failures = session.backoff.failures + 1;
    session.backoff = { failures, until: clock.now() + getBackoffDelay(delays().retry, failures, MAX_SYNC_BACKOFF) };
  }
  session.schedulePass(delays().retry);
}

export function handleSyncFailure(job: QueuedSyncJob, error: unknown): void {
  if (!job.isActive()) return;
  const { session } = job;
  const { code, status, body } = getErrorDetails(error);
  const uploadRetryDelay = getUploadRetryDelayMs(error);
  if (code === 'conflict') {
    if (tryConsumeMergeRetry(job)) session.schedulePass(MERGE_DELAY_MS);
    else recordConflictAndAskUser(session, body);
  } else if (uploadRetryDelay !== null) session.schedulePass(uploadRetryDelay);
  else if (!IGNORED_ERRORS.has(code) && !IGNORED_ERRORS.has(status)) scheduleRetry(job, error);
}
