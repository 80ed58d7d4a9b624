/**
 * The current price of any market: an exchange's own price, or the average price of the exchanges, which is calculated
 * on the device if the server doesn't deliver it.
 */
import { T } from '../../foundation/i18n';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import type { AverageQuote, PricedAverage } from './average';
import { fetchAverageFromExchanges } from './device-average';
import { getCommonPairSymbol, AVERAGE_EXCHANGE, buildMarketKey, parseMarketKey } from '../exchanges/exchanges';
import { fetchExchangePrice, fetchExchangeTicker } from '../exchanges/one-exchange';
import {
  prefetchServerAverages,
  isPairMissingOnServer,
  getServerAverage,
  canRequestServerAverages,
} from './server-average';
import type { MarketKey } from '../types';
import { fetchPairListings, type UnsupportedPair } from './average-pairs';

export interface Ticker24Hours {
  /** The requested market key, for example "bybit:BTCUSDT". */
  sym: string;
  p: number;
  open: number | null;
  /** The change over 24 hours as a fraction. */
  ch24: number | null;
}

async function fetchAverage(pair: string): Promise<PricedAverage> {
  if (canRequestServerAverages() && !isPairMissingOnServer(pair)) {
    const quote =
      getServerAverage(pair) ??
      (await prefetchServerAverages([buildMarketKey(AVERAGE_EXCHANGE, pair)]), getServerAverage(pair));
    if (quote) return quote;
  }
  // While the server is overloaded, the exchanges aren't requested either, because these requests would go through the
  // server too.
  if (net.isCrowded() && QZ.server?.hasAvg()) throw new Error(T('Нет доступных сопоставимых котировок'));
  return fetchAverageFromExchanges(pair, Object.hasOwn(QZ.ex?.hot ?? {}, pair));
}

/** Returns the current price of a market, and throws if it isn't available. */
export async function fetchMarketPrice(marketKey: MarketKey): Promise<number> {
  const market = parseMarketKey(marketKey);
  return market.ex === AVERAGE_EXCHANGE ? (await fetchAverage(market.sym)).p : fetchExchangePrice(market);
}

/**
 * Returns a market's price with its change over 24 hours. For the average price of the exchanges, the result also lists
 * these exchanges.
 */
export async function fetchTicker24Hours(marketKey: MarketKey): Promise<Ticker24Hours & Partial<AverageQuote>> {
  const market = parseMarketKey(marketKey);
  if (market.ex === AVERAGE_EXCHANGE) return { ...(await fetchAverage(market.sym)), sym: marketKey };
  const { p, open, ch24 } = await fetchExchangeTicker(market);
  return { sym: marketKey, p, open, ch24: ch24 ?? (open ? p / open - 1 : null) };
}

/** Returns a pair's average price, and its price at each exchange that trades it. */
export async function fetchPricesByExchange(pair: string): Promise<AverageQuote | UnsupportedPair> {
  try {
    return await fetchAverage(pair);
  } catch {
    return fetchPairListings(AVERAGE_EXCHANGE, pair);
  }
}

/**
 * Returns the exchanges that trade an instrument, with their prices. If the instrument isn't a USDT pair of a crypto
 * exchange, the list is empty and `unsupported` is set.
 */
export async function findExchangesOfInstrument(
  source: string,
  symbol: string,
): Promise<AverageQuote | UnsupportedPair> {
  const pair = getCommonPairSymbol(source, symbol);
  return pair ? fetchPricesByExchange(pair) : fetchPairListings(source, symbol);
}
