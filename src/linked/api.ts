/**
 * Linked portfolios: their operations come from an exchange account or a wallet address. The folders:
 *
 * - `connection`: the supported exchanges and networks, and the connection that a portfolio stores
 * - `vault`: the native host stores the API keys and signs all requests; the page can't read the secret of a stored key
 * - `okx`, `binance`, `wallet`: read an account as a snapshot of its holdings and events. `exchange-adapters.ts` lists
 * what the other folders need of each exchange.
 * - `sync`: reads the open portfolio's account, one reading at a time. The position at which the next reading continues
 * is stored only after the snapshot was applied.
 * - `history`: creates operations from a snapshot. Trades, deposits and withdrawals keep the ids that they have at the
 * exchange or in the blockchain, so that every device creates the same operations. Corrections account for the
 * differences that remain.
 * - `orders`: sends real orders. Their amounts stay decimal texts, so that they aren't rounded.
 * - `report`: tells the app's server which keys exist
 * - `sheets`: the sheets and cards, which `apiui.ts` offers to other modules
 */
import { engine } from '../diary/engine';
import { sumpf } from '../app/sumpf';
import type { AccountConnection, Asset, Diary } from '../diary/types';
import { isManualEntryLocked, refuseManualEntryIfLocked } from '../forms/manual-entry';
import { T } from '../foundation/i18n';
import { QZ } from '../foundation/qz';
import { createBinanceAccountError, BINANCE_HOSTS } from './binance/binance-client';
import { loadPairPrices, listPairsOfCoin, QUOTE_CURRENCIES, getCoinPriceInDollars } from './binance/pairs';
import { calculateAverageCost } from './binance/trades';
import { findOrCreateCoinAsset } from './history/linked-account';
import { applyCoinCategoriesToOperations } from './history/operation-categories';
import { shortenAddress } from './connection/chains';
import { NEGLIGIBLE_QUANTITY, PREDEFINED_STABLECOINS, DOLLAR_LIKE_CURRENCIES } from './connection/coins';
import {
  findConnectionType,
  EXCHANGES,
  getConnectionTypeLabel,
  getConnectionTypeName,
  isWallet,
  listExchangesWithApiKey,
  getConnectionName,
  getConnectionLabel,
  RETIRED_EXCHANGES,
  isRetiredExchange,
} from './connection/exchanges';
import {
  HISTORY_VERSIONS,
  getHistoryReaderVersion,
  getCategoryForNewCoins,
  isConnectedPortfolio,
  getAccountConnection,
  hasMixedHistoryReadings,
  shouldReadWholeHistory,
} from './connection/account-connection';
import type { Holding } from './connection/types';
import { createOkxError } from './okx/okx-client';
import { OKX_TRADES_MAX_AGE } from './okx/okx-snapshot';
import { parseTradeResponse } from './orders/trade-result';
import { fetchEarnPositions, fetchOpenOrders } from './orders/order-lists';
import {
  setTradingAllowed,
  getOrderSymbol,
  executeTradeRequest,
  isTradingAllowed,
  isTradingSupported,
} from './orders/trade';
import { runAutoSync, AUTO_SYNC_INTERVAL, startAutoSync, stopAutoSync } from './sync/auto-sync';
import {
  applySnapshotToOpenPortfolio,
  isSyncRunning,
  isHistorySyncRunning,
  getReadingProgress,
  stopSyncAtUserRequest,
  syncLinkedPortfolio,
  syncLinkedAccountAfterRunningSync,
} from './sync/sync';
import { sendVaultSignedRequest } from './vault/call';
import { checkExchangeKey } from './vault/check-key';
import { detectExchangeOfKey, OKX_HOSTS, isOtherSiteKeyError } from './vault/detect-exchange';
import {
  canReadAccount,
  getKeyErrorText,
  findExchangeKey,
  listExchangeKeys,
  removeExchangeKey,
  saveExchangeKey,
  canStoreExchangeKeys,
  getVaultInfo,
} from './vault/keys';

/** Explains why nothing can be added to the open portfolio by hand. */
function handsOffText(): string {
  if (sumpf.isSum()) return sumpf.handsOffText();
  const connection = getAccountConnection();
  return isWallet(connection)
    ? T('Это портфель кошелька {a}: активы и операции приходят из блокчейна сами. Добавить их вручную нельзя.', {
        a: shortenAddress(connection?.addr),
      })
    : T('Это API-портфель {ex}: активы и операции приходят со счёта сами. Добавить их вручную нельзя.', {
        ex: getConnectionTypeName(connection?.ex),
      });
}

const connectionTypes = {
  EXCHANGES,
  RETIRED: RETIRED_EXCHANGES,
  keyed: listExchangesWithApiKey,
  ex: findConnectionType,
  exName: getConnectionTypeName,
  exLabel: getConnectionTypeLabel,
  retired: isRetiredExchange,
  isWallet,
  linkName: getConnectionName,
  pfLabel: getConnectionLabel,
};
const connectionFunctions = {
  HIST: HISTORY_VERSIONS,
  isApi: isConnectedPortfolio,
  link: getAccountConnection,
  connected: canReadAccount,
  homeCat: getCategoryForNewCoins,
  histVersion: getHistoryReaderVersion,
  needsHistory: shouldReadWholeHistory,
  mixed: hasMixedHistoryReadings,
};
const vault = {
  OKX_HOSTS,
  vaultInfo: getVaultInfo,
  supported: canStoreExchangeKeys,
  keys: listExchangeKeys,
  keyErrText: getKeyErrorText,
  saveKey: saveExchangeKey,
  removeKey: removeExchangeKey,
  keyFor: findExchangeKey,
  detect: detectExchangeOfKey,
  otherSite: isOtherSiteKeyError,
  call: sendVaultSignedRequest,
  checkKey: checkExchangeKey,
};
const syncing = {
  EVERY: AUTO_SYNC_INTERVAL,
  apply: applySnapshotToOpenPortfolio,
  sync: syncLinkedPortfolio,
  syncAfresh: syncLinkedAccountAfterRunningSync,
  busy: isSyncRunning,
  busyHistory: isHistorySyncRunning,
  partRead: getReadingProgress,
  stopReading: stopSyncAtUserRequest,
  auto: runAutoSync,
  start: startAutoSync,
  stop: stopAutoSync,
};
const trading = {
  tradeSupported: isTradingSupported,
  tradeOn: isTradingAllowed,
  allowTrade: setTradingAllowed,
  instOf: getOrderSymbol,
  trade: executeTradeRequest,
  tradeAnswer: parseTradeResponse,
  openOrders: fetchOpenOrders,
  earnList: fetchEarnPositions,
};

export const api = {
  USD_LIKE: DOLLAR_LIKE_CURRENCIES,
  STABLE: PREDEFINED_STABLECOINS,
  EPS: NEGLIGIBLE_QUANTITY,
  ...connectionTypes,
  ...connectionFunctions,
  ...vault,
  ...syncing,
  ...trading,
  okx: { SPAN: OKX_TRADES_MAX_AGE, okxErr: createOkxError },
  binance: {
    HOSTS: BINANCE_HOSTS,
    QUOTES: QUOTE_CURRENCIES,
    market: loadPairPrices,
    pairs: listPairsOfCoin,
    usd: getCoinPriceInDollars,
    avgCost: calculateAverageCost,
    bnErr: createBinanceAccountError,
  },
  assetFor(connection: AccountConnection, holding: Pick<Holding, 'code'> & Partial<Holding>): Asset | null {
    const doc = engine.get();
    return doc ? findOrCreateCoinAsset(doc, connection, holding) : null;
  },
  recat: (db: Diary | null | undefined = engine.get()): number => applyCoinCategoriesToOperations(db),
  locked: isManualEntryLocked,
  refuse: refuseManualEntryIfLocked,
  handsOffText,
};

QZ.api = api;
