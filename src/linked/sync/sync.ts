/**
 * Syncs the open portfolio with the exchange account or the wallet that it follows. Only one sync runs at a time, and
 * calls during a sync share its result.
 */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { getOpenPortfolioId } from '../../diary/opening/open-diary';
import type { AccountConnection, Diary } from '../../diary/types';
import { emit } from '../../foundation/bus';
import { getErrorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { isOlderThan } from '../../foundation/time/age';
import { DAY } from '../../foundation/time/durations';
import { type ApplyResult, applyAccountSnapshot } from '../history/apply-snapshot';
import { getExchangeErrorCode, ExchangeAccountError, createMissingKeyError } from '../connection/errors';
import { isWallet } from '../connection/exchanges';
import { parseNonNegativeNumberOrZero } from '../connection/parse-fields';
import {
  getAccountConnection,
  hasMixedHistoryReadings,
  shouldReadWholeHistory,
  getNextSyncPeriodStart,
} from '../connection/account-connection';
import type { LinkedAccountSnapshot } from '../connection/types';
import { findExchangeKey } from '../vault/keys';
import { fetchAccountSnapshot } from './fetch-snapshot';
import { AccountReadingController } from './cancellable-reading';

export interface SyncResult extends Partial<ApplyResult> {
  /**
   * Whether nothing was written, because the portfolio was closed or replaced during the sync, or its account
   * connection was changed or removed.
   */
  skipped?: true;
  /** Whether the diary couldn't be saved. The user has then seen the reason. */
  unsaved?: true;
}

const SKIPPED: SyncResult = { added: 0, updated: 0, skipped: true };

/**
 * If a regular sync would have to fetch events from longer ago than this, the whole history is read instead, because
 * the exchange may no longer return all of these events.
 */
const MAX_LISTED_AGE = 89 * DAY;

/**
 * Whether the last sync of an exchange account is so long ago that a regular sync could miss events. The whole history
 * is then read. Otherwise the effect of the missed events would be recorded as a correction of today.
 */
const isOutdated = (connection: AccountConnection): boolean =>
  !isWallet(connection) && isOlderThan(getNextSyncPeriodStart(connection), MAX_LISTED_AGE);
const needsWholeHistory = (connection: AccountConnection): boolean =>
  shouldReadWholeHistory(connection) || isOutdated(connection) || hasMixedHistoryReadings(engine.get(), connection);

let running: {
  done: Promise<SyncResult>;
  of: AccountConnection;
  history: boolean;
  watch: AccountReadingController;
} | null = null;
/**
 * The id of the portfolio whose sync the user has stopped. If the account's whole history still has to be read,
 * automatic syncs pause until the user starts one.
 */
let stoppedPortfolioId: string | null = null;

export const isSyncRunning = (): boolean => running !== null;
/** Whether a sync is running that reads the whole history. */
export const isHistorySyncRunning = (): boolean => running?.history === true;
export const getReadingProgress = (): number => running?.watch.progress ?? 0;
/**
 * Whether the user has stopped a sync of the open portfolio while its whole history still has to be read. Automatic
 * syncs then pause.
 */
export const isReadingStopped = (connection: AccountConnection): boolean =>
  stoppedPortfolioId === getOpenPortfolioId() && needsWholeHistory(connection);

/**
 * Stops reading the account of a portfolio that is no longer open, because the result would be discarded and the open
 * portfolio would have to wait.
 */
export function stopSyncOfClosedPortfolio(): void {
  if (running && running.of !== getAccountConnection()) running.watch.stop();
}

/**
 * Stops the running sync at the user's request. If the account's whole history still has to be read, automatic syncs of
 * this portfolio pause until the user starts a sync. The pause also ends when another portfolio is synced or the app is
 * restarted.
 */
export function stopSyncAtUserRequest(): void {
  stoppedPortfolioId = getOpenPortfolioId();
  running?.watch.stop();
}

/** Applies a snapshot to the open portfolio. The caller must save the diary. */
export function applySnapshotToOpenPortfolio(into: AccountConnection, snapshot: LinkedAccountSnapshot): ApplyResult {
  const doc = engine.get();
  if (!doc) throw new Error('No diary is open');
  const applied = applyAccountSnapshot(doc, into, snapshot, (id) => app.prices[id]?.p);
  engine.replay();
  return applied;
}

async function runSync(
  doc: Diary,
  connection: AccountConnection,
  keyId: string,
  isWholeHistory: boolean,
  reading: AccountReadingController,
): Promise<SyncResult> {
  const at = Date.now();
  const { pfId } = doc;
  const { hint, hints } = connection;
  const hasSameKeys = (): boolean => connection.hint === hint && connection.hints === hints;
  const isStillOpen = (): boolean =>
    engine.get() === doc && doc.pfId === pfId && getAccountConnection(doc) === connection && hasSameKeys();
  let applied: ApplyResult;
  try {
    const snapshot = await reading
      .rejectWhenStopped(fetchAccountSnapshot(connection, keyId, at, isWholeHistory, reading))
      .finally(() => (running = null));
    if (!isStillOpen()) return SKIPPED;
    applied = applySnapshotToOpenPortfolio(connection, snapshot);
    snapshot.commit?.(connection);
  } catch (error) {
    if (getExchangeErrorCode(error) === 'stopped' && !isStillOpen()) return SKIPPED;
    if (isStillOpen()) {
      const code = getExchangeErrorCode(error);
      const err = code === 'nokey' || code === 'stopped' ? code : getErrorMessage(error);
      Object.assign(connection, { err, errAt: Date.now() });
      app.save();
    }
    emit('api:error', error);
    throw error;
  }
  Object.assign(connection, { lastOk: at, err: '', n: parseNonNegativeNumberOrZero(connection.n) + 1 });
  const result: SyncResult = (await app.afterDataChange()) ? applied : { ...applied, unsaved: true };
  emit('api:synced', result);
  return result;
}

/**
 * Syncs the open portfolio. With `history`, its whole history is read again. If a sync is already running, its result
 * is returned instead, whatever `history` says.
 */
export function syncLinkedPortfolio({ history = false }: { history?: boolean } = {}): Promise<SyncResult> {
  if (running) return running.done;
  const doc = engine.get();
  const connection = getAccountConnection();
  if (!doc || !connection) return Promise.reject(new ExchangeAccountError(T('Это не API-портфель'), 'noapi'));
  const key = findExchangeKey(connection);
  if (!key) {
    connection.err = 'nokey';
    return Promise.reject(createMissingKeyError());
  }
  const isWholeHistory = history || needsWholeHistory(connection);
  stoppedPortfolioId = null;
  if (connection.err === 'stopped') {
    // The state "stopped" is cleared before the sync. If the app is closed during the sync, the sync then continues
    // automatically the next time.
    Object.assign(connection, { err: '', errAt: 0 });
    app.save();
  }
  const reading = new AccountReadingController();
  const own = getOpenPortfolioId();
  // The diary may have been replaced by a copy from another device during the sync. The new copy doesn't contain the
  // result, so the sync starts again.
  const shouldRestart = (): boolean =>
    getOpenPortfolioId() === own && getAccountConnection() !== null && stoppedPortfolioId === null;
  const done = runSync(doc, connection, key.id, isWholeHistory, reading).then((result) =>
    result.skipped && shouldRestart() ? syncLinkedPortfolio({ history }) : result,
  );
  running = { done, of: connection, history: isWholeHistory, watch: reading };
  emit('api:start', { history: isWholeHistory });
  return done;
}

/**
 * Waits until the running sync has ended and then starts a new one. The result of the running sync can't be used,
 * because it may belong to another portfolio or lack the latest events of the account. Nothing is synced if another
 * portfolio was opened meanwhile.
 */
export async function syncLinkedAccountAfterRunningSync(options?: { history?: boolean }): Promise<SyncResult> {
  const connection = getAccountConnection();
  for (let other = running; other; other = running) await other.done.catch(() => {});
  return getAccountConnection() === connection ? syncLinkedPortfolio(options) : SKIPPED;
}
