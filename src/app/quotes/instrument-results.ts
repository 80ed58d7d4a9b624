/**
 * Searches for instruments to add to the quote list: on TradingView for anything except coins, such as indices and
 * shares, and on an exchange for its trading pairs.
 */
import { T } from '../../foundation/i18n';
import { ex, type MarketPair } from '../../market/ex';
import { CoinSearchQuery } from '../../market/exchanges/find-coins';
import { tv } from '../../market/shares/tv';
import type { QuoteItem } from '../../market/types';
import { getInstrumentTypeName } from './instrument-types';
import { getErrorMessage } from '../../foundation/helpers';

export interface FoundInstrument {
  item: QuoteItem;
  title: string;
  sub: string;
  badge: string;
  /** The letters in the round icon. The logo covers them once it has loaded. */
  mark: string;
  /**
   * Identifies the logo: for a coin its ticker, for another instrument TradingView's id of the logo. Null if there is
   * no logo.
   */
  logo: string | null;
  coin: boolean;
}

const MAX_RESULTS = 30;

async function searchTradingView(query: string): Promise<FoundInstrument[]> {
  const found = await tv.search(query);
  return found
    .filter((one) => !tv.isCrypto(one))
    .slice(0, MAX_RESULTS)
    .map(({ tv: sym, symbol, exchange, name, type, logo }) => ({
      item: { src: 'tv', sym, name: name || symbol, sub: `${sym} · TradingView`, type, ...(logo && { logo }) },
      title: `${symbol} · ${exchange}`,
      sub: name,
      badge: getInstrumentTypeName(type),
      mark: symbol.slice(0, 2),
      logo,
      coin: false,
    }));
}

/**
 * Finds the pairs whose coin matches the query, at most `MAX_RESULTS`, with the most relevant first. An empty query and
 * "USDT" match every pair.
 */
function matchingPairs(pairs: readonly MarketPair[], query: string): MarketPair[] {
  const coins = new CoinSearchQuery(query);
  return pairs
    .filter(({ base }) => coins.isEmpty || coins.matchesTicker(base))
    .toSorted(coins.compareByRelevance)
    .slice(0, MAX_RESULTS);
}

/** Creates a search that fetches each exchange's pairs only once. */
export function createInstrumentFinder(): (dataSource: string, query: string) => Promise<FoundInstrument[]> {
  const lists = new Map<string, MarketPair[]>();
  return async (dataSource, query) => {
    if (dataSource === 'tv') return searchTradingView(query);
    const pairs = lists.get(dataSource) ?? (await ex.symbols(dataSource));
    lists.set(dataSource, pairs);
    const exchange = ex.name(dataSource);
    return matchingPairs(pairs, query).map(({ sym, base }) => {
      const coin = base.toUpperCase();
      return {
        item: { src: dataSource, sym, name: coin, sub: `${coin} / USDT · ${exchange}` },
        title: `${coin} / USDT`,
        sub: sym,
        badge: exchange,
        mark: coin.slice(0, 2),
        logo: coin,
        coin: true,
      };
    });
  };
}

export function describeSearchError(dataSource: string, error: unknown): string {
  const e = getErrorMessage(error);
  return dataSource === 'tv'
    ? T('TradingView недоступен: {e}', { e })
    : T('{ex} недоступен: {e}', { ex: ex.name(dataSource), e });
}
