import { isValidPrice, type MeanQuote } from '../../src/market/average/average';
import type { ExchangeId } from '../../src/market/exchanges/exchanges';
import { getResultsWithin } from '../../src/market/requests/time-limits';
import { EXCHANGE_TIMEOUT_MS, type VenueQuote, type ExchangeTickers } from './exchange-tickers';

export interface AverageQuoteRow {
  p: number;
  open: number | null;
  ch24: number | null;
  /**
   * One entry for each exchange with a valid price: its id, its symbol for the pair, the price, and whether the price
   * is part of the average.
   */
  v: (readonly [ExchangeId, string, number, boolean])[];
  /**
   * The exchanges that didn't respond or returned no valid price. Exchanges that don't list the pair aren't included.
   */
  f: ExchangeId[];
}

/**
 * If a request contains more pairs than this, the complete price lists of the exchanges are loaded instead of single
 * prices.
 */
const MAX_SINGLE_PAIRS = 8;
const MAX_LIST_AGE_MS = 10_000;

interface ExchangeQuote extends VenueQuote {
  ex: ExchangeId;
  sym: string;
}

function toAverageQuoteRow(
  { p, open, ch24, venues: tickers }: MeanQuote,
  rows: readonly ExchangeQuote[],
  unreachable: readonly ExchangeId[],
): AverageQuoteRow | null {
  if (p === null) return null;
  return {
    p,
    open,
    ch24,
    v: rows.flatMap(({ ex, sym, p: price }) =>
      isValidPrice(price) ? [[ex, sym, price, tickers.includes(ex)] as const] : [],
    ),
    f: [...unreachable, ...rows.filter(({ p: price }) => !isValidPrice(price)).map(({ ex }) => ex)],
  };
}

/**
 * Returns each pair's average price over the exchanges. Outliers are ignored, and pairs for which there is no average
 * are left out.
 */
export async function loadAverageQuotes(
  tickers: ExchangeTickers,
  pairs: readonly string[],
): Promise<Record<string, AverageQuoteRow>> {
  const pairsByExchange = await tickers.loadAllPairs();
  // `hasManyTickerRequests` is read only after the lists were loaded, because many requests may have waited for them
  // and continue at the same time.
  const shouldUseLists = pairs.length > MAX_SINGLE_PAIRS || tickers.hasManyTickerRequests;
  const lists = shouldUseLists ? await tickers.loadAllPairs(MAX_LIST_AGE_MS) : pairsByExchange;
  const unreachable = [...lists].flatMap(([ex, list]) => (list ? [] : [ex]));

  const loadExchangeQuotes = async (pair: string): Promise<ExchangeQuote[]> => {
    const listed = [...lists].flatMap(([ex, list]) => {
      const found = list?.get(pair);
      return found ? [{ ex, sym: found.sym, p: found.p, open: found.open ?? null }] : [];
    });
    if (shouldUseLists) return listed;
    const quotes = await getResultsWithin(
      listed.map((venue) => tickers.loadPrice(venue).catch(() => null)),
      EXCHANGE_TIMEOUT_MS,
    );
    return listed.map(({ ex, sym }, index) => ({
      ex,
      sym,
      p: quotes[index]?.p ?? null,
      open: quotes[index]?.open ?? null,
    }));
  };

  const found = await Promise.all(
    pairs.map(async (pair) => {
      const rows = await loadExchangeQuotes(pair);
      return [pair, toAverageQuoteRow(tickers.outliers.averageWithoutOutliers(pair, rows), rows, unreachable)] as const;
    }),
  );
  return Object.fromEntries(found.flatMap(([pair, average]) => (average ? [[pair, average]] : [])));
}
