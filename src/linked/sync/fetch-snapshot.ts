/** Fetches a snapshot of a linked account or wallet, with prices for its events. */
import type { AccountConnection, EpochMilliseconds } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { market } from '../binance/pairs';
import { createTradePageLimiter, fetchBinanceSnapshot as readBinance } from '../binance/snapshot';
import type { RefusedLists } from '../binance/internal-transfers';
import { ExchangeAccountError } from '../connection/errors';
import { linkName, retired } from '../connection/exchanges';
import { getNextSyncPeriodStart } from '../connection/account-connection';
import type { LinkedAccountSnapshot } from '../connection/types';
import { fetchOkxSnapshot as readOkx } from '../okx/okx-snapshot';
import { createSignedFetch } from '../vault/call';
import { snapshot as readWallet } from '../wallet/snapshot';
import { fetchClosingPricesForAccountEvents, fillPrices, listUnheldCoinsTransferredToday } from './snapshot-prices';
import type { AccountReadingController } from './cancellable-reading';

/**
 * For each API key, the lists of transfers that Binance has refused to return. A refused list isn't requested again for
 * a day.
 */
const refusedListsByKey = new Map<string, RefusedLists>();
const waitForPage = createTradePageLimiter();

async function fetchUnpricedSnapshot(
  connection: AccountConnection,
  keyId: string,
  at: EpochMilliseconds,
  isWholeHistory: boolean,
  reading: AccountReadingController,
): Promise<LinkedAccountSnapshot> {
  const signedFetch = reading.wrapFetch(createSignedFetch(keyId));
  if (connection.ex === 'okx') return readOkx(signedFetch, at, isWholeHistory, getNextSyncPeriodStart(connection));
  if (connection.ex === 'wallet') return readWallet(connection, at, isWholeHistory, getNextSyncPeriodStart(connection));
  if (connection.ex === 'binance') {
    const refusedLists = refusedListsByKey.get(keyId) ?? {};
    refusedListsByKey.set(keyId, refusedLists);
    const onProgress = (part: number): void => void (reading.progress = part);
    return readBinance(
      {
        signedFetch,
        prices: market().then(({ px }) => px),
        refusedLists,
        waitForPage,
        onProgress,
      },
      connection,
      at,
      isWholeHistory,
    );
  }
  throw createUnsupportedExchangeError(connection);
}

export function createUnsupportedExchangeError(connection: AccountConnection): ExchangeAccountError {
  if (!retired(connection.ex)) return new ExchangeAccountError(T('Эта биржа пока не поддерживается'), 'ex');
  const message = T(
    'Подключение {ex} больше не поддерживается. Портфель можно сделать обычным: «Ещё» → «Сделать обычным портфелем».',
    { ex: linkName(connection) },
  );
  return new ExchangeAccountError(message, 'retired');
}

export async function fetchAccountSnapshot(
  connection: AccountConnection,
  keyId: string,
  readAt: EpochMilliseconds,
  isWholeHistory: boolean,
  reading: AccountReadingController,
): Promise<LinkedAccountSnapshot> {
  const snapshot = await fetchUnpricedSnapshot(connection, keyId, readAt, isWholeHistory, reading);
  // For Binance all prices are fetched again, because those in its list of pairs may be hours old.
  const holdings = [...snapshot.holdings, ...listUnheldCoinsTransferredToday(connection, snapshot)];
  const [closes] = await Promise.all([
    fetchClosingPricesForAccountEvents(connection, snapshot),
    fillPrices(holdings, connection.ex === 'binance'),
  ]);
  return { ...snapshot, holdings, closes };
}
