/** The state of the running app, in one object that all modules read and change. It isn't part of the saved diary. */
import type { LiveView, EpochMilliseconds, PriceTable } from '../diary/types';
import type { OfficialRubleRate } from '../market/rates/cbr';
import type { StoredQuote, MarketKey, QuoteEntry, TradingViewQuote } from '../market/types';

/** Information from the native host. In a browser only `platform` is set. */
export interface HostInfo {
  platform: string;
  version?: string;
  /** The full build number of the Android app. */
  versionCode?: number;
  release?: string;
  model?: string;
  arch?: string;
  desktop?: boolean;
}

/**
 * A full-screen layer over the page, such as a chart or an image. The code that opens it sets and clears
 * `state.overlay`.
 */
export interface Overlay {
  close(): void;
  widget?: { live?(view: LiveView): void };
  /** Whether the layer is above all sheets, as images are. */
  viewer?: boolean;
}

/**
 * The official exchange rate of the dollar in rubles. `v` is null until a rate has been received. `err` and `errTs` are
 * the reason and the time of the last failure; the next successful request removes them.
 */
export type OfficialDollarRate = Omit<OfficialRubleRate, 'v' | 'src'> & {
  v: number | null;
  src?: OfficialRubleRate['src'];
  err?: string;
  errTs?: EpochMilliseconds;
};

/** The duration of the splash in milliseconds. A special build can shorten it. */
const SPLASH_MS = Number((globalThis as { QZ_SPLASH_MS?: unknown }).QZ_SPLASH_MS) || 7000;

/**
 * Creates an empty table. It has no prototype, so that a key from outside, such as "constructor", isn't found by
 * accident.
 */
function table<Entry>(): Record<string, Entry | undefined> {
  return Object.create(null) as Record<string, Entry | undefined>;
}

export interface State {
  version: string;
  info: HostInfo;
  readonly SPLASH_MS: number;

  /** The id of the page shown now; null before the first one. */
  view: string | null;
  /** The id of the main tab that was shown last. Back leads to it from pages outside the tabs, such as the settings. */
  lastMain: string;
  /** The visible main tabs, in swipe order. */
  ORDER: string[];
  overlay: Overlay | null;
  /** Whether the page missed an update because a chart tab covered it. */
  viewStale: boolean;

  /** Current quotes from crypto exchanges, by market key. */
  quotes: Record<MarketKey, QuoteEntry | undefined>;
  /**
   * Current prices in dollars by asset id. The key "__BTC" has the price of bitcoin, even if the diary has no bitcoin.
   */
  prices: PriceTable;
  /** Today's figures; null before the first calculation and for an empty diary. */
  live: LiveView | null;
  /**
   * Quotes from TradingView by ticker. Quotes from Yahoo Finance are stored here, too, with "YF:" before the symbol.
   */
  tvq: Record<string, TradingViewQuote | undefined>;
  /** Prices for sparklines by ticker: [start of a five-minute interval, price]. */
  tvSpark: Record<string, [EpochMilliseconds, number][] | undefined>;
  /**
   * The last known quotes by ticker, which are stored for the next start. Until a ticker has a current quote, the
   * stored one is shown with its age.
   */
  tvLast: Record<string, StoredQuote | undefined>;
  /**
   * When each market or ticker was last polled. A poll that no market answered doesn't count, because the device was
   * probably offline. The time is 0 if there were only such polls.
   */
  asked: Map<string, EpochMilliseconds>;
  /**
   * The official exchange rate of the dollar in rubles; null as long as none is known. `getOfficialDollarRateInRubles`
   * also reads the stored rate.
   */
  cbrq: OfficialDollarRate | null;
  /**
   * Instruments that are polled only while a part of the app needs their prices, such as an open chart: market key or
   * ticker → "ex", "mexc" or "tv".
   */
  watch: Record<string, string | undefined>;

  /** Whether the sources of prices answer; null as long as this isn't known. */
  online: boolean | null;
  /** When prices were last received; 0 before the first time. */
  lastOk: EpochMilliseconds;
  lastErr: string | null;
  /** Whether the loops are paused, because the page is hidden on Android or in a browser. */
  paused: boolean;
  /** Whether finished days are being closed at the moment. */
  closing: boolean;
  /** Whether "—" is shown in place of today's change, because it isn't known yet. */
  catchingUp: boolean;
  /** The default dates of a custom period, used until the user chooses dates. Null is an open end. */
  period: { from: string | null; to: string | null };

  /** A message that is shown once at the end of the splash, for example about imported data. */
  firstRunToast: string | null;
  /** The message about a new season, which is shown after the splash. */
  seasonIntro: string | null;
  /** Whether the Petersburg theme is announced to the user after the splash. */
  spbIntro: boolean;
  /** Whether the football theme is announced to the user after the splash. */
  fbIntro: boolean;
  /** Whether the Wall Street theme is announced to the user after the splash. */
  wsIntro: boolean;
}

export const state: State = {
  version: '5.0.0',
  info: { platform: 'web' },
  SPLASH_MS,
  view: null,
  lastMain: 'overview',
  ORDER: ['overview', 'portfolio', 'assets', 'analytics', 'operations'],
  overlay: null,
  viewStale: false,
  quotes: table(),
  prices: table(),
  live: null,
  tvq: table(),
  tvSpark: table(),
  tvLast: table(),
  asked: new Map(),
  cbrq: null,
  watch: table(),
  online: null,
  lastOk: 0,
  lastErr: null,
  paused: false,
  closing: false,
  catchingUp: false,
  period: { from: null, to: null },
  firstRunToast: null,
  seasonIntro: null,
  spbIntro: false,
  fbIntro: false,
  wsIntro: false,
};
