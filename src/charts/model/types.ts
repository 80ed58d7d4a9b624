/** What a chart is given, what it remembers, and what it offers to the layers that others paint on it. */
import type { Markup } from '../../foundation/text/markup';
import type { ScaleMode } from './value-scale';

/** A place on the canvas in CSS pixels, from its top left. */
export interface Point {
  x: number;
  y: number;
}

export interface Candle {
  /** When it opened. */
  t: number;
  o: number;
  h: number;
  l: number;
  c: number;
  /** The volume, where the source tells it. */
  v?: number | null;
  /** Of a portfolio: the money that came since the candle before, which is no change of its value. */
  flow?: number;
}

/** A bar of a bar chart, or a point of a line. Null is missing: neither drawn nor counted in a range. */
export interface Value {
  t: number;
  v: number | null;
  /** Of mirrored bars: the size of a second one, which hangs under zero. */
  under?: number;
}

export type ChartPoint = Candle | Value;
/** With `like`, a difference is written with the decimals of that price. */
export type ValueFormatter = (value: number, like?: number) => string;

export interface ChartLineSeries {
  name: string;
  color: string;
  /** At the times of the chart's first series, index by index. */
  points: Value[];
  width?: number;
  /** A gradient under the line. */
  area?: boolean;
  fmt?: ValueFormatter;
}

/** A dashed level with a tag. */
export interface ReferenceLine {
  v: number | null;
  color: string;
  label?: string | ((last: number | null) => string);
  /** No tag while the line is in view. */
  noLabel?: boolean;
  /** The scale makes room for it even far from the values shown. */
  focus?: boolean;
}

export type MarkSide = 'buy' | 'sell' | 'in' | 'out';

/** A trade of the diary on its candle. */
export interface TradeMark {
  t: number;
  side: MarkSide;
  price?: number | null;
  /** The operation that it comes from. */
  op?: string;
  text?: string;
}

/** Kept by reference and read afresh in every frame: a host may change `refLines` and `marks` and then call `draw`. */
export interface ChartData<P extends ChartPoint = Candle> {
  /** Of a price chart and a bar chart, oldest first. */
  points?: P[];
  /** What it says without them; else that this period has none. */
  nothing?: string | undefined;
  /** Of a chart of lines. */
  series?: ChartLineSeries[];
  mode?: ScaleMode;
  /** A chart of lines shows the level of 0. */
  zero?: boolean;
  /** The scale never leaves them. */
  bounds?: readonly [lowest: number, highest: number];
  refLines?: (ReferenceLine | null)[];
  marks?: TradeMark[];
  /** The scale shows whole prices, without K and M. */
  priceAxis?: boolean;
  /** False: no line and no tag at the last value. */
  lastBadge?: boolean;
  /** The length of a bar; without one, what lies between two on average. */
  tfMs?: number | null;
  /** The crosshair tells the clock, and the seconds. */
  intraday?: boolean;
  seconds?: boolean;
  fmt?: ValueFormatter;
  /** Writes the scale in a unit of the host's own. */
  scaleFmt?: ValueFormatter;
  /** While no bar is touched, the chart's own legend tells of the last one up to this moment, not of the newest. */
  legendAt?: number | null;
  /** The last bar is yet to come: while no bar is touched, a line that ends before it tells of its own last one. */
  forecast?: boolean;
  /** Of a replay: the candle that is still forming and so has no events yet, and until when events are to be loaded. */
  playback?: { forming: number | null; until: number };
  /** A bar chart's name in the legend, and whether its value there takes the colour of its sign. */
  label?: string;
  signed?: boolean;
  /** Bars stand on both sides of zero, which lies in the middle. */
  mirrored?: boolean;
}

export type ChartKind = 'price' | 'bars' | 'lines';
export type PriceType = 'candles' | 'line';

/** Kept by reference, and each is read when it is needed: a host may change them while the chart lives. */
export interface ChartOptions<P extends ChartPoint = Candle> {
  kind?: ChartKind;
  type?: PriceType;
  /** The chart has the screen to itself: a finger never scrolls the page. */
  fullscreen?: boolean;
  /** The whole legend line, in place of the chart's own. */
  legend?(index: number, point: P, data: ChartData<P>, chart: Chart<P>): Markup;
  /** Asked when the view nears the oldest point. */
  onNeedOlder?(first: P | undefined): P[] | null | undefined | Promise<P[] | null | undefined>;
  /** The least time between two paints for live values. */
  liveMs?: number;
  /** A press of the right button that no drawing took; true when it was answered. */
  onMenu?: ((point: Point, event: MouseEvent) => boolean) | null;
}

/** What `set` shows of new data; without any, the newest bars. */
export interface ViewOptions {
  /** The same moments stay in view. */
  keepView?: boolean;
  fitAll?: boolean;
  range?: { from: number; to?: number | null } | null;
}

export interface Viewport {
  /** The fractional index of the bar whose slot ends at the plot's right edge. */
  right: number;
  /** How many slots the plot is wide. */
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

/** The geometry of a frame, in CSS pixels; `lo` and `hi` are the values at the price plot's lower and upper edge. */
export interface ChartLayout extends ValueRange {
  /** Left of the plot, the scale of values, the legend line, the time axis. */
  padL: number;
  padR: number;
  padT: number;
  padB: number;
  /** The room of one bar. */
  slot: number;
  /** How many points there are. */
  n: number;
  plotW: number;
  plotH: number;
  /** The indicator panes under the price plot. */
  paneH: number;
  /** The middle of a bar; the index may be fractional. */
  X(index: number): number;
  Y(value: number): number;
  w: number;
  h: number;
  /** From one tick of the scale to the next. */
  step: number;
}

/** The colours of the look on screen. */
export interface ChartColours {
  /** Rising and falling. */
  readonly pos: string;
  readonly neg: string;
  readonly accent: string;
  readonly grid: string;
  /** Texts of the scales. */
  readonly axis: string;
  readonly text: string;
  /** The crosshair's lines, and the ground of its tags. */
  readonly cross: string;
  readonly crossBg: string;
  /** Texts on the rising and the falling colour, and on the crosshair's tags. */
  readonly onPos: string;
  readonly onNeg: string;
  readonly crossText: string;
  /** Outlines of dots. */
  readonly bg: string;
  /** Only a look printed in one ink has these: a lone line, what was warm in it, the edge of candles. */
  readonly ink: string;
  readonly inkGold: string;
  readonly edge: string;
}

/** Paints the bars `i0` to `i1`: those in view and one more on each side. */
export type LayerPainter = (
  ctx: CanvasRenderingContext2D,
  layout: ChartLayout,
  points: Candle[],
  i0: number,
  i1: number,
) => void;

/**
 * All that a price chart knows of its kit of indicators and drawings. A missing hook counts as not handled.
 *
 * A frame in which only the crosshair moved takes the picture under it from a copy: it calls `frameStart`,
 * `eventLegend`, `syncPaneControls`, `syncStudies` and `paneCross`, and none of the hooks that paint. So whatever
 * changes the kit's picture (a hover too) asks for it with `draw` or `render` of the chart.
 */
export interface ChartKitHooks {
  // A frame, in this order.
  frameStart?(): void;
  /** Follows the bar's prices in the legend line. */
  eventLegend?(focus: number, points: Candle[]): Markup;
  /** The share of the price plot that the volume at its bottom takes. */
  bottomShare?(): number;
  paneHeight?(h: number, padT: number, padB: number): number;
  /** Under and over the candles, clipped to the price plot. */
  drawUnder?: LayerPainter;
  drawPrice?: LayerPainter;
  drawPanes?(...layer: [...Parameters<LayerPainter>, colours: ChartColours]): void;
  /** Null, and nothing else, while the chart has no points. */
  syncPaneControls?(layout: ChartLayout | null, points?: Candle[], focus?: number): void;
  syncStudies?(list: HTMLElement, focus: number, points: Candle[], padT: number): void;
  /** Tags on the scale of values; `label` writes a value as the scale does. Answers where their middles are. */
  drawAxis?(ctx: CanvasRenderingContext2D, layout: ChartLayout, label: ValueFormatter): number[];
  paneCross?(y: number): { id: string; v: number; text: string } | null;

  // The pointer.
  /** True: the press is the kit's, and its moves and its release follow. */
  onDown?(point: Point, how?: { touch?: boolean }): boolean;
  onMove?(point: Point): void;
  onUp?(point: Point): void;
  /** A second finger has turned the press into a pinch; a kit without this hook gets `onUp`. */
  onPinch?(point: Point): void;
  /** A finger's tap that nobody has taken. True: it has its answer. */
  onTap?(point: Point): boolean;
  /** A touch that the system took away; a kit without this hook gets `onUp`. */
  onCancel?(point: Point): void;
  /** Answers a cursor's name; null is a mouse that left. */
  onHover?(point: Point | null): string | null;
  onContext?(point: Point): boolean;
  onDbl?(point: Point): boolean;
  onDblStudy?(point: Point): boolean;
  scalePaneY?(y: number, delta: number, save: boolean): void;
  resetPaneScale?(y: number): void;
  savePaneLayout?(): void;
  /** While either is set, a double click is the drawing's. */
  readonly tool?: string | null;
  readonly draft?: object | null;

  destroy?(): void;
}

/** One canvas chart in its host element. `P` is `Candle` on a price chart and `Value` on the others. */
export interface Chart<P extends ChartPoint = Candle> {
  readonly el: HTMLElement;
  readonly canvas: HTMLCanvasElement;
  readonly legend: HTMLElement;
  readonly opts: ChartOptions<P>;
  readonly kind: ChartKind;
  readonly type: PriceType;
  readonly data: ChartData<P> | null;
  /** A host may change it and then call `draw`. */
  vp: Viewport | null;
  /** Null while the scale follows the values in view. */
  yManual: ValueRange | null;
  cross: CrosshairPosition | null;
  measure: { i1: number; i2: number } | null;
  /** A bar is being asked for; `i` is the one under the pointer. */
  picking: { cb: (index: number) => void; i: number | null } | null;
  /** Of the last frame; null after one without points. */
  layout: ChartLayout | null;
  /** There is no older history to ask for. */
  exhausted: boolean;
  readonly loadingOlder: boolean;
  readonly dead: boolean;
  kit?: ChartKitHooks | null;
  /** Called after every frame, for what others lay over the chart. */
  onFrame?: (() => void) | null;
  frameHooks?: (() => void)[];

  /** A live value changes this very list; new data and older history bring another. */
  points(): P[];
  set(data: ChartData<P>, view?: ViewOptions): void;
  setType(type: PriceType): void;
  setLoading(on: boolean): void;
  /** Replaces the last bar, or follows it with a new one. */
  updateLast(point: P | null | undefined): void;
  /** Forgets so many of the oldest points; the same bars stay in view. */
  dropOldest(count: number): void;
  /** Paints on the next animation frame, once however often it is asked. */
  draw(): void;
  /** The same, but no more often than live values may. */
  liveDraw(): void;
  /** Paints now. */
  render(): void;
  /** The newest bars on the automatic scale. */
  reset(): void;
  scrollToEnd(animate?: boolean): void;
  checkOlder(): void;
  /** The bar under a place; it may lie outside the data, and is −1 before the first frame. */
  indexAt(x: number): number;
  /** The next tap or click on the plot names a bar. */
  pickBar(cb: (index: number) => void): void;
  cancelPick(): void;
  destroy(): void;
}
