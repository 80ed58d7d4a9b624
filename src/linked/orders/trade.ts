/**
 * The one place where the app touches real money. The vault builds each request itself, shows it in a window of the
 * system, and sends it only when the person confirms it there. It never sends a withdrawal or a transfer.
 */
import type { AccountLink } from '../../diary/types';
import { emit } from '../../foundation/bus';
import { i18n, T } from '../../foundation/i18n';
import { type BridgeResult, native } from '../../foundation/native';
import { ignoreFailure } from '../../foundation/time/waiting';
import { getLinkErrorCode, LinkError, noKey } from '../link/errors';
import { isWallet } from '../link/exchanges';
import { parsed } from '../link/parse-fields';
import { link } from '../link/link';
import { syncAfresh } from '../sync/sync';
import { VAULT_TIMEOUT_MS, formatNoConnection, VAULT_ERRORS } from '../vault/call';
import { checkKey } from '../vault/check-key';
import { keyFor, type VaultKey } from '../vault/keys';
import { tradeAnswer, type TradeResult, createUnknownOutcomeError } from './trade-result';

/** Amounts and prices are decimal texts all the way. */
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
  | { kind: 'redeem'; ccy?: string; amt?: string; ordId?: string; productId?: string; all?: true; positionId?: string };

const READ_AGAIN_MS = 1500;
const TRADE_OFF = 'Торговля этим ключом не разрешена на этом устройстве';

/** With each of these the vault has sent nothing. */
const TRADE_ERR = new Map([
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

function vaultRefusal(word: string | null): LinkError | null {
  const phrase = TRADE_ERR.get(word ?? '');
  return phrase ? new LinkError(T(phrase), 'denied') : null;
}

const windowLanguage = (): string => (i18n.lang === 'ru' ? 'ru' : 'en');

export function getOpenLinkAndKey(): { of: AccountLink; key: VaultKey } {
  const of = link();
  const key = isWallet(of) ? null : keyFor(of);
  if (!of || !key) throw noKey();
  return { of, key };
}

export function tradeSupported(): boolean {
  return native.has('vaultTrade') && native.has('vaultTradeAllow');
}

export function tradeOn(of: AccountLink | null = link()): boolean {
  return keyFor(of)?.trade === true && tradeSupported();
}

export function instOf(of: AccountLink, code: string, quote = 'USDT'): string {
  return of.ex === 'okx' ? `${code}-${quote}` : code + quote;
}

async function demandTradingRight(key: VaultKey): Promise<void> {
  const { ok, error, info } = await checkKey(key.ex, key);
  if (!ok) throw new LinkError(error || T('Ключ не подошёл'), 'perm');
  // Where Binance doesn't tell the rights, it refuses the order itself.
  if (info?.trade || info?.known === false) return;
  const why = T(
    'У ключа нет права торговли. Создайте на бирже ключ с правами «Чтение» и «Торговля» — без права вывода.',
  );
  throw new LinkError(why, 'perm');
}

/**
 * For the open portfolio's key, on this device. False when the person didn't confirm it. `asks` is called when the host
 * is about to ask in its own window: nobody knows how long that takes.
 */
export async function allowTrade(on: boolean, asks = (): void => {}): Promise<boolean> {
  const { key } = getOpenLinkAndKey();
  if (!tradeSupported())
    throw new LinkError(T('Обновите приложение: торговля по API есть в версии 4.7.0 и новее'), 'old');
  if (on) await demandTradingRight(key);
  asks();
  const { status, text } = await native.call('vaultTradeAllow', key.id, on ? 1 : 0, windowLanguage());
  if (status === 0 || status === 1) return status === 1;
  throw vaultRefusal(text) ?? new LinkError(formatNoConnection(text), 'denied');
}

function judged(ex: string, { status, text }: BridgeResult): TradeResult {
  if (status >= 0) return tradeAnswer(ex, status, parsed(text));
  if (text === 'declined') return { declined: true };
  throw vaultRefusal(text) ?? createUnknownOutcomeError();
}

/** Fails with the code "unknown" when the request may have been carried out. */
export async function trade(request: TradeRequest): Promise<TradeResult> {
  const { of, key } = getOpenLinkAndKey();
  if (!tradeOn(of)) throw new LinkError(T(TRADE_OFF), 'off');
  const readAgain = (): unknown => setTimeout(() => link() === of && ignoreFailure(syncAfresh()), READ_AGAIN_MS);
  const answer = await native.call('vaultTrade', key.id, JSON.stringify(request), windowLanguage(), VAULT_TIMEOUT_MS);
  try {
    const res = judged(of.ex, answer);
    if (!res.ok) return res;
    readAgain();
    emit('api:traded', { t: request, res });
    return res;
  } catch (error) {
    if (getLinkErrorCode(error) === 'unknown') readAgain();
    throw error;
  }
}
