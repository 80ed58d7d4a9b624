/** The last average made for each pair, by whichever way. */
import type { AverageQuote, Listing, MeanQuote } from './average';
import { aggregateSymbol } from '../exchanges/exchanges';

const averages = new Map<string, AverageQuote>();

/** Completes a mean and keeps it, also one without a price: it tells a screen why there is none. */
export function storeAverage<Mean extends MeanQuote>(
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
  averages.set(pair, quote);
  return quote;
}

/** A pair in any spelling. */
export function aggregateInfo(pair: string): AverageQuote | null {
  return averages.get(aggregateSymbol(null, pair) ?? '') ?? null;
}
