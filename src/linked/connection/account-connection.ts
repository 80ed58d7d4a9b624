/** The connection between a portfolio and its exchange account or wallet, and what the next reading has to fetch. */
import { getCurrentCategoryName } from '../../diary/document/categories';
import { engine } from '../../diary/engine';
import { isLinkedPortfolio } from '../../diary/registry/portfolio-kind';
import type { AccountConnection, Diary, EpochMilliseconds, Operation } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { hasChainHistory } from './chains';
import { getOriginalCategoryForNewCoins, isWallet, isRetiredExchange } from './exchanges';
import { parseNonNegativeNumberOrZero } from './parse-fields';

/**
 * For each exchange, the version of the code that reads an account's whole history. Exchanges that aren't listed have
 * the version `FIRST_HISTORY_VERSION`. A history that was read by an older version is read again.
 */
export const HISTORY_VERSIONS: Readonly<Record<string, number>> = { binance: 6 };
const FIRST_HISTORY_VERSION = 2;
/**
 * The version of the code that reads a wallet's transaction history. A wallet whose history was read by an older
 * version is read again. Version 3 doesn't use today's price for coins that arrived before their first known market
 * price.
 */
const ADDRESS_HISTORY_VERSION = 3;
/**
 * A version number of the code that reads the whole history of a Binance account. The version numbers of other accounts
 * are lower. Since this version, the events of a Binance account keep their ids when the history is read again. Each
 * inferred operation also stores the time of the last reading of the whole history (`run`).
 */
export const SIGNED_HISTORY_VERSION = 4;

/**
 * A regular reading of an account also fetches events from this long before the previous reading. Exchanges credit
 * deposits hours after their time stamp, so the previous reading may have missed some.
 */
export const DEPOSIT_LOOKBACK = 2 * DAY;

/**
 * The longest time that a deposit or withdrawal is expected to take. Exchanges date it by the time of the request.
 * Regular readings of an exchange account therefore request deposits and withdrawals from this much earlier than other
 * events.
 */
export const MAX_TRANSIT_TIME = 30 * DAY;

/** Whether the portfolio is connected to an exchange account or a wallet. */
export function isConnectedPortfolio(db: Diary | null | undefined = engine.get()): boolean {
  return isLinkedPortfolio(db);
}

/** The account connection of a portfolio, or null if it has none. */
export function getAccountConnection(db: Diary | null | undefined = engine.get()): AccountConnection | null {
  return (isConnectedPortfolio(db) && db?.api) || null;
}

/**
 * Returns the current name of the category for the account's new coins, which the user may have renamed. Returns null
 * if the portfolio has no account connection.
 */
export function getCategoryForNewCoins(connection: AccountConnection | null = getAccountConnection()): string | null {
  const doc = engine.get();
  return connection && doc ? getCurrentCategoryName(doc, getOriginalCategoryForNewCoins(connection)) : null;
}

/** The current version of the code that reads the whole history of this account. */
export function getHistoryReaderVersion(connection: AccountConnection | null = getAccountConnection()): number {
  if (isWallet(connection)) return hasChainHistory(connection?.chain) ? ADDRESS_HISTORY_VERSION : FIRST_HISTORY_VERSION;
  return parseNonNegativeNumberOrZero(HISTORY_VERSIONS[connection?.ex ?? '']) || FIRST_HISTORY_VERSION;
}

/**
 * Whether the whole history must be read, because it never was or an older version has read it. False for exchanges
 * that are no longer supported.
 */
export function shouldReadWholeHistory(connection: AccountConnection | null = getAccountConnection()): boolean {
  return (
    connection !== null &&
    !isRetiredExchange(connection.ex) &&
    (!connection.since || parseNonNegativeNumberOrZero(connection.hist) < getHistoryReaderVersion(connection))
  );
}

/**
 * Whether an operation is an opening balance, or a deposit or withdrawal that the app inferred because the account's
 * history has no record of it. Corrections of the balance don't count.
 */
export function isInferredOperation({ api }: Operation): boolean {
  return api === 'open' || api === 'gap' || api === 'gapout';
}

/**
 * Whether the diary contains inferred operations from different readings of the whole history. This happens if two
 * devices have read it at about the same time. Inferred operations, such as missing deposits, may then exist twice, and
 * the whole history must be read again. Always false for wallets, and for histories that were read by a version before
 * `SIGNED_HISTORY_VERSION`.
 */
export function hasMixedHistoryReadings(
  db: Diary | null | undefined = engine.get(),
  connection: AccountConnection | null = getAccountConnection(db),
): boolean {
  if (
    !db ||
    !connection?.since ||
    isWallet(connection) ||
    parseNonNegativeNumberOrZero(connection.hist) < SIGNED_HISTORY_VERSION
  )
    return false;
  return db.ops.some((op) => isInferredOperation(op) && op.run !== connection.since);
}

/**
 * Returns the time from which the next regular reading of the account fetches events. Returns 0 if the whole history
 * hasn't been read yet.
 */
export function getNextSyncPeriodStart({ since, lastOk }: AccountConnection): EpochMilliseconds {
  const whole = parseNonNegativeNumberOrZero(since);
  return whole && Math.max(whole, parseNonNegativeNumberOrZero(lastOk)) - DEPOSIT_LOOKBACK;
}
