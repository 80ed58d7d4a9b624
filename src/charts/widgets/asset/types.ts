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
  PriceType,
  ReferenceLine,
} from '../../model/types';
import type { GetAveragePrice } from '../notes/find-assets';
import type { AssetChart } from './asset-chart';
import type { ChartPriceSource } from './price-source';

/** A paper account: the demo account or a replay's. */
export type TradeAccount = ReturnType<NonNullable<Namespace['paper']>['demo']>;

/** What a trading panel trades on. Each call asks anew: the account changes when a replay begins or ends. */
export interface TradeContext {
  account(): TradeAccount;
  key(): string;
  title(): string;
  price?(): number | null;
  /** False while prices have stopped: the last one is shown, but nobody may trade at it. */
  current?(): boolean;
  /** Whose price that is; empty where the chart draws the same one. */
  priceName?(): string;
  t?(): number;
  fmt?: ValueFormatter;
  /** After every change that the panel makes. */
  onChange?(): void;
}

/** Trading on a full-screen chart: its window, and the tags over the plot. */
export interface TradeLayer {
  /** Shows or hides the window. */
  ticket(on: boolean): void;
  on(): boolean;
  refresh(): void;
  /** Puts the window in its place again, right of so many pixels that something else covers. */
  seat(taken?: number): void;
  /** Something else floats over the chart, and the tags stand beside it. */
  cover(guest: { left: number; right: number; top: number; bottom: number } | null): void;
  /** Another account is traded now: what was prepared is dropped. */
  fresh(): void;
  destroy(): void;
}

export interface AssetChartOptions {
  /** Without one, the default exchange's pair `sym`. */
  inst?: Instrument;
  sym?: string;
  /** The diary's asset whose daily prices stand in when no source answers. */
  assetId?: string;
  title?: string;
  fmt?: ValueFormatter;
  tf?: string;
  type?: PriceType;
  /** Without one, that of the instrument's asset. */
  avg?: GetAveragePrice | null;
  /** The whole height, with indicators and drawings. */
  fullscreen?: boolean;
  tall?: boolean;
  /** No controls: the host has its own. */
  bare?: boolean;
  legend?: ChartOptions['legend'];
  /** TradingView's own chart isn't offered when no source answers. */
  noWidget?: boolean;
  /** A trade was made on the chart. */
  onTrade?(widget: AssetChart): void;
  /** The trading window asks for the account's panel, and for its deposit field; without these a sheet opens. */
  onTradeAccount?(widget: AssetChart): void;
  onTradeFund?(widget: AssetChart): void;
  /** The chart has turned to another timeframe, whoever had it turn. */
  onTf?(): void;
  /** A replay or the pick of its bar began or ended, its deposit changed, or it refused other candles. */
  onReplay?(widget: AssetChart): void;
  /** Whether the trading window stays when a replay ends. */
  trade?(): boolean;
}

/** History played again. While a chart has one, no live price reaches its candles. */
export interface Replay {
  /** The time of its trades: when the last bar shown opened. */
  readonly t: number;
  /** Exactly how far it has come; a load takes a stretch around that. */
  readonly moment: number;
  /** Of the candles shown: the chart's own may be another while those load. */
  readonly tf: ChartTimeframe;
  readonly acct: TradeAccount;
  /** The price to trade at. */
  price(): number | null;
  /** Gets what a load brings, in place of the chart: nothing after a failure. `loadedTo` is infinite for the present. */
  cut(candles: readonly Candle[], loadedTo: number): void;
  /** The line under the chart. */
  footText(): string;
}

/** Starts, steers and ends the replays of one chart. */
export interface ReplayPlayer {
  /** Asks for the bar to start after. */
  start(): void;
  at(moment: number, bars: readonly Candle[]): void;
  /** "pick", "cancel", "rand", "play", "step", "flat" or "exit". */
  action(name: string): void;
  exit(): void;
  refresh(): void;
}

/** What a higher floor adds to an asset chart, as demo trading does. */
export interface AssetChartExtension {
  /** They stand in the bar before the exchange's button, in the guests' order; the guest listens to the host for them. */
  buttons?: Markup;
  /** They follow the chart's own levels. */
  lines?(): ReferenceLine[];
  /** With every tick of the app. */
  onLive?(): void;
  /** Something is open or runs on the chart that a new one wouldn't have: its host keeps the chart while it is out of sight. */
  busy?(): boolean;
  /** What would end with the chart, in words for the question whether to close it. */
  loss?(): string | null;
  /** The chart is taken off the page for a while, and put back. */
  rest?(): void;
  wake?(): void;
  /** Before the chart goes. */
  destroy?(): void;
}

/** The widget, as its history and its live feeds see it. */
export interface AssetChartContext {
  readonly chart: Chart;
  readonly opts: AssetChartOptions;
  readonly source: ChartPriceSource;
  readonly fmt: ValueFormatter;
  readonly replay: Replay | null;
  refLines(): ReferenceLine[];
  marks(): TradeMark[];
  /** An indicator is shown that begins anew each day. */
  countsFromMidnight(): boolean;
  /** So many candles before the first one in sight go into the indicators that are shown. */
  reach(): number;
  /** Writes the line under the chart. */
  foot(text: string, offer?: 'offerWidget'): void;
  footSource(): void;
}
