/** What follows a job that failed. */
import type { ErrorCode } from '../../foundation/network/error-codes';
import { getBackoffDelay } from '../../foundation/time/waiting';
import { recordOrEmpty } from '../../foundation/type-guards';
import { markConflict } from './sync-outcome';
import { errorDetails } from './errors';
import { type SyncJob, MAX_SYNC_BACKOFF } from './sync-session';

const MOST_MERGES = 3;
const MERGE_IN = 150;
const TOO_SOON = 3100;
/** These are over in a moment. */
const PASSING = new Set<unknown>(['busy', 'maintenance', 'not_written'] satisfies ErrorCode[]);
/** The first by which a gateway says that the server didn't answer. */
const NO_ANSWER = 502;
/** A sign-out or a choice follows elsewhere. */
const SILENT = new Set<unknown>([401, 403, 'local_changed', 'cancelled']);

/** After a refused upload: whether a pass may look at what the account holds instead. Counts that try. */
export function canRetryWithMerge({ session }: SyncJob): boolean {
  return session.merges++ < MOST_MERGES;
}

/** When a server that has just taken several uploads takes the next one, ms; null of any other failure. */
export function getUploadRetryDelay(error: unknown): number | null {
  const { code, retryAfter, body } = errorDetails(error);
  if (code !== 'too_soon') return null;
  return Math.max(TOO_SOON, 1000 * (Number(retryAfter ?? recordOrEmpty(body)['retryAfter']) || 0));
}

/** Of any other failure nobody knows whether the same try would end otherwise, and each moves the whole diary. */
function mayTryAtOnce({ hasSent }: SyncJob, { code, status }: ReturnType<typeof errorDetails>): boolean {
  if (!code && (status ?? NO_ANSWER) >= NO_ANSWER) return true;
  const isMereQuestion = status !== undefined && !hasSent;
  return PASSING.has(code) || isMereQuestion;
}

function tryLater(job: SyncJob, error: unknown): void {
  const { session } = job;
  const { server, clock, delays } = session.ports;
  const facts = errorDetails(error);
  session.update({ error: server.errorText(error), errorCode: facts.code ?? null });
  if (!mayTryAtOnce(job, facts)) {
    const failures = session.rest.failures + 1;
    session.rest = { failures, until: clock.now() + getBackoffDelay(delays().retry, failures, MAX_SYNC_BACKOFF) };
  }
  session.schedule(delays().retry);
}

export function handleSyncFailure(job: SyncJob, error: unknown): void {
  if (!job.isActive()) return;
  const { session } = job;
  const { code, status, body } = errorDetails(error);
  const turn = getUploadRetryDelay(error);
  if (code === 'conflict') {
    if (canRetryWithMerge(job)) session.schedule(MERGE_IN);
    else markConflict(session, body);
  } else if (turn !== null) session.schedule(turn);
  else if (!SILENT.has(code) && !SILENT.has(status)) tryLater(job, error);
}
