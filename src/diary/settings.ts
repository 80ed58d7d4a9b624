import type { BankRate, Day, FiatConfig, ExchangerQuotesByDay, OfficialRate } from './types';

/** The current exchange rates and their errors. Every device requests its own. */
export interface CurrentRateSettings {
  /** The official ruble rate, and the ruble rate of exchangers. */
  fxCbr: OfficialRate | null;
  fxBest: BankRate | null;
  /** The current rates of other currencies, by code: the official one (`cb`) and that of exchangers (`best`). */
  fxLive?: Record<string, { cb?: OfficialRate; best?: BankRate }>;
  /** Why a rate couldn't be requested: by currency and source, and for the ruble's exchanger rate. */
  fxErr?: unknown;
  fxBestErr?: string;
}

/** Units of a currency for one dollar on a past day. `away` means the same as in `fxAway` of a closed day. */
export interface HistoricalRate {
  rate: number;
  away?: number;
}

/**
 * All settings in one flat record. They belong to the app and are copied when another portfolio opens, except those
 * that `registry/data-ownership.ts` lists.
 * The type `unknown` means that any version of the app may have written the value, so the code that uses it has to
 * check it.
 */
export interface Settings extends CurrentRateSettings {
  // Prices and rates
  /** Seconds between two requests for live prices. */
  pollSec: number;
  /** How the page reaches data sources: "auto", "direct", or "server" for the app server's relay. */
  netRoute?: string;
  /** The source of the ruble rate: the central bank, exchangers listed on BestChange, or `fxManual`. */
  fxMode: 'cbr' | 'bestchange' | 'manual';
  /** The user's manual ruble rate. */
  fxManual: number;
  /** The number of reviews that an exchanger must have to be used. */
  fxBestMin: number;
  /** The rate settings of each currency, by code. */
  fiats: Record<string, FiatConfig>;
  /** The exchanger quotes of past days (`rates/exchanger-history.ts`). */
  heard?: ExchangerQuotesByDay;
  /**
   * Exchange rates of days before the first closed one on which there are operations, by day and currency
   * (`rates/rates-on-day.ts`).
   */
  ratesBefore?: Record<Day, Record<string, HistoricalRate>>;
  /** The instruments in the list of quotes. Null means the default ones. */
  quotes: unknown[] | null;

  // Appearance and language
  /** The color of gains. */
  upColor: string;
  /** The currency in which amounts are shown, and all currencies between which the user can switch. */
  displayCur: string;
  curList: string[];
  theme: string;
  /** The id of the visual theme. `theme` is "dark", "light" or "system". */
  skin?: string;
  lang: string;
  /** The time zone in which times are shown. */
  tz?: string;
  uiScale: number;
  keepScreenOn: boolean;

  // The settings of the animated themes, each under its own key
  autumn?: unknown;
  winter?: unknown;
  spb?: unknown;
  fb?: unknown;
  bull?: unknown;
  ws?: unknown;
  /** Whether the season's falling leaves or snow also appear over other themes. */
  seasonFx?: unknown;
  /** The last season that was announced to the user. */
  seasonSeen?: string;
  /** The version of the app in which each of these themes was introduced to the user. */
  autumnIntro?: string;
  spbIntro?: string;
  fbIntro?: string;
  wsIntro?: string;

  // Charts
  chartType: string;
  /** The timeframe of the candles. */
  chartTf: string;
  chartRange: string;
  /**
   * Whether charts show the average purchase price, the diary's trades and the demo account's trades. All are shown by
   * default.
   */
  chartAvg?: boolean;
  chartTrades?: boolean;
  chartPaper?: boolean;
  /**
   * The drawings of each instrument, and the instruments whose drawings were copied to the chart of the average price.
   */
  chartDraw?: unknown;
  aggregateDrawMigration?: unknown;
  /** The drawing tools: their switches, the last tool of each group and the last style of each tool. */
  chartKit?: unknown;
  /** The indicators that are active, hidden or favorites, and their changed parameters. */
  chartStudies?: unknown;
  chartStudyHidden?: unknown;
  chartStudyFav?: unknown;
  chartStudyParams?: unknown;
  /** The heights and value ranges of the indicator panes, by instrument. */
  chartPaneLayout?: unknown;

  // The overview and the assets
  returnPeriod: string;
  sort: { key: string; dir: 'asc' | 'desc'; group: boolean };
  /** Whether the daily change of assets is shown in per cent. */
  assetsDayPct?: boolean;
  /** The order of the actions on an asset's sheet, and what the user wants to show on trade cards. */
  assetActOrder?: unknown;
  cardShow?: unknown;

  // The analytics
  analyticsOrder: string[] | null;
  analyticsHidden: string[];
  /**
   * The period of all analytics cards. The next four settings are records by card: its own period, the limits of a
   * custom period, its currency and its timeframe.
   */
  periodAnalytics?: string;
  cardPeriod?: unknown;
  cardRange?: unknown;
  anCardCur?: unknown;
  anCardTf?: unknown;
  /** The currencies of the exchange rate card and of the deposits card. */
  anFxCur?: string;
  anDepCur?: string;
  /** The timeframes of the income card and of the deposits card. */
  pnlTf?: string;
  inflowTf?: string;
  /**
   * The timeframes on the card that compares several of them, the lines hidden on this card, and the lines hidden on
   * the returns card.
   */
  mtfTfs?: string[];
  mtfHidden?: string[];
  perfHidden?: string[];
  /**
   * The assets whose lines are shown. The shown categories are stored in `catsShown`, which belongs to the portfolio.
   */
  assetsShown?: string[] | null;
  /** Whether the lines show "assets" or categories, and whether their total is expanded. */
  catsMode?: string;
  catsSumOpen?: boolean;

  // Operations
  /** The groups of the operation buttons, and the order of all buttons. Earlier versions read only the order. */
  opActionGroups?: unknown;
  opOrder?: unknown;
  /** How many recent operations are shown, and how the journal is grouped. */
  opsRecent?: number;
  opsGroup?: string;

  // Markets and community
  /** The time ranges of three charts: market capitalization, the fear and greed index, and the network's difficulty. */
  mkCapRange?: string;
  mkFngRange?: string;
  mkDiffRange?: string;
  /** The interval of the chart of fund flows, and the period of the table of funds. */
  mkEtfTf?: string;
  mkEtfFp?: string;
  /** The sort order of the table of the largest coins. */
  mkTopSort?: unknown;
  /** The filter of the list of liquidations. */
  liqF?: unknown;
  /** The open feed of the community page, and whether only important news is shown. */
  voiceTab?: string;
  newsFilter?: string;
  /** The groups of the user's favorite instruments. */
  watchlist?: unknown;

  // Trading
  /** The demo account. */
  paper?: unknown;
  /** The bot page that is open, and the bots that trade liquidations and rebalance. */
  botTab?: string;
  liqBot?: unknown;
  bot?: unknown;

  // This device
  /** The app server's address and this device's id. Backups don't contain them. */
  server?: unknown;
  /** Whether the Android app monitors the alerts continuously. */
  alertWatch2?: boolean;
  tourDone?: boolean;

  // Settings of the portfolio
  portfolioName: string;
  /** Whether the first steps of a new portfolio are still to be done. */
  setup: 'new' | 'done';
  /** Whether the portfolio uses categories. */
  useCats?: boolean;
  /** The category whose value the overview shows. Null means the cash fund. */
  kpiCat?: string | null;
  /** The lines that the categories card shows. */
  catsShown?: string[] | null;
  /** "api" for a portfolio that follows a linked account, "sum" for a combined portfolio, absent for any other. */
  pfKind?: 'api' | 'sum';
  /** The last version of the app whose included history was searched for older days. */
  preloadSeen?: string;

  // Flags of one-time migrations that have run
  fxBestOffered?: boolean;
  quotes115?: boolean;
  quotes360?: boolean;
  m180time?: boolean;
  m180bot?: boolean;
  m181t?: boolean;
}

/** The name of a setting that may contain any text. */
export type TextSettingName = {
  [Key in keyof Settings]-?: string extends Settings[Key] ? Key : never;
}[keyof Settings];
