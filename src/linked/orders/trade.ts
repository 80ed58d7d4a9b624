/**
 * Sends orders to exchanges. This is the only module that moves real money. The vault in the native host creates each
 * request, shows it in a system window, and sends it only after the user has confirmed it there. The vault never sends
 * withdrawals or transfers.
 */
import type { AccountConnection } from '../../diary/types';
import { emit } from '../../foundation/bus';
import { i18n, T } from '../../foundation/i18n';
import { type NativeCallResult, native } from '../../foundation/native';
import { ignoreFailure } from '../../foundation/time/waiting';
import { getExchangePairSymbol } from '../../market/exchanges/exchanges';
import {
  getExchangeErrorCode,
  ExchangeAccountError,
  createMissingKeyError,
  createUnknownOutcomeError,
} from '../connection/errors';
import { isWallet } from '../connection/exchanges';
import type { RedemptionRequest } from '../connection/types';
import { parseJson } from '../connection/parse-fields';
import { getAccountConnection } from '../connection/account-connection';
import { syncLinkedAccountAfterRunningSync } from '../sync/sync';
import { VAULT_TIMEOUT_MS, formatNoConnectionText, VAULT_ERRORS } from '../vault/call';
import { checkExchangeKey } from '../vault/check-key';
import { findExchangeKey, type VaultKey } from '../vault/keys';
import { parseTradeResponse, type TradeResult } from './trade-result';

/**
 * An order, the cancellation of an order, or the redemption of coins from Earn or staking. Amounts and prices stay
 * decimal texts, so that they aren't rounded.
 */
export type TradeRequest =
  | {
      kind: 'order';
      inst: string;
      side: 'buy' | 'sell';
      type: 'market' | 'limit';
      qty?: string;
      quote?: string;
      px?: string;
    }
  | { kind: 'cancel'; inst: string; orderId: string }
  | RedemptionRequest;

const SYNC_DELAY = 1500;
const TRADE_OFF = 'Торговля этим ключом не разрешена на этом устройстве';

/** The messages for the errors with which the vault refuses a request. The request wasn't sent to the exchange then. */
const VAULT_REFUSALS = new Map([
  ...[...VAULT_ERRORS].map(([word, { phrase }]) => [word, phrase] as const),
  ['trade off', TRADE_OFF],
  ['bad number', 'Неверное количество или цена'],
  ['bad instrument', 'Такая пара не поддерживается: только спот к USDT, USDC и другим'],
  ['bad side', 'Неверное направление сделки'],
  ['bad type', 'Неверный тип заявки'],
  ['bad order', 'Неверный номер заявки'],
  ['bad currency', 'Неверная монета'],
  ['bad product', 'Неверный продукт Earn'],
  ['bad position', 'Неверная позиция стейкинга'],
  ['not allowed', 'Такой запрос приложение не отправляет'],
]);

function createRefusalError(word: string | null): ExchangeAccountError | null {
  const phrase = VAULT_REFUSALS.get(word ?? '');
  return phrase ? new ExchangeAccountError(T(phrase), 'denied') : null;
}

const getVaultLanguage = (): string => (i18n.lang === 'ru' ? 'ru' : 'en');

export function requireExchangeConnectionAndKey(): { of: AccountConnection; key: VaultKey } {
  const connection = getAccountConnection();
  const key = isWallet(connection) ? null : findExchangeKey(connection);
  if (!connection || !key) throw createMissingKeyError();
  return { of: connection, key };
}

/** Whether the native host can send orders. */
export function isTradingSupported(): boolean {
  return native.has('vaultTrade') && native.has('vaultTradeAllow');
}

/** Whether trading with the account connection's key is allowed on this device. */
export function isTradingAllowed(connection: AccountConnection | null = getAccountConnection()): boolean {
  return findExchangeKey(connection)?.trade === true && isTradingSupported();
}

/** The symbol that the exchange uses for the pair of a coin and a quote currency, for example "BTC-USDT" at OKX. */
export function getOrderSymbol(connection: AccountConnection, code: string, quote = 'USDT'): string {
  return getExchangePairSymbol(connection.ex, code, quote);
}

async function requireTradingRight(key: VaultKey): Promise<void> {
  const { ok, error, info } = await checkExchangeKey(key.ex, key);
  if (!ok) throw new ExchangeAccountError(error || T('Ключ не подошёл'), 'perm');
  // If Binance doesn't return the permissions, they can't be checked here. Binance refuses the order if the key may not
  // trade.
  if (info?.trade || info?.known === false) return;
  const why = T(
    'У ключа нет права торговли. Создайте на бирже ключ с правами «Чтение» и «Торговля» — без права вывода.',
  );
  throw new ExchangeAccountError(why, 'perm');
}

/**
 * Allows or forbids trading with the open portfolio's key on this device. Returns false if the user didn't confirm the
 * change. `onVaultWindow` is called before the native host asks for this in its own window, which may stay open for a
 * long time.
 */
export async function setTradingAllowed(isAllowed: boolean, onVaultWindow = (): void => {}): Promise<boolean> {
  const { key } = requireExchangeConnectionAndKey();
  if (!isTradingSupported())
    throw new ExchangeAccountError(T('Обновите приложение: торговля по API есть в версии 4.7.0 и новее'), 'old');
  if (isAllowed) await requireTradingRight(key);
  onVaultWindow();
  const { status, text } = await native.call('vaultTradeAllow', key.id, isAllowed ? 1 : 0, getVaultLanguage());
  if (status === 0 || status === 1) return status === 1;
  throw createRefusalError(text) ?? new ExchangeAccountError(formatNoConnectionText(text), 'denied');
}

function parseVaultResult(ex: string, { status, text }: NativeCallResult): TradeResult {
  if (status >= 0) return parseTradeResponse(ex, status, parseJson(text));
  if (text === 'declined') return { declined: true };
  throw createRefusalError(text) ?? createUnknownOutcomeError();
}

/**
 * Sends a request to the exchange. The result has `declined` if the user didn't confirm the request. Throws an error
 * with the code "unknown" if the request may have been executed. After any other error it wasn't executed.
 */
export async function executeTradeRequest(request: TradeRequest): Promise<TradeResult> {
  const { of: connection, key } = requireExchangeConnectionAndKey();
  if (!isTradingAllowed(connection)) throw new ExchangeAccountError(T(TRADE_OFF), 'off');
  const scheduleSync = (): unknown =>
    setTimeout(
      () => getAccountConnection() === connection && ignoreFailure(syncLinkedAccountAfterRunningSync()),
      SYNC_DELAY,
    );
  const answer = await native.call('vaultTrade', key.id, JSON.stringify(request), getVaultLanguage(), VAULT_TIMEOUT_MS);
  try {
    const res = parseVaultResult(connection.ex, answer);
    if (!res.ok) return res;
    scheduleSync();
    emit('api:traded', { t: request, res });
    return res;
  } catch (error) {
    if (getExchangeErrorCode(error) === 'unknown') scheduleSync();
    throw error;
  }
}
