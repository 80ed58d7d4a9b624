/** The exchanges and wallets to which a portfolio can be connected, and their names. */
import type { AccountConnection } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { getCategoryNameForChain, chainName } from './chains';

export interface ConnectionType {
  id: 'okx' | 'binance' | 'wallet';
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
  /** Whether the app can read the account with its public address alone, without an API key. */
  noKey?: true;
}

export const EXCHANGES: readonly ConnectionType[] = [
  { id: 'okx', name: 'OKX', cat: 'OKX', kind: 'crypto', flow: false },
  { id: 'binance', name: 'Binance', label: 'Брокер · Binance', cat: 'Binance', kind: 'crypto', flow: true },
  { id: 'wallet', name: 'Кошелёк', tr: true, cat: 'Кошелёк', kind: 'crypto', flow: true, noKey: true },
];

/** Exchanges that older versions supported. Their portfolios are kept but no longer updated. */
export const RETIRED = new Map([['tiger', 'Tiger']]);

type ConnectionIdentity = Partial<Pick<AccountConnection, 'ex' | 'chain'>> | null | undefined;

/** Returns the exchanges that need an API key, which leaves out wallets. */
export function keyed(): ConnectionType[] {
  return EXCHANGES.filter(({ noKey }) => !noKey);
}

/**
 * Returns the exchange with this id, or the entry for wallets if the id is "wallet". Null if the id isn't supported.
 */
export function ex(id: unknown): ConnectionType | null {
  return EXCHANGES.find((row) => row.id === id) ?? null;
}

/** The name of an exchange, including those that are no longer supported. An unknown id is returned unchanged. */
export function exName(id: string | null | undefined): string {
  const row = ex(id);
  if (row) return row.tr ? T(row.name) : row.name;
  return RETIRED.get(id ?? '') ?? id ?? '';
}

/** Returns the exchange's name in the list from which the user chooses what to connect. */
export function exLabel(id: string | null | undefined): string {
  const label = ex(id)?.label;
  return label ? T(label) : exName(id);
}

/** Whether the exchange is no longer supported. */
export function retired(id: string | null | undefined): boolean {
  return RETIRED.has(id ?? '');
}

export function isWallet(connection: ConnectionIdentity): boolean {
  return connection?.ex === 'wallet';
}

/** The name of the exchange. For a wallet, the word "wallet" and the name of its network. */
export function linkName(connection: ConnectionIdentity): string {
  return isWallet(connection) ? T('Кошелёк {c}', { c: chainName(connection?.chain) }) : exName(connection?.ex);
}

/** The text in the list of portfolios that tells to which exchange or wallet a portfolio is connected. */
export function pfLabel(entry: ConnectionIdentity): string {
  return isWallet(entry) ? `${T('Кошелёк')} · ${chainName(entry?.chain)}` : `API · ${exName(entry?.ex)}`;
}

/** The original name of the category for the account's new coins. The user may have renamed that category. */
export function getOriginalCategoryForNewCoins(connection: AccountConnection): string {
  return isWallet(connection) ? getCategoryNameForChain(connection.chain) : (ex(connection.ex)?.cat ?? 'API');
}

export function getPricePairSymbol(connection: AccountConnection, coinCode: string): string {
  return connection.ex === 'okx' ? `${coinCode}-USDT` : `${coinCode}USDT`;
}

export function getPriceExchangeId(connection: AccountConnection): string {
  return isWallet(connection) ? 'mexc' : connection.ex;
}
