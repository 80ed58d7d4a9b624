/** The module `ex`: prices and candles of nine crypto exchanges and of their average. */
import { T } from '../foundation/i18n';
import { QZ } from '../foundation/qz';
import { averageQuotes } from './average/average';
import { fetchMarketCandles } from './average/candles';
import { migrateDrawingsToAverageCharts } from './exchanges/migrate-drawings';
import {
  getCommonPairSymbol,
  AVERAGE_EXCHANGE,
  getCoinOfPair,
  DEFAULT_EXCHANGE,
  isExchangeOrAverage,
  buildMarketKey,
  EXCHANGE_LIST,
  getPricingMarketKey,
  EXCHANGE_NAMES,
  parseMarketKey,
  getExchangePairSymbol,
} from './exchanges/exchanges';
import { isTickerOfOneExchange } from './exchanges/renamed-coins';
import { getLastAverageQuote } from './average/last-averages';
import { fetchExchangeUsdtPairs, type MarketPair } from './exchanges/one-exchange';
import { exchangeAdapters } from './exchanges/page-adapters';
import {
  fetchMarketPrice,
  fetchTicker24Hours,
  fetchPricesByExchange,
  findExchangesOfInstrument,
} from './average/quotes';
import {
  blockExchange,
  isExchangeBlocked,
  isRegionError,
  getRegionErrorText,
  requestUnlessBlocked,
  unblockExchange,
} from './exchanges/blocked-exchanges';
import { prefetchServerAverages, canRequestServerAverages } from './average/server-average';
import { waitForMostResults } from './requests/time-limits';
import { fetchAveragePairs, fetchPairListings } from './average/average-pairs';

export type { AverageQuote } from './average/average';
export type { CandleOptions } from './average/candles';
export type { MarketPair } from './exchanges/one-exchange';
export type { Ticker24Hours } from './average/quotes';

function name(source: string): string {
  return source === AVERAGE_EXCHANGE ? T('Средняя цена бирж') : (EXCHANGE_NAMES[source] ?? source);
}

/** Returns the pairs from which the user can choose. Each coin is listed under its common ticker. */
async function symbols(source?: string): Promise<MarketPair[]> {
  const pairs = await (source === AVERAGE_EXCHANGE
    ? fetchAveragePairs()
    : fetchExchangeUsdtPairs(source || DEFAULT_EXCHANGE));
  return pairs.filter(({ base }) => !isTickerOfOneExchange(base));
}

export const ex = {
  LIST: EXCHANGE_LIST,
  NAMES: EXCHANGE_NAMES,
  is: isExchangeOrAverage,
  name,
  key: buildMarketKey,
  parse: parseMarketKey,
  aggregateSymbol: getCommonPairSymbol,
  marketKey: getPricingMarketKey,
  symFor: getExchangePairSymbol,
  baseOf: getCoinOfPair,
  migrateDrawings: migrateDrawingsToAverageCharts,

  price: fetchMarketPrice,
  ticker24: fetchTicker24Hours,
  klinesRange: fetchMarketCandles,
  symbols,
  adapters: exchangeAdapters,

  guarded: requestUnlessBlocked,
  geoErr: isRegionError,
  geoText: getRegionErrorText,
  block: blockExchange,
  unblock: unblockExchange,
  blocked: isExchangeBlocked,

  /**
   * Pairs that need the latest price, such as those of open charts. If the device calculates the average price itself,
   * it requests these pairs one by one, because the exchanges' complete price lists are some seconds old.
   */
  hot: {} as Readonly<Record<string, 1 | undefined>>,
  prefetch: prefetchServerAverages,
  srvOn: canRequestServerAverages,
  meanQuotes: averageQuotes,
  aggregateInfo: getLastAverageQuote,
  listings: fetchPairListings,
  venues: fetchPricesByExchange,
  where: findExchangesOfInstrument,
  settle: waitForMostResults,
};
QZ.ex = ex;
