/** What the market modules hand to each other and to the rest of the app. */

/** "BTCUSDT" of the default exchange, "<exchange>:<symbol>", or "aggregate:<BASE>USDT". */
export type MarketKey = string;
/** "<source>:<symbol>"; always carries its source. */
export type InstrumentKey = string;

export type Timeframe = '1s' | '1m' | '5m' | '15m' | '30m' | '1h' | '4h' | '1D' | '1W' | 'M1' | 'M3' | 'Y1' | 'Y4';

/** A missing volume is null, never 0. */
export interface Candle {
  t: number;
  o: number;
  h: number;
  l: number;
  c: number;
  v: number | null;
  /** Of the average: how many venues made it. */
  sources?: number;
}

/** A candle as it is stored. */
export type CandleRow = [t: number, o: number, h: number, l: number, c: number, v: number | null];

/** An entry of the shell's quote table, by market key. */
export interface QuoteEntry {
  p: number;
  open?: number | null;
  /** A fraction. */
  ch24?: number | null;
  ts?: number;
  [key: string]: unknown;
}
