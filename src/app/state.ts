/** What the running app knows: one record, read and changed in place by everybody. It lives in memory only. */
import type { LiveView, EpochMilliseconds, PriceTable } from '../diary/types';
import type { LastQuote, MarketKey, QuoteEntry, TvQuote } from '../market/types';
import type { OfficialDollarRate } from './rates/official-dollar';

/** What the host says of itself; a plain browser has only the platform. */
export interface HostInfo {
  platform: string;
  version?: string;
  /** The Android app's whole build number. */
  versionCode?: number;
  release?: string;
  model?: string;
  arch?: string;
  desktop?: boolean;
}

/** A full-screen layer over the page: a chart, a picture. Its owner puts it here and takes it away. */
export interface Overlay {
  close(): void;
  widget?: { live?(view: LiveView): void };
  /** It lies over every sheet, as pictures do. */
  viewer?: boolean;
}

/** How long the splash stays, in milliseconds; a special build may shorten it. */
const SPLASH_MS = Number((globalThis as { QZ_SPLASH_MS?: unknown }).QZ_SPLASH_MS) || 7000;

/** A table keyed by names from outside has no prototype. */
function table<Entry>(): Record<string, Entry | undefined> {
  return Object.create(null) as Record<string, Entry | undefined>;
}

export interface State {
  version: string;
  info: HostInfo;
  readonly SPLASH_MS: number;

  /** The page shown now; null before the first one. */
  view: string | null;
  /** The last main tab shown. */
  lastMain: string;
  /** The visible main tabs, in swipe order. */
  ORDER: string[];
  overlay: Overlay | null;
  /** A live view came while a chart tab of the workspace covered the page. */
  viewStale: boolean;

  /** By market key. */
  quotes: Record<MarketKey, QuoteEntry | undefined>;
  /** By asset id. */
  prices: PriceTable;
  /** Null before the first one and for an empty diary. */
  live: LiveView | null;
  /** By ticker; those of Yahoo Finance by "YF:" and the symbol. */
  tvq: Record<string, TvQuote | undefined>;
  /** Sampled prices for sparklines, by ticker: [start of the five minutes, price]. */
  tvSpark: Record<string, [EpochMilliseconds, number][] | undefined>;
  /** What TradingView and Yahoo Finance said before this start, by ticker. For rows of quotes only, with its age. */
  tvLast: Record<string, LastQuote | undefined>;
  /** By market key or ticker: when it was asked last, of those whose turn has ended with a price or without; 0: on a dead line only. */
  asked: Map<string, EpochMilliseconds>;
  cbrq: OfficialDollarRate | null;
  /** Instruments polled while something shows them: market key or ticker → "ex", "mexc" or "tv". */
  watch: Record<string, string | undefined>;

  /** Null until the first answer. */
  online: boolean | null;
  lastOk: EpochMilliseconds;
  lastErr: string | null;
  /** The page is hidden on Android or in a browser: the loops wait. */
  paused: boolean;
  /** Finished days are being closed. */
  closing: boolean;
  /** Today's income isn't known yet, and "—" stands there. */
  catchingUp: boolean;
  /** Where the period pickers begin. */
  period: { from: string | null; to: string | null };

  /** What the end of the splash tells; each is cleared once shown. */
  firstRunToast: string | null;
  seasonIntro: string | null;
  spbIntro: boolean;
  fbIntro: boolean;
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
