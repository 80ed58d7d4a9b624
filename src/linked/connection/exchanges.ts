/** The exchanges and wallets to which a portfolio can be connected, and their names. */
import type { AccountConnection } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { DEFAULT_EXCHANGE, type ExchangeId, getExchangePairSymbol } from '../../market/exchanges/exchanges';
import { getCategoryNameForChain, getChainName } from './chains';

interface ConnectionType {
  /** An exchange has the id under which the app also gets prices from it. */
  id: ExchangeId | 'wallet';
  name: string;
  /** Whether the name is a phrase to translate. */
  tr?: true;
  /**
   * The name that is shown when the user chooses what to connect, as a phrase to translate. If missing, `name` is
   * shown.
   */
  label?: string;
  /** The category for the account's new coins. Wallets use a category of their network instead. */
  cat: string;
  kind: 'crypto';
  /**
   * Whether an unexplained change of the balance counts as a deposit or withdrawal. Otherwise it counts as income or
   * loss.
   */
  flow: boolean;
  /** Whether USDT pays for trades against a dollar currency that the app has no asset for, such as "USD". */
  settlesInUsdt: boolean;
  /** Whether the prices that come with the balances may be hours old. */
  hasOldPrices: boolean;
  /**
   * The note of a withdrawal that the account's history lacks, as a phrase to translate. The history of a wallet is
   * complete.
   */
  unrecordedWithdrawalNote: string;
  /** Whether the app can read the account with its public address alone, without an API key. */
  noKey?: true;
}

export const EXCHANGES = [
  {
    id: 'okx',
    name: 'OKX',
    cat: 'OKX',
    kind: 'crypto',
    flow: false,
    settlesInUsdt: true,
    hasOldPrices: false,
    unrecordedWithdrawalNote: 'Вывод без записи в истории {ex}: перевод на субсчёт, стейкинг или переименование монеты',
  },
  {
    id: 'binance',
    name: 'Binance',
    label: 'Брокер · Binance',
    cat: 'Binance',
    kind: 'crypto',
    flow: true,
    settlesInUsdt: false,
    hasOldPrices: true,
    unrecordedWithdrawalNote:
      'Вывод без записи в истории {ex}: перевод на фьючерсы, к брокеру или вывод, который ключ не читает',
  },
  {
    id: 'wallet',
    name: 'Кошелёк',
    tr: true,
    cat: 'Кошелёк',
    kind: 'crypto',
    flow: true,
    settlesInUsdt: false,
    hasOldPrices: false,
    unrecordedWithdrawalNote: '',
    noKey: true,
  },
] as const satisfies readonly ConnectionType[];

/** The exchanges whose accounts are read with an API key. */
export type KeyedExchangeId = Exclude<(typeof EXCHANGES)[number]['id'], 'wallet'>;

/** Exchanges that older versions supported. Their portfolios are kept but no longer updated. */
export const RETIRED_EXCHANGES = new Map([['tiger', 'Tiger']]);

type ConnectionIdentity = Partial<Pick<AccountConnection, 'ex' | 'chain'>> | null | undefined;

/** Returns the exchanges that need an API key, which leaves out wallets. */
export function listExchangesWithApiKey(): ConnectionType[] {
  return EXCHANGES.filter((row) => !('noKey' in row));
}

/**
 * Returns the exchange with this id, or the entry for wallets if the id is "wallet". Null if the id isn't supported.
 */
export function findConnectionType(id: unknown): ConnectionType | null {
  return EXCHANGES.find((row) => row.id === id) ?? null;
}

/** The name of an exchange, including those that are no longer supported. An unknown id is returned unchanged. */
export function getConnectionTypeName(id: string | null | undefined): string {
  const row = findConnectionType(id);
  if (row) return row.tr ? T(row.name) : row.name;
  return RETIRED_EXCHANGES.get(id ?? '') ?? id ?? '';
}

/** Returns the exchange's name in the list from which the user chooses what to connect. */
export function getConnectionTypeLabel(id: string | null | undefined): string {
  const label = findConnectionType(id)?.label;
  return label ? T(label) : getConnectionTypeName(id);
}

/** Whether the exchange is no longer supported. */
export function isRetiredExchange(id: string | null | undefined): boolean {
  return RETIRED_EXCHANGES.has(id ?? '');
}

export function isWallet(connection: ConnectionIdentity): boolean {
  return connection?.ex === 'wallet';
}

/** The name of the exchange. For a wallet, the word "wallet" and the name of its network. */
export function getConnectionName(connection: ConnectionIdentity): string {
  return isWallet(connection)
    ? T('Кошелёк {c}', { c: getChainName(connection?.chain) })
    : getConnectionTypeName(connection?.ex);
}

/** The text in the list of portfolios that tells to which exchange or wallet a portfolio is connected. */
export function getConnectionLabel(entry: ConnectionIdentity): string {
  return isWallet(entry)
    ? `${T('Кошелёк')} · ${getChainName(entry?.chain)}`
    : `API · ${getConnectionTypeName(entry?.ex)}`;
}

/** The original name of the category for the account's new coins. The user may have renamed that category. */
export function getOriginalCategoryForNewCoins(connection: AccountConnection): string {
  return isWallet(connection)
    ? getCategoryNameForChain(connection.chain)
    : (findConnectionType(connection.ex)?.cat ?? 'API');
}

export function getPricePairSymbol(connection: AccountConnection, coinCode: string): string {
  // A wallet's coin may have small letters, such as "cbBTC", and keeps them.
  return isWallet(connection) ? `${coinCode}USDT` : getExchangePairSymbol(connection.ex, coinCode);
}

export function getPriceExchangeId(connection: AccountConnection): string {
  return isWallet(connection) ? DEFAULT_EXCHANGE : connection.ex;
}
