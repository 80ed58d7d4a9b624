/** Syncs the open portfolio with its account regularly while the app is open. */
import { app } from '../../app/app';
import { areAutomaticDiaryEditsAllowed } from '../../app/automatic-edits';
import type { AccountConnection } from '../../diary/types';
import { on } from '../../foundation/bus';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE, SECOND } from '../../foundation/time/durations';
import { ignoreFailure } from '../../foundation/time/waiting';
import { isTransient, isRateLimited } from '../connection/errors';
import { isRetiredExchange } from '../connection/exchanges';
import { getAccountConnection } from '../connection/account-connection';
import { findExchangeKey } from '../vault/keys';
import { isSyncRunning, isReadingStopped, stopSyncOfClosedPortfolio, syncLinkedPortfolio } from './sync';

/**
 * The minimum time between two automatic syncs of a portfolio. It also applies after a failure, unless the internet
 * connection has been restored since.
 */
export const AUTO_SYNC_INTERVAL = 5 * MINUTE;
const DELAYS = { start: 2500, 'portfolio:changed': 300, 'win:resume': 1500, line: 1500 };

let timer: ReturnType<typeof setTimeout> | undefined;
/**
 * Whether the latest failed sync may have failed because of the internet connection. Reset once the connection is
 * restored.
 */
let hasConnectionFailed = false;
/**
 * When the internet connection was restored after a failed sync. Failures before this time don't delay the next sync.
 */
let reconnectedAt = 0;

export function stopAutoSync(): void {
  clearTimeout(timer);
}

function isTooEarly({ lastOk = 0, errAt = 0 }: AccountConnection): boolean {
  const hasReconnected = errAt > lastOk && errAt <= reconnectedAt;
  return !hasReconnected && (!isOlderThan(lastOk, AUTO_SYNC_INTERVAL) || !isOlderThan(errAt, AUTO_SYNC_INTERVAL));
}

/** Starts a sync if it is due, and schedules the next check. Errors are only shown on the connection's card. */
export function runAutoSync(): void {
  stopAutoSync();
  timer = setTimeout(runAutoSync, MINUTE);
  const connection = getAccountConnection();
  if (!connection || isSyncRunning() || app.paused || app.background() || isRetiredExchange(connection.ex)) return;
  if (isReadingStopped(connection) || (connection.err === 'nokey' && !findExchangeKey(connection))) return;
  if (isTooEarly(connection)) return;
  if (areAutomaticDiaryEditsAllowed()) return ignoreFailure(syncLinkedPortfolio());
  stopAutoSync();
  timer = setTimeout(runAutoSync, SECOND);
}

function handleReconnect(): void {
  if (!hasConnectionFailed) return;
  hasConnectionFailed = false;
  reconnectedAt = Date.now();
  setTimeout(runAutoSync, DELAYS.line);
}

/** Starts the automatic syncs and listens for events that make one due. */
export function startAutoSync(): void {
  on('api:error', (error) => void (hasConnectionFailed = isTransient(error) && !isRateLimited(error)));
  on('net:online', handleReconnect);
  on('server:conn', (answers) => answers && handleReconnect());
  on('portfolio:changed', stopSyncOfClosedPortfolio);
  for (const event of ['portfolio:changed', 'win:resume'] as const)
    on(event, () => setTimeout(runAutoSync, DELAYS[event]));
  setTimeout(runAutoSync, DELAYS.start);
}
