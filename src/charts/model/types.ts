/**
 * TypeScript types for charts: their data, options and state, and the hooks with which indicators and drawings paint on
 * them.
 */
import type { Markup } from '../../foundation/text/markup';
import type { ScaleMode } from './price-scale';

/** A position on the canvas in CSS pixels, from its top left corner. */
export interface Point {
  x: number;
  y: number;
}

export interface Candle {
  /** The open time of the candle in milliseconds since 1970. */
  t: number;
  o: number;
  h: number;
  l: number;
  c: number;
  /** The volume, if the data source provides it. */
  v?: number | null;
  /**
   * Only in candles of a portfolio: the money that was paid in since the candle before, less the money that was paid
   * out. It isn't a gain or loss.
   */
  flow?: number;
}

/**
 * A bar of a bar chart or a point of a line. If its value `v` is null, the bar is left out, or the line goes straight
 * from the point before to the point after.
 */
export interface ValuePoint {
  t: number;
  v: number | null;
  /** In a mirrored bar chart, the length of the second bar, which is painted below zero. */
  under?: number;
}

export type ChartPoint = Candle | ValuePoint;
/** Formats a value. If the price `like` is given, the text has as many decimals as that price. */
export type ValueFormatter = (value: number, like?: number) => string;

export interface ChartLineSeries {
  name: string;
  color: string;
  /** The points of the line. They must have the same times and indexes as the points of the chart's first line. */
  points: ValuePoint[];
  width?: number;
  /** Whether the area under the line is filled with a gradient. */
  area?: boolean;
  fmt?: ValueFormatter;
}

/** A dashed horizontal line with a label, such as an alert's price. */
export interface ReferenceLine {
  v: number | null;
  color: string;
  label?: string | ((last: number | null) => string);
  /**
   * Hides the line's text label while the line is in view. If the line is out of view, a label at the plot's edge is
   * still shown.
   */
  noLabel?: boolean;
  /**
   * Whether the price scale is extended to show a reference line that is farther from the other values than usual: down
   * to a third of the lowest value and up to three times the highest one.
   */
  focus?: boolean;
}

export type MarkSide = 'buy' | 'sell' | 'in' | 'out';

/** A trade, deposit or withdrawal of the diary that is marked on its candle. */
export interface TradeMark {
  t: number;
  /** The operation's day in the diary. Daily and longer candles of markets are found by it. */
  d?: string;
  side: MarkSide;
  price?: number | null;
  /** The id of the operation in the diary. */
  op?: string;
  text?: string;
}

/**
 * The data of a chart. The chart keeps this object and reads it in every frame. The caller can therefore change
 * `refLines` and `marks`, but must then call `draw`.
 */
export interface ChartData<P extends ChartPoint = Candle> {
  /** The points of a price chart or a bar chart, the oldest first. */
  points?: P[];
  /** The text that is shown if there are no points. */
  nothing?: string | undefined;
  /** The lines of a line chart. The points of all lines must have the same times. */
  series?: ChartLineSeries[];
  mode?: ScaleMode;
  /** Whether the automatic scale of a line chart includes zero, where a thin line is then painted. */
  zero?: boolean;
  /** The lowest and the highest value that the scale can show. */
  bounds?: readonly [lowest: number, highest: number];
  refLines?: (ReferenceLine | null)[];
  marks?: TradeMark[];
  /** Whether the scale shows full prices, without the suffixes K and M. */
  priceAxis?: boolean;
  /** False removes the line and the label at the last value. */
  lastBadge?: boolean;
  /** The length of a bar in milliseconds. By default it is the average time between two points. */
  tfMs?: number | null;
  /** The id of the exchange whose prices are shown, if the user has chosen one. */
  exchange?: string | undefined;
  /** Whether the crosshair's label includes the time of day. */
  intraday?: boolean;
  /** Whether the time of day in the crosshair's label includes seconds. */
  seconds?: boolean;
  fmt?: ValueFormatter;
  /** Formats the values on the scale, for charts with a unit of their own. */
  scaleFmt?: ValueFormatter;
  /** While the crosshair is hidden, the legend shows the last bar up to this moment instead of the newest one. */
  legendAt?: number | null;
  /**
   * Whether the last bar is a forecast. While the crosshair is hidden, the legend then shows each line's last known
   * value.
   */
  forecast?: boolean;
  /**
   * Set only during a replay. `forming` is the open time of the candle that isn't complete yet; its large trades and
   * liquidations aren't shown. `until` is the time up to which large trades and liquidations are loaded.
   */
  playback?: { forming: number | null; until: number };
  /** The name of a bar chart's values in the legend. */
  label?: string;
  /**
   * Whether the sign of a bar chart's values matters, as for income. The legend then colours the values by their sign.
   * The measuring tool also shows their sum, unless they are percentages.
   */
  signed?: boolean;
  /** Whether bars are painted above and below zero, with zero in the middle of the scale. */
  mirrored?: boolean;
}

export type ChartKind = 'price' | 'bars' | 'lines';
export type PriceChartType = 'candles' | 'line';

/**
 * The options of a chart. `kind`, `type` and `fullscreen` are used when the chart is created, so they shouldn't be
 * changed later. The caller can change the others at any time, because the chart reads them whenever it needs them.
 */
export interface ChartOptions<P extends ChartPoint = Candle> {
  kind?: ChartKind;
  type?: PriceChartType;
  /** Whether the chart fills the screen or is part of the workspace, where touch gestures never scroll the page. */
  fullscreen?: boolean;
  /** Renders the legend instead of the chart's default one. */
  legend?(index: number, point: P, data: ChartData<P>, chart: Chart<P>): Markup;
  /**
   * Loads older points. Called when the view gets near the oldest point. After an empty result, this function isn't
   * called again until new data are set or the oldest points are removed. After a failure, it is called again when the
   * chart is moved some seconds later.
   */
  onNeedOlder?(first: P | undefined): P[] | null | undefined | Promise<P[] | null | undefined>;
  /** The shortest time between two paints for live prices, in milliseconds. */
  liveMs?: number;
  /** Called on a right click that no drawing has used. Returns true if the browser's own menu shouldn't open. */
  onMenu?: ((point: Point, event: MouseEvent) => boolean) | null;
}

/** What is in view after new data are set; by default the newest bars. */
export interface ViewOptions {
  /**
   * Whether the times in view stay the same when new data are set. If the newest bar was in view, the chart shows the
   * new newest bar.
   */
  keepView?: boolean;
  /** Whether all bars are in view after new data are set. */
  fitAll?: boolean;
  range?: { from: number; to?: number | null } | null;
}

export interface Viewport {
  /** The index of the last bar that is completely in view, plus the visible fraction of the bar after it. */
  right: number;
  /** The number of bars that fit into the plot. */
  bars: number;
}

export interface ValueRange {
  lo: number;
  hi: number;
}

export interface CrosshairPosition {
  i: number;
  y: number | null;
}

/**
 * The geometry of a frame in CSS pixels. `lo` and `hi` are the values at the lower and upper edge of the price plot.
 */
export interface ChartLayout extends ValueRange {
  /** The space to the left of the plot. */
  padL: number;
  /** The space to the right of the plot, for the price scale. */
  padR: number;
  /** The space above the plot, for the legend. */
  padT: number;
  /** The space at the bottom of the chart, for the time axis. */
  padB: number;
  /** The distance between the centres of two neighbouring bars. */
  slot: number;
  /** The number of points of the chart, including those out of view. */
  n: number;
  plotW: number;
  plotH: number;
  /** The total height of the indicator panes under the price plot. */
  paneH: number;
  /** Returns the horizontal centre of a bar. The index can be fractional. */
  X(index: number): number;
  Y(value: number): number;
  w: number;
  h: number;
  /** The difference between two ticks of the price scale. */
  step: number;
}

/** The colours of the current theme. */
export interface ChartColours {
  /** The colour of rising prices. */
  readonly pos: string;
  /** The colour of falling prices. */
  readonly neg: string;
  readonly accent: string;
  readonly grid: string;
  /** The colour of the scales' texts. */
  readonly axis: string;
  readonly text: string;
  /** The colour of the crosshair's lines. */
  readonly cross: string;
  /** The background colour of the crosshair's labels. */
  readonly crossBg: string;
  /** The colour of texts on a background in the colour of rising prices. */
  readonly onPos: string;
  /** The colour of texts on a background in the colour of falling prices. */
  readonly onNeg: string;
  /** The colour of the texts in the crosshair's labels. */
  readonly crossText: string;
  /** The colour of the chart's background. Dots on the chart have an outline in this colour. */
  readonly bg: string;
  /**
   * In themes that look like printed paper, the default colour of the line in a chart with a single line. Empty in all
   * other themes.
   */
  readonly ink: string;
  /**
   * In themes that look like printed paper, the colour that is used instead of orange and yellow. Empty in all other
   * themes.
   */
  readonly inkGold: string;
  /** The colour of the candles' outlines in themes that look like printed paper. Empty in all other themes. */
  readonly edge: string;
}

/**
 * Paints one layer of a price chart, such as its indicators, for the bars from `i0` to `i1`. These are the bars in view
 * and a few beside them.
 */
export type LayerPainter = (
  ctx: CanvasRenderingContext2D,
  layout: ChartLayout,
  points: Candle[],
  i0: number,
  i1: number,
) => void;

/**
 * The hooks through which a price chart calls the code of its indicators and drawings. All are optional.
 *
 * If only the crosshair has moved, the chart reuses its last picture and calls only `frameStart`, `eventLegend`,
 * `syncPaneControls`, `syncStudies` and `paneCross`. To show any other change, the code of the indicators and drawings
 * must call the chart's `draw` or `render`.
 */
export interface StudyAndDrawingHooks {
  // These hooks are called while a frame is painted.
  frameStart?(): void;
  /** Returns the large trades and liquidations of a bar, which the legend shows after its prices. */
  eventLegend?(focus: number, points: Candle[]): Markup;
  /** Returns the fraction of the price plot's height that the volume at its bottom takes. */
  bottomShare?(): number;
  paneHeight?(h: number, padT: number, padB: number): number;
  /** Paints under the candles, clipped to the price plot. */
  drawUnder?: LayerPainter;
  /** Paints over the candles, clipped to the price plot. */
  drawPrice?: LayerPainter;
  drawPanes?(...layer: [...Parameters<LayerPainter>, colours: ChartColours]): void;
  /** Updates the headers and borders of the panes. The layout is null while the chart has no points. */
  syncPaneControls?(layout: ChartLayout | null, points?: Candle[], focus?: number): void;
  syncStudies?(list: HTMLElement, focus: number, points: Candle[], padT: number): void;
  /**
   * Paints labels on the price scale and returns their vertical centres. `formatValue` formats a value like the scale.
   */
  drawAxis?(ctx: CanvasRenderingContext2D, layout: ChartLayout, formatValue: ValueFormatter): number[];
  paneCross?(y: number): { id: string; v: number; text: string } | null;

  // These hooks are for mouse and touch input.
  /**
   * Called when a mouse button or finger is pressed on the chart. Returns true if a drawing or a drawing tool uses this
   * press. `onMove` and `onUp` are then called for it, too.
   */
  onDown?(point: Point, how?: { touch?: boolean }): boolean;
  onMove?(point: Point): void;
  onUp?(point: Point): void;
  /**
   * Called when a second finger touches the chart during a press that a drawing or drawing tool uses. If this hook is
   * missing, `onUp` is called instead.
   */
  onPinch?(point: Point): void;
  /**
   * Called for a tap on a touch screen, unless `onDown` has already used the touch. Returns true if the chart should
   * ignore the tap.
   */
  onTap?(point: Point): boolean;
  /**
   * Called when the system ends a touch that a drawing or drawing tool uses, before the user has lifted the finger. If
   * this hook is missing, `onUp` is called instead.
   */
  onCancel?(point: Point): void;
  /**
   * Returns the name of a CSS cursor, or null for the chart's default cursor. `point` is null when the mouse has left
   * the chart.
   */
  onHover?(point: Point | null): string | null;
  onContext?(point: Point): boolean;
  onDbl?(point: Point): boolean;
  onDblStudy?(point: Point): boolean;
  scalePaneY?(y: number, delta: number, save: boolean): void;
  resetPaneScale?(y: number): void;
  savePaneLayout?(): void;
  /** The active drawing tool. While there is one, a double click doesn't reset the chart. */
  readonly tool?: string | null;
  /** The unfinished drawing. While there is one, a double click doesn't reset the chart. */
  readonly draft?: object | null;

  destroy?(): void;
}

/** A chart on a canvas. `P` is `Candle` for a price chart and `ValuePoint` for bar and line charts. */
export interface Chart<P extends ChartPoint = Candle> {
  readonly el: HTMLElement;
  readonly canvas: HTMLCanvasElement;
  readonly legend: HTMLElement;
  readonly opts: ChartOptions<P>;
  readonly kind: ChartKind;
  readonly type: PriceChartType;
  readonly data: ChartData<P> | null;
  /** The bars in view. The caller can change them, but must then call `draw`. */
  vp: Viewport | null;
  /** The range of the price scale that the user has set, or null while the scale adjusts to the visible values. */
  yManual: ValueRange | null;
  cross: CrosshairPosition | null;
  measure: { i1: number; i2: number } | null;
  /** Set while the user is asked to pick a bar; `i` is the index of the bar under the pointer. */
  picking: { cb: (index: number) => void; i: number | null } | null;
  /** The layout of the last frame, or null before the first frame and while the chart has no points. */
  layout: ChartLayout | null;
  /**
   * Whether the last request for older points returned none or failed. No more are then requested until new data are
   * set or the oldest points are removed, or until the chart is moved some seconds after a failure.
   */
  exhausted: boolean;
  readonly loadingOlder: boolean;
  readonly dead: boolean;
  kit?: StudyAndDrawingHooks | null;
  /** Called after each frame, for elements that are placed over the chart. */
  onFrame?: (() => void) | null;
  frameHooks?: (() => void)[];

  /** Returns the points. Live prices modify this list; new data and older history replace it. */
  points(): P[];
  set(data: ChartData<P>, view?: ViewOptions): void;
  setType(type: PriceChartType): void;
  setLoading(on: boolean): void;
  /**
   * Replaces the last bar if the time is the same, and adds the bar if it is newer. An older bar is ignored, and so is
   * every bar while the chart has no points.
   */
  updateLast(point: P | null | undefined): void;
  /** Removes the oldest points. The bars in view stay the same. */
  dropOldest(count: number): void;
  /** Paints the chart in the next animation frame, only once even after several calls. */
  draw(): void;
  /** Paints the chart after a change of live prices, but at most once every `liveMs` milliseconds. */
  liveDraw(): void;
  /** Paints the chart immediately instead of in the next animation frame. */
  render(): void;
  /** Shows the newest bars with automatic scaling. */
  reset(): void;
  scrollToEnd(animate?: boolean): void;
  checkOlder(): void;
  /**
   * Returns the index of the bar at a horizontal position. The index can be outside the data, and is −1 before the
   * first frame.
   */
  indexAt(x: number): number;
  /** Lets the user pick a bar with the next click on the plot. */
  pickBar(cb: (index: number) => void): void;
  cancelPick(): void;
  destroy(): void;
}
