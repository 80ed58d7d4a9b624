/** The module `ex`: prices and candles of nine crypto exchanges and of their average. */
import { T } from '../foundation/i18n';
import { QZ } from '../foundation/qz';
import { meanQuotes } from './average/average';
import { klinesRange } from './average/candles';
import { migrateDrawings } from './exchanges/migrate-drawings';
import {
  aggregateSymbol,
  AVERAGE_EXCHANGE,
  baseOf,
  DEFAULT_EXCHANGE,
  is,
  key,
  LIST,
  marketKey,
  NAMES,
  parse,
  symFor,
} from './exchanges/exchanges';
import { aggregateInfo } from './average/last-averages';
import { fetchExchangeUsdtPairs, type MarketPair } from './exchanges/one-exchange';
import { adapters } from './exchanges/page-adapters';
import { price, ticker24, venues, where } from './average/quotes';
import { block, blocked, geoErr, geoText, guarded, unblock } from './exchanges/blocked-exchanges';
import { prefetch, srvOn } from './average/server-average';
import { settle } from './requests/time-limits';
import { fetchAveragePairs, listings } from './average/average-pairs';

export type { AverageQuote } from './average/average';
export type { CandleOptions } from './average/candles';
export type { MarketPair } from './exchanges/one-exchange';
export type { Ticker24Hours } from './average/quotes';

function name(source: string): string {
  return source === AVERAGE_EXCHANGE ? T('Средняя цена бирж') : (NAMES[source] ?? source);
}

function symbols(source?: string): Promise<MarketPair[]> {
  return source === AVERAGE_EXCHANGE ? fetchAveragePairs() : fetchExchangeUsdtPairs(source || DEFAULT_EXCHANGE);
}

export const ex = {
  LIST,
  NAMES,
  is,
  name,
  key,
  parse,
  aggregateSymbol,
  marketKey,
  symFor,
  baseOf,
  migrateDrawings,

  price,
  ticker24,
  klinesRange,
  symbols,
  adapters,

  guarded,
  geoErr,
  geoText,
  block,
  unblock,
  blocked,

  /**
   * Pairs that need the latest price, such as those of open charts. If the device calculates the average price itself,
   * it requests these pairs one by one, because the exchanges' complete price lists are some seconds old.
   */
  hot: {} as Readonly<Record<string, 1 | undefined>>,
  prefetch,
  srvOn,
  meanQuotes,
  aggregateInfo,
  listings,
  venues,
  where,
  settle,
};
QZ.ex = ex;
