import type { BankRate, Day, FiatConfig, ExchangerQuotesByDay, OfficialRate } from './types';

/** The rates of the moment, and what went wrong with them: every device hears its own. */
export interface CurrentRateSettings {
  fxCbr: OfficialRate | null;
  fxBest: BankRate | null;
  fxLive?: Record<string, { cb?: OfficialRate; best?: BankRate }>;
  /** Why a currency's rate couldn't be had, by code and kind; and the rouble's at the exchangers. */
  fxErr?: unknown;
  fxBestErr?: string;
}

/** Units of a currency for one dollar. `away` as a closed day notes it (`fxAway`). */
export interface HistoricalRate {
  rate: number;
  away?: number;
}

/**
 * One flat record of options; each belongs to the subsystem that uses it. They belong to the app and go along when
 * another portfolio opens, but for those that `registry/data-ownership.ts` names.
 * What is `unknown` here was written by whichever version had it last: its owner reads it with care.
 */
export interface Settings extends CurrentRateSettings {
  // Prices and rates
  /** Seconds between two looks at the market. */
  pollSec: number;
  /** By which way the page asks outside sources: "auto", "server" or "direct". */
  netRoute?: string;
  fxMode: 'cbr' | 'bestchange' | 'manual';
  fxManual: number;
  fxBestMin: number;
  fiats: Record<string, FiatConfig>;
  /** What the exchangers said on days that are over (`rates/exchanger-history.ts`). */
  heard?: ExchangerQuotesByDay;
  /** What a dollar cost on days before the first closed one on which something was done, by day and currency (`rates/rates-on-day.ts`). */
  ratesBefore?: Record<Day, Record<string, HistoricalRate>>;
  quotes: unknown[] | null;

  // How the app looks and speaks
  upColor: string;
  displayCur: string;
  curList: string[];
  theme: string;
  skin?: string;
  lang: string;
  tz?: string;
  uiScale: number;
  keepScreenOn: boolean;

  // The living themes: each keeps a record under its own key
  autumn?: unknown;
  winter?: unknown;
  spb?: unknown;
  fb?: unknown;
  bull?: unknown;
  ws?: unknown;
  /** Whether the season's leaves or snow fall over the other skins. */
  seasonFx?: unknown;
  /** The season that was last announced. */
  seasonSeen?: string;
  /** The version of the app that introduced each of these skins to the person. */
  autumnIntro?: string;
  spbIntro?: string;
  fbIntro?: string;
  wsIntro?: string;

  // Charts
  chartType: string;
  chartTf: string;
  chartRange: string;
  /** Whether charts show the average purchase price, the diary's trades and those of the demo account; all do at first. */
  chartAvg?: boolean;
  chartTrades?: boolean;
  chartPaper?: boolean;
  /** The drawings of each instrument, and the instruments whose drawings have come along to the average's chart. */
  chartDraw?: unknown;
  aggregateDrawMigration?: unknown;
  /** The drawing tools: their switches, the last tool of each group and the last look of each. */
  chartKit?: unknown;
  /** The indicators that are switched on, hidden and favourite, and what was changed in their parameters. */
  chartStudies?: unknown;
  chartStudyHidden?: unknown;
  chartStudyFav?: unknown;
  chartStudyParams?: unknown;
  /** The heights and ranges of the indicators' panes, by instrument. */
  chartPaneLayout?: unknown;

  // The overview and the assets
  returnPeriod: string;
  sort: { key: string; dir: 'asc' | 'desc'; group: boolean };
  /** The assets' change of the day is shown in per cent. */
  assetsDayPct?: boolean;
  /** The order of the actions on an asset's sheet, and what its owner wants on the card of a trade. */
  assetActOrder?: unknown;
  cardShow?: unknown;

  // The analytics
  analyticsOrder: string[] | null;
  analyticsHidden: string[];
  /** The period of all cards; then by card its own period, the bounds of a typed one, its currency and its time frame. */
  periodAnalytics?: string;
  cardPeriod?: unknown;
  cardRange?: unknown;
  anCardCur?: unknown;
  anCardTf?: unknown;
  /** The currencies of the card of rates and of the card of deposits. */
  anFxCur?: string;
  anDepCur?: string;
  /** The time frames of profit and of deposits. */
  pnlTf?: string;
  inflowTf?: string;
  /** What the comparison by time frames offers, and the lines that are switched off in it and in the returns. */
  mtfTfs?: string[];
  mtfHidden?: string[];
  perfHidden?: string[];
  /** The lines of single assets that are shown; those of categories are the portfolio's own. */
  assetsShown?: string[] | null;
  /** Whether the lines are of "assets" or of categories, and whether their sum is unfolded. */
  catsMode?: string;
  catsSumOpen?: boolean;

  // Operations
  /** The groups of the tiles, and the order of all tiles, which earlier versions know alone. */
  opActionGroups?: unknown;
  opOrder?: unknown;
  /** How many of the latest are shown, and by what the journal is grouped. */
  opsRecent?: number;
  opsGroup?: string;

  // Markets and community
  /** The ranges of the charts of the market's worth, of fear and greed, and of the network's difficulty. */
  mkCapRange?: string;
  mkFngRange?: string;
  mkDiffRange?: string;
  /** The step of the funds' flows, and the period of the table of funds. */
  mkEtfTf?: string;
  mkEtfFp?: string;
  /** The order of the largest coins. */
  mkTopSort?: unknown;
  /** The filter of the liquidations. */
  liqF?: unknown;
  /** The feed that is open, and whether of the news only the important is shown. */
  voiceTab?: string;
  newsFilter?: string;
  /** The groups of favourite instruments. */
  watchlist?: unknown;

  // Trading
  /** The demo account. */
  paper?: unknown;
  /** The page of the bots that is open; the bots that trade liquidations and that rebalance. */
  botTab?: string;
  liqBot?: unknown;
  bot?: unknown;

  // This device
  /** Where the app's server is, and this device's id. No copy carries it. */
  server?: unknown;
  /** Android watches the alerts without a pause. */
  alertWatch2?: boolean;
  tourDone?: boolean;

  // The portfolio's own
  portfolioName: string;
  setup: 'new' | 'done';
  useCats?: boolean;
  kpiCat?: string | null;
  catsShown?: string[] | null;
  pfKind?: 'api' | 'sum';
  /** The version of the app whose shipped history was looked through for older days. */
  preloadSeen?: string;

  // What was done once to a stored diary
  fxBestOffered?: boolean;
  quotes115?: boolean;
  quotes360?: boolean;
  m180time?: boolean;
  m180bot?: boolean;
  m181t?: boolean;
}

/** A setting that may hold any text. */
export type TextSettingName = {
  [Key in keyof Settings]-?: string extends Settings[Key] ? Key : never;
}[keyof Settings];
