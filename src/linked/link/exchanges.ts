/** What a portfolio can be connected to, and how each is called. */
import type { AccountLink } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { getChainCategory, chainName } from './chains';

export interface Connection {
  id: 'okx' | 'binance' | 'wallet';
  name: string;
  /** The name is a phrase to translate. */
  tr?: true;
  /** A phrase for the choice of the connection. */
  label?: string;
  /** Where its coins land first. */
  cat: string;
  kind: 'crypto';
  /** A difference that no operation explains is money that came or left; otherwise it is the account's own result. */
  flow: boolean;
  /** The public address is all that it needs. */
  noKey?: true;
}

export const EXCHANGES: readonly Connection[] = [
  { id: 'okx', name: 'OKX', cat: 'OKX', kind: 'crypto', flow: false },
  { id: 'binance', name: 'Binance', label: 'Брокер · Binance', cat: 'Binance', kind: 'crypto', flow: true },
  { id: 'wallet', name: 'Кошелёк', tr: true, cat: 'Кошелёк', kind: 'crypto', flow: true, noKey: true },
];

/** Connections of earlier versions: their portfolios stay, and are never read again. */
export const RETIRED = new Map([['tiger', 'Tiger']]);

type Named = Partial<Pick<AccountLink, 'ex' | 'chain'>> | null | undefined;

export function keyed(): Connection[] {
  return EXCHANGES.filter(({ noKey }) => !noKey);
}

export function ex(id: unknown): Connection | null {
  return EXCHANGES.find((row) => row.id === id) ?? null;
}

export function exName(id: string | null | undefined): string {
  const row = ex(id);
  if (row) return row.tr ? T(row.name) : row.name;
  return RETIRED.get(id ?? '') ?? id ?? '';
}

export function exLabel(id: string | null | undefined): string {
  const label = ex(id)?.label;
  return label ? T(label) : exName(id);
}

export function retired(id: string | null | undefined): boolean {
  return RETIRED.has(id ?? '');
}

export function isWallet(link: Named): boolean {
  return link?.ex === 'wallet';
}

export function linkName(link: Named): string {
  return isWallet(link) ? T('Кошелёк {c}', { c: chainName(link?.chain) }) : exName(link?.ex);
}

/** A portfolio's line in the list. */
export function pfLabel(entry: Named): string {
  return isWallet(entry) ? `${T('Кошелёк')} · ${chainName(entry?.chain)}` : `API · ${exName(entry?.ex)}`;
}

/** The category in which a link's coins land first, by its first name. */
export function catOf(link: AccountLink): string {
  return isWallet(link) ? getChainCategory(link.chain) : (ex(link.ex)?.cat ?? 'API');
}

export function symOf(link: AccountLink, code: string): string {
  return link.ex === 'okx' ? `${code}-USDT` : `${code}USDT`;
}

export function srcOf(link: AccountLink): string {
  return isWallet(link) ? 'mexc' : link.ex;
}
