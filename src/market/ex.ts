/** Nine crypto exchanges, and their average, as one source of quotes and candles. */
import { T } from '../foundation/i18n';
import { QZ } from '../foundation/qz';
import type { AverageQuote } from './average';
import { meanQuotes } from './average';
import { aggregateSymbol, AVERAGE, baseOf, is, key, LIST, marketKey, NAMES, parse, symFor } from './exchanges';
import type { Candles, MarketKey } from './types';

export interface Ticker24 {
  /** The key that was asked. */
  sym: string;
  p: number;
  open: number | null;
  /** A fraction. */
  ch24: number | null;
}

export interface PairEntry {
  sym: string;
  base: string;
  p: number | null;
  /** A tokenised share. */
  stock: boolean;
  /** Of the average: who made its price. */
  venues?: string[];
}

export interface CandleOptions {
  /** Work of the archive that nobody waits for. */
  bg?: boolean;
  /** Gets the first venue's candles at once, to draw them early. */
  onFirst?: (candles: Candles) => void;
}

/** A pair that has no average. */
export interface Unsupported {
  symbol: string;
  listings: [];
  failures: [];
  unsupported: true;
}

function name(source: string): string {
  return source === AVERAGE ? T('Средняя цена бирж') : (NAMES[source] ?? source);
}

function soon(): never {
  throw new Error('being built');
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
  meanQuotes,
  /** Pairs of the charts that are open now; the price loop replaces the table. */
  hot: {} as Readonly<Record<string, 1 | undefined>>,
  price: async (_key: MarketKey): Promise<number> => soon(),
  ticker24: async (_key: MarketKey): Promise<Ticker24> => soon(),
  klinesRange: async (_key: MarketKey, _tf: string, _from: number, _to?: number | null, _options?: CandleOptions): Promise<Candles> => soon(),
  symbols: async (_source?: string): Promise<PairEntry[]> => soon(),
  prefetch: async (_keys: readonly MarketKey[]): Promise<number> => soon(),
  aggregateInfo: (_pair: string): AverageQuote | null => soon(),
  venues: async (_pair: string): Promise<AverageQuote | Unsupported> => soon(),
  where: async (_source: string, _symbol: string): Promise<AverageQuote | Unsupported> => soon(),
  srvOn: (): boolean => soon(),
  guarded: async <R>(_exchange: string, _call: () => Promise<R>): Promise<R> => soon(),
  geoErr: (_error: unknown): boolean => soon(),
  blocked: (_exchange: string): boolean => soon(),
};
QZ.ex = ex;
