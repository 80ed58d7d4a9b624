/** Types for the price chart of an asset: its options and extensions, demo trading, and replays of past prices. */
import type { Namespace } from '../../../foundation/qz';
import type { Markup } from '../../../foundation/text/markup';
import type { ChartTimeframe } from '../../../market/bars/timeframes';
import type { Instrument } from '../../../market/types';
import type {
  Candle,
  Chart,
  ChartOptions,
  ValueFormatter,
  TradeMark,
  PriceChartType,
  ReferenceLine,
} from '../../model/types';
import type { GetAveragePrice } from '../annotations/find-assets';
import type { AssetChart } from './asset-chart';
import type { ChartExchangeSelection } from './chart-price-source';

/** An account for demo trading: the user's demo account or that of a replay. */
export type TradeAccount = ReturnType<NonNullable<Namespace['paper']>['demo']>;

/**
 * What the trading panel needs to know about a chart. The values are read at each use, because the account changes when
 * a replay begins or ends.
 */
export interface TradeContext {
  account(): TradeAccount;
  key(): string;
  title(): string;
  price?(): number | null;
  /** Whether the price is current. If not, it is shown, but trading is disabled. */
  current?(): boolean;
  /**
   * Returns the name of the price that is used for trading, usually the average of all exchanges. The text is empty if
   * the chart shows that price anyway, and during a replay.
   */
  priceName?(): string;
  t?(): number;
  fmt?: ValueFormatter;
  /** Called after the trading panel has changed something, such as an order. */
  onChange?(): void;
}

/**
 * Demo trading on a chart that fills the screen or is part of the workspace: its window, and the labels of orders over
 * the plot.
 */
export interface TradeLayer {
  /** Shows or hides the trading window. */
  ticket(on: boolean): void;
  /** Whether the trading window is visible. */
  on(): boolean;
  refresh(): void;
  /**
   * Positions the trading window again. `taken` is the width in pixels that another element covers at the chart's left
   * edge.
   */
  seat(taken?: number): void;
  /**
   * Sets the area of the chart that another element covers, so that the labels of orders are placed beside this area.
   * Null means that no element covers the chart.
   */
  cover(guest: { left: number; right: number; top: number; bottom: number } | null): void;
  /**
   * Discards the order that the user is preparing. Called when trading continues in another account, for example in
   * that of a replay.
   */
  fresh(): void;
  destroy(): void;
}

export interface AssetChartOptions {
  /** The instrument. By default it is the pair `sym` on the default exchange. */
  inst?: Instrument;
  sym?: string;
  /** The id of the asset whose daily prices are shown when no data source is available. */
  assetId?: string;
  title?: string;
  fmt?: ValueFormatter;
  tf?: string;
  type?: PriceChartType;
  /** Returns the average purchase price. By default it is that of the instrument's asset. */
  avg?: GetAveragePrice | null;
  /**
   * Whether the chart has indicators, drawings and demo trading. True for charts that fill the screen and for those in
   * the workspace.
   */
  fullscreen?: boolean;
  tall?: boolean;
  /** Whether the chart has no controls, because its container has its own. */
  bare?: boolean;
  legend?: ChartOptions['legend'];
  /** Whether to hide the button that opens TradingView's own chart when no data source is available. */
  noWidget?: boolean;
  /**
   * Called after the user has changed an order or a position on the chart. Also called regularly while a replay plays
   * and when it pauses, because the value of the position changes.
   */
  onTrade?(widget: AssetChart): void;
  /** Called when the user opens the account from the trading window. By default a sheet opens. */
  onTradeAccount?(widget: AssetChart): void;
  /** Called when the user wants to trade before setting a deposit. By default the sheet of the account opens. */
  onTradeFund?(widget: AssetChart): void;
  /** Called when the chart shows another timeframe. */
  onTf?(): void;
  /**
   * Called when a replay or the choice of its first candle begins or ends, when the deposit of the replay's account
   * changes, and when a replay can't switch to another timeframe or exchange.
   */
  onReplay?(widget: AssetChart): void;
  /** Whether the trading window stays open after a replay. */
  trade?(): boolean;
}

/** A replay of past prices. While a chart has one, it ignores live prices. */
export interface Replay {
  /**
   * The open time of the newest candle that the replay has reached. Orders that the user places during the replay get
   * this time.
   */
  readonly t: number;
  /**
   * The exact time that the replay has reached. When the user changes the timeframe, the candles around this time are
   * loaded.
   */
  readonly moment: number;
  /**
   * The timeframe of the visible candles. The chart may already have another timeframe, whose candles are still
   * loading.
   */
  readonly tf: ChartTimeframe;
  readonly acct: TradeAccount;
  /** Returns the price that the replay has reached. */
  price(): number | null;
  /**
   * Called after the chart has loaded candles. The replay then decides which of them the chart shows. `candles` is
   * empty after a failure or an incomplete response. Otherwise `loadedTo` is the end of the loaded time range, or
   * infinite if this range reaches the present.
   */
  cut(candles: readonly Candle[], loadedTo: number): void;
  /** Returns the text that is shown below the chart. */
  footText(): string;
}

/** Starts, controls and ends the replays of one chart. */
export interface ReplayPlayer {
  /** Asks the user to pick the candle after which the replay starts. */
  start(): void;
  at(moment: number, bars: readonly Candle[]): void;
  /**
   * Runs the action of a button: "pick" (choose the first candle), "cancel" (end this choice), "rand" (start at a
   * random candle), "play" (play or pause), "step" (finish one candle), "flat" (close the position) or "exit".
   */
  action(name: string): void;
  exit(): void;
  refresh(): void;
}

/** A feature that other modules add to an asset chart, such as demo trading. */
export interface AssetChartExtension {
  /** The markup of buttons that are added to the chart's controls. The extension itself reacts to clicks on them. */
  buttons?: Markup;
  /** Returns horizontal lines that are added to those of the chart. */
  lines?(): ReferenceLine[];
  /** Called at each update of live prices. */
  onLive?(): void;
  /**
   * Whether something is open or running that would be lost with the chart. The chart is then kept while it is out of
   * sight.
   */
  busy?(): boolean;
  /** Returns what would be lost if the chart were closed, as text for the confirmation. */
  loss?(): string | null;
  /** Called when the chart is taken off the page for a while. */
  rest?(): void;
  /** Called when the chart is put back on the page. */
  wake?(): void;
  /** Called before the chart is destroyed. */
  destroy?(): void;
}

/** The members of an asset chart that its candle history and live prices use. */
export interface AssetChartContext {
  readonly chart: Chart;
  readonly opts: AssetChartOptions;
  readonly source: ChartExchangeSelection;
  readonly fmt: ValueFormatter;
  readonly replay: Replay | null;
  refLines(): ReferenceLine[];
  marks(): TradeMark[];
  /** Whether an indicator is enabled that starts at midnight and so needs whole days. */
  countsFromMidnight(): boolean;
  /** Returns how many candles before the first visible candle the indicators need for their calculations. */
  reach(): number;
  /**
   * Writes the text below the chart. With `offer`, the text ends with a button that opens TradingView's own chart, if
   * TradingView provides the instrument's prices.
   */
  foot(text: string, offer?: 'offerWidget'): void;
  footSource(): void;
}
