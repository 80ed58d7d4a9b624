/** The types of prices, candles and instruments that the whole app uses. */

/**
 * Identifies a pair at an exchange: "BTCUSDT" at the default exchange, "<exchange>:<symbol>" at others, and
 * "aggregate:<BASE>USDT" for the average price of several exchanges.
 */
export type MarketKey = string;
/** Identifies any instrument that has candles: "<source>:<symbol>". Unlike a market key, it always has a source. */
export type InstrumentKey = string;

export type Timeframe = '1s' | '1m' | '5m' | '15m' | '30m' | '1h' | '4h' | '1D' | '1W' | 'M1' | 'M3' | 'Y1' | 'Y4';

/**
 * A candle: its start in milliseconds, the open, high, low and close, and the volume. A missing volume is null, never
 * 0.
 */
export interface Candle {
  t: number;
  o: number;
  h: number;
  l: number;
  c: number;
  v: number | null;
  /** How many exchanges an averaged candle was made from. */
  sources?: number;
}

/**
 * `partial` is set if a part of the range could not be read. A gap then doesn't mean that nothing was traded, and the
 * candles should be requested again later.
 */
export type Candles = Candle[] & { partial?: true };

/** A candle in the form in which it is stored. */
export type CandleRow = [t: number, o: number, h: number, l: number, c: number, v: number | null];

/** A market's latest quote, as `state.quotes` stores it by market key. A price of 0 means that it isn't known. */
export interface QuoteEntry {
  p: number;
  open?: number | null;
  /** The change over 24 hours as a fraction. */
  ch24?: number | null;
  ts?: number;
  /** The exchanges whose prices are included, if the quote is an average of several exchanges. */
  venues?: string[];
  /** The exchanges whose prices were left out as outliers, if the quote is an average of several exchanges. */
  excluded?: string[];
  /** The exchanges that didn't respond, if the quote is an average of several exchanges. */
  failures?: string[];
  /** The hourly closing prices of the last 24 hours, oldest first. */
  spark?: number[];
  [key: string]: unknown;
}

/** A share's split: the midnight in UTC of its day, and the number of new shares for each old one. */
export type ShareSplit = readonly [t: number, ratio: number];

/** A quote from TradingView. Quotes from Yahoo Finance have the same form. */
export interface TradingViewQuote {
  p: number | null;
  /** The change since the previous day's close as a fraction. */
  ch: number | null;
  chAbs: number | null;
  name: string;
  cur: string;
  type: string;
  hi: number | null;
  lo: number | null;
  open: number | null;
  /** When the app received the quote, in milliseconds. */
  ts: number;
  /**
   * The time of the last trade; 0 if unknown. The price may then be from an earlier day, because a closed market still
   * returns its last price.
   */
  tradedAt: number;
  src?: string;
}

/** The part of a quote that is stored on the device. */
export type StoredQuote = Pick<TradingViewQuote, 'p' | 'cur' | 'type' | 'ts'> &
  // Earlier versions didn't store these properties.
  Partial<Pick<TradingViewQuote, 'hi' | 'lo'> & { since: number }>;

/** An entry of the user's quote list. */
export interface QuoteItem {
  /**
   * "tv", "cbr", "aggregate" or an exchange id; empty for the default exchange. Lists from older versions may also
   * contain "fx", the portfolio's own exchange rate.
   */
  src: string;
  sym: string;
  name: string;
  sub?: string;
  sub2?: string;
  type?: string;
  /** Other TradingView feeds of the same instrument. */
  alt?: string[];
  /** The instrument's symbol at Yahoo Finance. */
  yf?: string;
  chart?: string[];
  /** Whether `name` is a Russian phrase that must be translated before it is shown. */
  tr?: boolean;
  cur?: string;
  logo?: string;
  /** The timeframe with which the chart opens. */
  tf?: string;
}

/** Anything with candles: a pair at an exchange, an average, a share or a currency. */
export interface Instrument {
  /**
   * The source of the candles: the id of an exchange, "aggregate" for the average of the exchanges, or "tv" for
   * TradingView.
   */
  src: string;
  sym: string;
  key: InstrumentKey;
  name?: string;
  /** The id of the diary's asset that gets its price from this instrument. */
  assetId?: string;
  /** The instrument's position in the user's quote list, if it comes from there. */
  quote?: number;
  yf?: string | null;
  alt?: string[];
  type?: string;
  /** The currency in which the asset is quoted, for assets from TradingView. */
  cur?: string;
  /** Whether only daily candles are archived. */
  daysOnly?: true;
  /**
   * The source from which the instrument's candles were last received: a TradingView ticker, or "YF:" and a Yahoo
   * symbol. Set only for instruments whose `src` is "tv", once candles have been received.
   */
  via?: string;
  /**
   * Set while the average price of several exchanges is shown, because the instrument's own exchange refuses requests
   * from the user's region.
   */
  fallback?: 'aggregate';
}
