import { HOSTS } from '../../foundation/network/hosts';
import { i18n } from '../../foundation/i18n';
import { valueAtPath } from '../../foundation/type-guards';
import { text } from '../exchanges/adapters/adapter';
import { requestTradingView } from './tradingview';

/** An instrument that was found by TradingView's search. */
export interface TvSearchResult {
  /** "EXCHANGE:SYMBOL". */
  tv: string;
  symbol: string;
  name: string;
  type: string;
  /** Separated by commas. */
  typespecs: string;
  exchange: string;
  cur: string;
  country: string;
  logo: string | null;
}

/** Removes the markup with which the search highlights matching characters. */
function unmarked(value: unknown): string {
  return text(value).replace(/<[^>]*>/g, '');
}

function firstOf(...values: unknown[]): string {
  return values.map(text).find(Boolean) ?? '';
}

function read(row: unknown): TvSearchResult {
  const symbol = unmarked(valueAtPath(row, 'symbol'));
  const prefix = firstOf(
    valueAtPath(row, 'prefix'),
    valueAtPath(row, 'exchange'),
    valueAtPath(row, 'source2', 'id'),
    valueAtPath(row, 'source_id'),
  );
  const specs = valueAtPath(row, 'typespecs');
  return {
    tv: prefix ? `${prefix}:${symbol}` : symbol,
    symbol,
    name: unmarked(valueAtPath(row, 'description')) || symbol,
    type: text(valueAtPath(row, 'type')),
    typespecs: Array.isArray(specs) ? specs.map(text).join(',') : '',
    exchange: text(valueAtPath(row, 'exchange')) || prefix,
    cur: text(valueAtPath(row, 'currency_code')),
    country: text(valueAtPath(row, 'country')),
    logo: firstOf(valueAtPath(row, 'logoid'), valueAtPath(row, 'base-currency-logoid')) || null,
  };
}

/** Searches instruments at TradingView. */
export async function search(words: string): Promise<TvSearchResult[]> {
  const query =
    `text=${encodeURIComponent(words)}&hl=0&exchange=&lang=${i18n.base()}` +
    '&search_type=undefined&domain=production&sort_by_country=US';
  const answer = await requestTradingView(`https://${HOSTS.tvSearch}/symbol_search/v3/?${query}`, 12_000);
  const rows = Array.isArray(answer) ? answer : valueAtPath(answer, 'symbols');
  const found = new Map<string, TvSearchResult>();
  for (const row of Array.isArray(rows) ? rows : []) {
    const one = read(row);
    if (one.symbol && !found.has(one.tv)) found.set(one.tv, one);
  }
  return [...found.values()];
}

/** Whether the instrument is a coin. Coins get their prices from the crypto exchanges and not from TradingView. */
export function isCrypto({ type, typespecs }: Pick<TvSearchResult, 'type' | 'typespecs'>): boolean {
  return ['crypto', 'spot', 'swap'].includes(type.toLowerCase()) || typespecs.toLowerCase().includes('crypto');
}
