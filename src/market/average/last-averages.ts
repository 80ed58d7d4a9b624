/** The latest average price of each pair, whether it comes from the server or was calculated on the device. */
import type { AverageQuote, Listing, MeanQuote } from './average';
import { getCommonPairSymbol } from '../exchanges/exchanges';

const lastAverages = new Map<string, AverageQuote>();

/**
 * Creates a pair's average quote from its mean price and stores it. A quote without a price is stored too, because it
 * shows why there is none.
 */
export function createAndStoreAverageQuote<Mean extends MeanQuote>(
  pair: string,
  mean: Mean,
  failures: Iterable<string>,
  listings: readonly Omit<Listing, 'included'>[],
): AverageQuote & Mean {
  const quote: AverageQuote & Mean = {
    ...mean,
    symbol: pair,
    currency: 'USDT',
    at: Date.now(),
    failures: [...failures],
    listings: listings.map(({ ex, sym, p, at }) => ({ ex, sym, p, at, included: mean.venues.includes(ex) })),
  };
  lastAverages.set(pair, quote);
  return quote;
}

/**
 * Returns the latest average quote of a pair; null if the pair has none yet. The price in the quote is null if no
 * exchange had a usable one. The pair can be written as any of the exchanges writes it.
 */
export function getLastAverageQuote(pair: string): AverageQuote | null {
  return lastAverages.get(getCommonPairSymbol(null, pair) ?? '') ?? null;
}
