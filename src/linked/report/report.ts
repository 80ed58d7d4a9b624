/** Reports this device's exchange keys to the app server, and deletes the keys that the server names as revoked. */
import { isUserSignedIn, getSignedInUser } from '../../account/client/account-record';
import { requestWithSession } from '../../account/client/requests';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import { recordOrEmpty } from '../../foundation/type-guards';
import { parseResponseRowsOrEmpty, getFirstNonEmptyText } from '../connection/parse-fields';
import { listExchangeKeys } from '../vault/keys';
import { createKeyReportBody, createExchangeKeyReport } from './key-report';
import { loadExchangeKeyReportState, saveExchangeKeyReportState } from './report-state';
import { removeAndConfirmRevokedKeys } from './revoked-keys';

const REPEAT_INTERVAL = 30 * MINUTE;

let running: Promise<unknown> | null = null;

async function sendReport(isForced: boolean): Promise<unknown> {
  const own = listExchangeKeys().filter(({ id, ex }) => id && ex !== 'wallet' && /^[a-z0-9_.-]{2,24}$/.test(ex));
  const last = loadExchangeKeyReportState();
  const userId = getFirstNonEmptyText(getSignedInUser()?.id);
  const hasUnconfirmed = last.ack.length > 0;
  if (own.length === 0 && !(last.had && last.user === userId) && !hasUnconfirmed) return null;
  const reports = await Promise.all(own.map((key) => createExchangeKeyReport(key, last.dev)));
  const sig = `${userId}|${reports.map(({ id, perms, err }) => `${id}:${perms.join(',')}:${err ?? ''}`).join('|')}`;
  if (!isForced && !hasUnconfirmed && sig === last.sig && !isOlderThan(last.at, REPEAT_INTERVAL)) return null;
  const answer = await requestWithSession('PUT', '/account/api-links', {
    full: true,
    scope: last.dev,
    links: reports.map(createKeyReportBody),
  });
  saveExchangeKeyReportState({ sig, at: Date.now(), user: userId, had: reports.length > 0 });
  const revoked = parseResponseRowsOrEmpty(recordOrEmpty(answer)['revoked']).map(({ id }) => getFirstNonEmptyText(id));
  await removeAndConfirmRevokedKeys(revoked, reports);
  return answer;
}

/**
 * Reports this device's exchange keys to the app server, and deletes the keys that the server names as revoked. Unless
 * `isForced` is set, a recent report with the same contents isn't repeated. Returns the server's response, or null if
 * nothing was sent or the request failed.
 */
export function reportExchangeKeys(isForced = false): Promise<unknown> {
  if (!isUserSignedIn() || !crypto.subtle) return Promise.resolve(null);
  return (running ??= sendReport(isForced)
    .catch(() => null)
    .finally(() => (running = null)));
}
