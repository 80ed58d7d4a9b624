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

/** `partial`: a part of the range could not be read, so a gap in the list says nothing; ask again later. */
export type Candles = Candle[] & { partial?: true };

/** A candle as it is stored. */
export type CandleRow = [t: number, o: number, h: number, l: number, c: number, v: number | null];

/** An entry of the shell's quote table, by market key. */
export interface QuoteEntry {
  p: number;
  open?: number | null;
  /** A fraction. */
  ch24?: number | null;
  ts?: number;
  /** Of an average: the exchanges that made it, those too far off, those that didn't answer. */
  venues?: string[];
  excluded?: string[];
  failures?: string[];
  /** The hourly closes of the last day, oldest first. */
  spark?: number[];
  [key: string]: unknown;
}

/** On that day (its midnight in UTC) one share became so many. */
export type ShareSplit = readonly [t: number, ratio: number];

/** What TradingView says of an instrument; Yahoo Finance's quotes have the same shape. */
export interface TvQuote {
  p: number | null;
  /** The day's change, a fraction. */
  ch: number | null;
  chAbs: number | null;
  name: string;
  cur: string;
  type: string;
  hi: number | null;
  lo: number | null;
  open: number | null;
  /** When it was asked. */
  ts: number;
  /** When the price was made; 0 when that may be long ago. A closed market goes on telling its last one. */
  tradedAt: number;
  src?: string;
}

/** What a quote leaves behind. */
export type LastQuote = Pick<TvQuote, 'p' | 'cur' | 'type' | 'ts'> &
  // Earlier versions didn't keep these.
  Partial<Pick<TvQuote, 'hi' | 'lo'> & { since: number }>;

/** An entry of the user's quote list. */
export interface QuoteItem {
  /** "tv", "cbr", "aggregate" or an exchange id; empty for the default exchange. */
  src: string;
  sym: string;
  name: string;
  sub?: string;
  sub2?: string;
  type?: string;
  /** Other TradingView feeds of the same instrument. */
  alt?: string[];
  /** Its symbol at Yahoo Finance. */
  yf?: string;
  chart?: string[];
  /** The name is a phrase to translate. */
  tr?: boolean;
  cur?: string;
  logo?: string;
  /** What its chart opens with. */
  tf?: string;
}

/** One thing whose candles can be asked for. */
export interface Instrument {
  /** "aggregate", an exchange id or "tv". */
  src: string;
  sym: string;
  key: InstrumentKey;
  name?: string;
  /** The held asset that it stands for. */
  assetId?: string;
  /** Its place in the quote list. */
  quote?: number;
  yf?: string | null;
  alt?: string[];
  type?: string;
  /** The asset's own currency. */
  cur?: string;
  /** Nobody looks at its shorter candles. */
  daysOnly?: true;
  /** The feed that its candles came from: a TradingView ticker, or "YF:" and a Yahoo symbol. */
  via?: string;
  /** "aggregate" while the average stands in for an exchange that refuses this place. */
  fallback?: 'aggregate';
}
