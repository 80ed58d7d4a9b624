/** Fetches a snapshot of a linked account or wallet, with prices for its events. */
import type { AccountConnection, EpochMilliseconds } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { ExchangeAccountError } from '../connection/errors';
import { isWallet, getConnectionName, isRetiredExchange } from '../connection/exchanges';
import { getNextSyncPeriodStart } from '../connection/account-connection';
import type { LinkedAccountSnapshot } from '../connection/types';
import { EXCHANGE_ADAPTERS } from '../exchange-adapters';
import { createSignedFetch } from '../vault/call';
import { fetchWalletSnapshot } from '../wallet/snapshot';
import {
  fetchClosingPricesForAccountEvents,
  fetchHoldingPrices,
  listUnheldCoinsTransferredToday,
} from './snapshot-prices';
import type { AccountReadingController } from './cancellable-reading';

async function fetchUnpricedSnapshot(
  connection: AccountConnection,
  keyId: string,
  at: EpochMilliseconds,
  isWholeHistory: boolean,
  reading: AccountReadingController,
): Promise<LinkedAccountSnapshot> {
  if (isWallet(connection))
    return fetchWalletSnapshot(connection, at, isWholeHistory, getNextSyncPeriodStart(connection));
  const adapter = EXCHANGE_ADAPTERS[connection.ex];
  if (!adapter) throw createUnsupportedExchangeError(connection);
  const signedFetch = reading.wrapFetch(createSignedFetch(keyId));
  const onProgress = (part: number): void => void (reading.progress = part);
  return adapter.fetchSnapshot({ signedFetch, keyId, connection, at, isWholeHistory, onProgress });
}

export function createUnsupportedExchangeError(connection: AccountConnection): ExchangeAccountError {
  if (!isRetiredExchange(connection.ex)) return new ExchangeAccountError(T('Эта биржа пока не поддерживается'), 'ex');
  const message = T(
    'Подключение {ex} больше не поддерживается. Портфель можно сделать обычным: «Ещё» → «Сделать обычным портфелем».',
    { ex: getConnectionName(connection) },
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
  const holdings = [...snapshot.holdings, ...listUnheldCoinsTransferredToday(connection, snapshot)];
  const [closes] = await Promise.all([
    fetchClosingPricesForAccountEvents(connection, snapshot),
    fetchHoldingPrices(connection, holdings),
  ]);
  return { ...snapshot, holdings, closes };
}
