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
import { bnErr, HOSTS } from './binance/binance-client';
import { market, pairs, QUOTES, usd } from './binance/pairs';
import { avgCost } from './binance/trades';
import { ensureCoinAsset } from './history/linked-account';
import { applyCoinCategoriesToOperations } from './history/operation-categories';
import { short } from './connection/chains';
import { EPS, STABLE, USD_LIKE } from './connection/coins';
import {
  ex,
  EXCHANGES,
  exLabel,
  exName,
  isWallet,
  keyed,
  linkName,
  pfLabel,
  RETIRED,
  retired,
} from './connection/exchanges';
import { HIST, histVersion, homeCat, isApi, link, mixed, needsHistory } from './connection/account-connection';
import type { Holding } from './connection/types';
import { okxErr } from './okx/okx-client';
import { SPAN } from './okx/okx-snapshot';
import { tradeAnswer } from './orders/trade-result';
import { earnList, openOrders } from './orders/order-lists';
import { allowTrade, instOf, trade, tradeOn, tradeSupported } from './orders/trade';
import { auto, EVERY, start, stop } from './sync/auto-sync';
import {
  apply,
  busy,
  busyHistory,
  getReadingProgress,
  stopSyncUntilUserRestarts,
  sync,
  syncLinkedAccountAfterRunningSync,
} from './sync/sync';
import { call } from './vault/call';
import { checkKey } from './vault/check-key';
import { detect, OKX_HOSTS, otherSite } from './vault/detect-exchange';
import { connected, keyErrText, keyFor, keys, removeKey, saveKey, supported, vaultInfo } from './vault/keys';

/** Explains why nothing can be added to the open portfolio by hand. */
function handsOffText(): string {
  if (sumpf.isSum()) return sumpf.handsOffText();
  const connection = link();
  return isWallet(connection)
    ? T('Это портфель кошелька {a}: активы и операции приходят из блокчейна сами. Добавить их вручную нельзя.', {
        a: short(connection?.addr),
      })
    : T('Это API-портфель {ex}: активы и операции приходят со счёта сами. Добавить их вручную нельзя.', {
        ex: exName(connection?.ex),
      });
}

const connectionTypes = { EXCHANGES, RETIRED, keyed, ex, exName, exLabel, retired, isWallet, linkName, pfLabel };
const connectionFunctions = { HIST, isApi, link, connected, homeCat, histVersion, needsHistory, mixed };
const vault = {
  OKX_HOSTS,
  vaultInfo,
  supported,
  keys,
  keyErrText,
  saveKey,
  removeKey,
  keyFor,
  detect,
  otherSite,
  call,
  checkKey,
};
const syncing = {
  EVERY,
  apply,
  sync,
  syncAfresh: syncLinkedAccountAfterRunningSync,
  busy,
  busyHistory,
  partRead: getReadingProgress,
  stopReading: stopSyncUntilUserRestarts,
  auto,
  start,
  stop,
};
const trading = { tradeSupported, tradeOn, allowTrade, instOf, trade, tradeAnswer, openOrders, earnList };

export const api = {
  USD_LIKE,
  STABLE,
  EPS,
  ...connectionTypes,
  ...connectionFunctions,
  ...vault,
  ...syncing,
  ...trading,
  okx: { SPAN, okxErr },
  binance: { HOSTS, QUOTES, market, pairs, usd, avgCost, bnErr },
  assetFor(connection: AccountConnection, holding: Pick<Holding, 'code'> & Partial<Holding>): Asset | null {
    const doc = engine.get();
    return doc ? ensureCoinAsset(doc, connection, holding) : null;
  },
  recat: (db: Diary | null | undefined = engine.get()): number => applyCoinCategoriesToOperations(db),
  locked: isManualEntryLocked,
  refuse: refuseManualEntryIfLocked,
  handsOffText,
};

QZ.api = api;
