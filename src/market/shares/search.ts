/** Searches TradingView for instruments, such as shares, indices and currencies. */
import { DATA_SOURCE_HOSTS } from '../../foundation/network/hosts';
import { i18n } from '../../foundation/i18n';
import { getValueAtPath } from '../../foundation/type-guards';
import { parseText } from '../exchanges/adapters/adapter';
import { requestTradingView } from './tradingview';

export interface TradingViewSearchResult {
  /** The TradingView ticker, as "EXCHANGE:SYMBOL". */
  tv: string;
  symbol: string;
  name: string;
  type: string;
  /** Details of the type, such as "etf" or "crypto", separated by commas. */
  typespecs: string;
  exchange: string;
  cur: string;
  country: string;
  logo: string | null;
}

/** Removes the markup with which the search highlights matching characters. */
function removeHighlights(value: unknown): string {
  return parseText(value).replace(/<[^>]*>/g, '');
}

function getFirstText(...values: unknown[]): string {
  return values.map(parseText).find(Boolean) ?? '';
}

function readResult(row: unknown): TradingViewSearchResult {
  const symbol = removeHighlights(getValueAtPath(row, 'symbol'));
  const prefix = getFirstText(
    getValueAtPath(row, 'prefix'),
    getValueAtPath(row, 'exchange'),
    getValueAtPath(row, 'source2', 'id'),
    getValueAtPath(row, 'source_id'),
  );
  const specs = getValueAtPath(row, 'typespecs');
  return {
    tv: prefix ? `${prefix}:${symbol}` : symbol,
    symbol,
    name: removeHighlights(getValueAtPath(row, 'description')) || symbol,
    type: parseText(getValueAtPath(row, 'type')),
    typespecs: Array.isArray(specs) ? specs.map(parseText).join(',') : '',
    exchange: parseText(getValueAtPath(row, 'exchange')) || prefix,
    cur: parseText(getValueAtPath(row, 'currency_code')),
    country: parseText(getValueAtPath(row, 'country')),
    logo: getFirstText(getValueAtPath(row, 'logoid'), getValueAtPath(row, 'base-currency-logoid')) || null,
  };
}

export async function searchTradingViewInstruments(words: string): Promise<TradingViewSearchResult[]> {
  const query =
    `text=${encodeURIComponent(words)}&hl=0&exchange=&lang=${i18n.base()}` +
    '&search_type=undefined&domain=production&sort_by_country=US';
  const answer = await requestTradingView(`https://${DATA_SOURCE_HOSTS.tvSearch}/symbol_search/v3/?${query}`, 12_000);
  const rows = Array.isArray(answer) ? answer : getValueAtPath(answer, 'symbols');
  const found = new Map<string, TradingViewSearchResult>();
  for (const row of Array.isArray(rows) ? rows : []) {
    const one = readResult(row);
    if (one.symbol && !found.has(one.tv)) found.set(one.tv, one);
  }
  return [...found.values()];
}

/** Whether the instrument is a coin. Coins get their prices from the crypto exchanges and not from TradingView. */
export function isCoinInstrument({ type, typespecs }: Pick<TradingViewSearchResult, 'type' | 'typespecs'>): boolean {
  return ['crypto', 'spot', 'swap'].includes(type.toLowerCase()) || typespecs.toLowerCase().includes('crypto');
}
