/** Lists, for each exchange whose accounts can be linked, the functions that send requests and read the responses. */
import { fetchBinanceKeyPermissions } from './binance/account';
import { fetchBinanceEarnPositions, fetchBinanceOpenOrders, parseBinanceTradeResponse } from './binance/orders';
import { readBinanceAccount } from './binance/read-account';
import type { ExchangeAccountError } from './connection/errors';
import type { KeyedExchangeId } from './connection/exchanges';
import type { ResponseRow } from './connection/parse-fields';
import type {
  AccountReadingOptions,
  EarnPosition,
  KeyPermissions,
  LinkedAccountSnapshot,
  OpenOrder,
  SignedFetch,
} from './connection/types';
import { fetchOkxKeyPermissions } from './okx/account';
import { fetchOkxSnapshot } from './okx/okx-snapshot';
import { fetchOkxEarnPositions, fetchOkxOpenOrders, parseOkxTradeResponse } from './okx/orders';

interface ExchangeAdapter {
  fetchPermissions(signedFetch: SignedFetch): Promise<KeyPermissions>;
  fetchSnapshot(options: AccountReadingOptions): Promise<LinkedAccountSnapshot>;
  fetchOpenOrders(signedFetch: SignedFetch): Promise<Record<keyof OpenOrder, unknown>[]>;
  /** Sends a separate request for each product in which coins earn interest, because a key may lack access to some. */
  fetchEarnPositions(signedFetch: SignedFetch): Promise<EarnPosition[]>[];
  /** Returns the id of the accepted order, or the error with which the exchange refused the request. */
  parseTradeResponse(response: ResponseRow, status: number): string | ExchangeAccountError;
}

/** The adapters by the id of the exchange. Wallets and exchanges that aren't supported have none. */
export const EXCHANGE_ADAPTERS: Readonly<Record<string, ExchangeAdapter>> = {
  okx: {
    fetchPermissions: fetchOkxKeyPermissions,
    fetchSnapshot: ({ signedFetch, connection, at, isWholeHistory }) =>
      fetchOkxSnapshot(signedFetch, at, isWholeHistory, connection),
    fetchOpenOrders: fetchOkxOpenOrders,
    fetchEarnPositions: fetchOkxEarnPositions,
    parseTradeResponse: parseOkxTradeResponse,
  },
  binance: {
    fetchPermissions: fetchBinanceKeyPermissions,
    fetchSnapshot: readBinanceAccount,
    fetchOpenOrders: fetchBinanceOpenOrders,
    fetchEarnPositions: fetchBinanceEarnPositions,
    parseTradeResponse: parseBinanceTradeResponse,
  },
} satisfies Record<KeyedExchangeId, ExchangeAdapter>;
