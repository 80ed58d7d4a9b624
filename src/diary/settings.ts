import type { BankRate, Day, FiatConfig, ExchangerQuotesByDay, OfficialRate } from './types';

/** The current exchange rates and their errors. Every device requests its own. */
export interface CurrentRateSettings {
  /** The current exchange rate of the dollar in rubles, from the central bank or the market. */
  fxCbr: OfficialRate | null;
  /** The ruble rate of exchangers. */
  fxBest: BankRate | null;
  /**
   * The current rates of other currencies, by code: the official or market rate (`cb`), and the rate of exchangers
   * (`best`).
   */
  fxLive?: Record<string, { cb?: OfficialRate; best?: BankRate }>;
  /** Why rates couldn't be requested, by currency and source. */
  fxErr?: unknown;
  /**
   * Why the ruble's exchanger rate couldn't be requested. If an earlier rate is stored, the reason is in `fxBest`
   * instead.
   */
  fxBestErr?: string;
}

/**
 * Units of a currency for one dollar on a past day. `away` is set if the rate is uncertain, and has the same meaning as
 * `fxAway` in a closed day.
 */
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
  /** The source of the ruble rate: the central bank, exchangers listed on BestChange, or `fxManual`. */
  fxMode: 'cbr' | 'bestchange' | 'manual';
  /**
   * The manual exchange rate in rubles for one dollar, set by the user or by an imported report. A new diary contains a
   * default rate.
   */
  fxManual: number;
  /**
   * The number of positive reviews that an exchanger must have if the native host requests the exchange rates. The
   * app's server doesn't use this setting.
   */
  fxBestMin: number;
  /** The rate settings of each currency, by code. */
  fiats: Record<string, FiatConfig>;
  /** The exchanger quotes of past days (`rates/exchanger-history.ts`). */
  heard?: ExchangerQuotesByDay;
  /**
   * Exchange rates of the days that have operations but lie before the first closed day, by day and currency
   * (`rates/rates-on-day.ts`).
   */
  ratesBefore?: Record<Day, Record<string, HistoricalRate>>;
  /** The instruments in the list of quotes. Null means the default ones. */
  quotes: unknown[] | null;

  // Appearance and language
  /** The color of gains. It is only kept in the document, and nothing reads it. */
  upColor: string;
  /** The currency in which amounts are shown. */
  displayCur: string;
  /** All currencies between which the user can switch. */
  curList: string[];
  /** Whether the app is shown in dark or light mode: "dark", "light", or "system" for the device's setting. */
  theme: string;
  /** The id of the visual theme. */
  skin?: string;
  lang: string;
  /** The time zone in which times are shown. Empty or absent means the device's time zone. */
  tz?: string;
  uiScale: number;

  // The settings of the animated themes, each under its own key
  autumn?: unknown;
  winter?: unknown;
  spb?: unknown;
  fb?: unknown;
  bull?: unknown;
  ws?: unknown;
  /** The settings of the spring and summer themes. */
  seasonFx?: unknown;
  /** The season at the app's last check. When it has changed, users of the seasonal theme get a message. */
  seasonSeen?: string;
  /**
   * The version of the app that introduced the autumn theme to this diary. The theme replaced the standard one, but no
   * other theme that the user had chosen. Absent if this hasn't been done yet.
   */
  autumnIntro?: string;
  /**
   * The version of the app that selected the Saint Petersburg theme once for this diary. Absent if this hasn't been
   * done yet.
   */
  spbIntro?: string;
  /**
   * The version of the app that announced the football theme, or skipped the announcement because the diary was empty
   * or another theme was announced. Absent if the app hasn't checked this yet.
   */
  fbIntro?: string;
  /**
   * The version of the app that announced the Wall Street theme, or skipped the announcement because the diary was
   * empty or another theme was announced. Absent if the app hasn't checked this yet.
   */
  wsIntro?: string;

  // Charts
  chartType: string;
  /** The timeframe of the chart of the portfolio's value. */
  chartTf: string;
  chartRange: string;
  /** Whether charts show the average purchase price. Absent means yes. */
  chartAvg?: boolean;
  /** Whether charts show the diary's trades. Absent means yes. */
  chartTrades?: boolean;
  /** Whether charts show the lines of the demo account's position and orders. Absent means yes. */
  chartPaper?: boolean;
  /** The user's drawings on price charts, by instrument. */
  chartDraw?: unknown;
  /**
   * The instruments whose drawings were copied from the chart of a single exchange to the chart of the average price of
   * several exchanges.
   */
  aggregateDrawMigration?: unknown;
  /** The drawing tools: their switches, the last tool of each group and the last style of each tool. */
  chartKit?: unknown;
  /** The active indicators. */
  chartStudies?: unknown;
  /** The chart indicators that the user has hidden. */
  chartStudyHidden?: unknown;
  /** The favorite indicators. */
  chartStudyFav?: unknown;
  /** The indicator parameters that the user has changed, by indicator. */
  chartStudyParams?: unknown;
  /** The heights and value ranges of the indicator panes, by instrument. */
  chartPaneLayout?: unknown;

  // The overview and the assets
  returnPeriod: string;
  sort: { key: string; dir: 'asc' | 'desc'; group: boolean };
  /** Whether the daily change of assets is shown in per cent. Otherwise it is shown as an amount. */
  assetsDayPct?: boolean;
  /** The order of the actions on an asset's sheet. */
  assetActOrder?: unknown;
  /** Whether trade cards show the sum of the trade, and whether they show its profit or loss. */
  cardShow?: unknown;

  // The analytics
  analyticsOrder: string[] | null;
  analyticsHidden: string[];
  /** The period of all analytics cards that have no period of their own. */
  periodAnalytics?: string;
  /** The periods that the user chose for single analytics cards, by card. */
  cardPeriod?: unknown;
  /** The first and last day of a custom period, by analytics card. */
  cardRange?: unknown;
  /** The currencies that the user chose for single analytics cards, by card. Other cards use the display currency. */
  anCardCur?: unknown;
  /**
   * The timeframes that the user chose for single analytics cards, by card. The default is one day. The income card and
   * the inflow card use `pnlTf` and `inflowTf` instead.
   */
  anCardTf?: unknown;
  /** The currency of the exchange rate card. */
  anFxCur?: string;
  /** The currency that the user has chosen on the analytics card about deposits in national currencies. */
  anDepCur?: string;
  /** The timeframe of the income card. */
  pnlTf?: string;
  /** The timeframe of the card about money brought into the portfolio and taken out. */
  inflowTf?: string;
  /** The time spans that the table of price changes shows as columns. */
  mtfTfs?: string[];
  /** The instruments that are hidden in the table of price changes. */
  mtfHidden?: string[];
  /** The assets that are hidden on the card with price changes since the purchase. */
  perfHidden?: string[];
  /**
   * The assets whose lines the categories card shows. Null or absent means all currently held ones except stablecoins.
   * The shown categories are in `catsShown`, which belongs to the portfolio.
   */
  assetsShown?: string[] | null;
  /**
   * "assets" if the categories card shows a line for each asset and not for each category. A portfolio without
   * categories always shows assets.
   */
  catsMode?: string;
  /** Whether the list of changes over the period is expanded on the categories card. */
  catsSumOpen?: boolean;

  // Operations
  /** The groups into which the user has arranged the buttons for new operations. */
  opActionGroups?: unknown;
  /**
   * The order of all operation buttons. Earlier versions, which have no groups, use this order. This version uses it
   * for buttons that are in no stored group.
   */
  opOrder?: unknown;
  /** How many recent operations are shown. */
  opsRecent?: number;
  /** How the journal is grouped: "day", "type" or "asset". Absent means by day. */
  opsGroup?: string;

  // Markets and community
  /** The time range of the chart of market capitalization. */
  mkCapRange?: string;
  /** The time range of the chart of the fear and greed index. */
  mkFngRange?: string;
  /** The time range of the chart of the bitcoin network's difficulty. */
  mkDiffRange?: string;
  /** The timeframe of the chart of money flows into and out of ETFs. */
  mkEtfTf?: string;
  /** The period of the table of exchange-traded funds. */
  mkEtfFp?: string;
  /** The sort order of the table of the largest coins. */
  mkTopSort?: unknown;
  /** The filter of the list of liquidations. */
  liqF?: unknown;
  /** The open feed of the community page. */
  voiceTab?: string;
  /** "important" if the news feed shows only important news. */
  newsFilter?: string;
  /** The groups of the user's favorite instruments. */
  watchlist?: unknown;

  // Trading
  /** The stored data of the demo account for simulated trading. */
  paper?: unknown;
  /** The selected tab of the trading bots' page: "cats" for the rebalancing bot, "liq" for the liquidation bot. */
  botTab?: string;
  /** The settings of the liquidation bot (see `trading/liqbot/bot-settings.ts`). */
  liqBot?: unknown;
  /** The stored data of the rebalancing bot. */
  bot?: unknown;

  // This device
  /**
   * What belongs to this device alone: the app server's address, the device's id, its values of the three settings
   * below, and when a backup file was last saved here (see `foundation/device-settings.ts`). Backups don't contain this
   * record.
   */
  server?: unknown;
  /** How the page reaches data sources: "auto", "direct", or "server" for the app server's relay. */
  netRoute?: string;
  keepScreenOn: boolean;
  /** Whether the Android app monitors the alerts continuously. */
  alertWatch2?: boolean;
  tourDone?: boolean;

  // Settings of the portfolio
  portfolioName: string;
  /** "new" while the first steps of a new portfolio are still to be done, otherwise "done". */
  setup: 'new' | 'done';
  /** Whether the portfolio uses categories. Absent means yes. */
  useCats?: boolean;
  /** The category whose value the overview shows. Null or absent means the cash fund. */
  kpiCat?: string | null;
  /** The categories whose lines the categories card shows. Null or absent means all current ones. */
  catsShown?: string[] | null;
  /** "api" for a portfolio that follows a linked account, "sum" for a combined portfolio, absent for any other. */
  pfKind?: 'api' | 'sum';
  /**
   * The app version that last searched the portfolio history in the app's build for older days to import. Each version
   * searches only once.
   */
  preloadSeen?: string;

  // Flags of one-time migrations that have run
  fxBestOffered?: boolean;
  quotes115?: boolean;
  quotes360?: boolean;
  m180time?: boolean;
  m180bot?: boolean;
  m181t?: boolean;
}

/** The names of the settings that can hold any text, in contrast to those with a few fixed values. */
export type TextSettingName = {
  [Key in keyof Settings]-?: string extends Settings[Key] ? Key : never;
}[keyof Settings];
