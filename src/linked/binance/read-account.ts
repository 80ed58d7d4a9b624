/** Reads Binance accounts within the limits that all of them share on this device. */
import type { AccountReadingOptions, LinkedAccountSnapshot } from '../connection/types';
import type { RefusedLists } from './internal-transfers';
import { loadPairPrices } from './pairs';
import { createTradePageLimiter, fetchBinanceSnapshot } from './snapshot';

/**
 * For each API key, the lists of transfers that Binance has refused to return. A refused list isn't requested again for
 * a day.
 */
const refusedListsByKey = new Map<string, RefusedLists>();
const waitForPage = createTradePageLimiter();

export function readBinanceAccount(options: AccountReadingOptions): Promise<LinkedAccountSnapshot> {
  const { signedFetch, keyId, connection, at, isWholeHistory, onProgress } = options;
  const refusedLists = refusedListsByKey.get(keyId) ?? {};
  refusedListsByKey.set(keyId, refusedLists);
  const prices = loadPairPrices().then(({ px }) => px);
  return fetchBinanceSnapshot(
    { signedFetch, prices, refusedLists, waitForPage, onProgress },
    connection,
    at,
    isWholeHistory,
  );
}
