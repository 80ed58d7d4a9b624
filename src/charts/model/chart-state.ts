/** The state of a chart without its canvas: the data, the bars in view, and how both change. */
import { clamp } from '../../foundation/helpers';
import { isOlderThan } from '../../foundation/time/age';
import { SECOND } from '../../foundation/time/durations';
import { type Measurement, measureBetweenBars } from './measurement';
import { findLastPointIndexUpTo, type PlotData } from './points';
import type {
  Chart,
  ChartData,
  ChartKind,
  ChartOptions,
  ChartPoint,
  CrosshairPosition,
  StudyAndDrawingHooks,
  ChartLayout,
  PriceChartType,
  ValueRange,
  ViewOptions,
  Viewport,
} from './types';
import {
  isNewestBarInView,
  getDefaultBarCount,
  getRightEdgeForNewestBar,
  getMaxCandleCount,
  getViewportForTimeRange,
} from './viewport';

/** Older history is requested when no more than this number of bars are loaded to the left of the visible ones. */
const LOAD_OLDER_MARGIN = 12;
/** After a failed request for older history, moving the chart requests it again no sooner than this. */
const OLDER_RETRY_DELAY = 10 * SECOND;

export abstract class ChartState<P extends ChartPoint = ChartPoint> {
  readonly kind: ChartKind;
  type: PriceChartType;
  data: ChartData<P> | null = null;
  vp: Viewport | null = null;
  yManual: ValueRange | null = null;
  cross: CrosshairPosition | null = null;
  measure: Chart['measure'] = null;
  picking: Chart['picking'] = null;
  /** The fractional index of the bar in the middle between the two fingers when a pinch begins. */
  pinchedBarIndex = 0;
  layout: ChartLayout | null = null;
  kit?: StudyAndDrawingHooks | null;
  exhausted = false;
  dead = false;
  /** The current request for older history. The result of any other request is ignored. */
  private olderRequest: object | null = null;
  /** When the latest request for older history failed, or null if it has succeeded. */
  private olderFailedAt: number | null = null;

  constructor(readonly opts: ChartOptions<P>) {
    this.kind = opts.kind ?? 'price';
    this.type = opts.type ?? 'candles';
  }

  abstract draw(): void;
  abstract liveDraw(): void;
  protected abstract width(): number;
  protected abstract updatePlaceholder(): void;

  get loadingOlder(): boolean {
    return this.olderRequest !== null;
  }

  points(): P[] {
    const points = this.kind === 'lines' ? (this.data?.series?.[0]?.points as P[] | undefined) : this.data?.points;
    return points ?? [];
  }

  getPlotData(): PlotData {
    const data = this.data ?? {};
    const shape = this.kind === 'price' ? this.type : this.kind;
    return { data, shape, points: this.points(), series: this.data?.series ?? [] } as PlotData;
  }

  defaultBars(n: number): number {
    return getDefaultBarCount(n, this.width());
  }

  getDefaultViewport(): Viewport {
    const n = this.points().length;
    return { right: getRightEdgeForNewestBar(n), bars: this.defaultBars(n) };
  }

  measureInfo(): Measurement | null {
    return this.measure && measureBetweenBars(this.getPlotData(), this.measure.i1, this.measure.i2);
  }

  set(data: ChartData<P>, { keepView, fitAll, range }: ViewOptions = {}): void {
    const before = this.points();
    this.data = data;
    this.exhausted = false;
    this.setOlderRequest(null);
    const points = this.points();
    if (!keepView) this.measure = null;
    if (keepView && this.vp && before.length > 0) this.keepView(this.vp, before);
    else {
      this.yManual = this.cross = null;
      this.vp = this.getInitialViewport(points, { fitAll, range });
    }
    this.draw();
    this.checkOlder();
  }

  /**
   * Returns which bars are in view when new data are shown. The element's width is read only if it is needed, because
   * reading it may make the browser compute the page's layout.
   */
  private getInitialViewport(points: readonly P[], { fitAll, range }: ViewOptions): Viewport {
    if (range && points.length > 0)
      return getViewportForTimeRange(points, range, this.kind === 'price' ? getMaxCandleCount(this.width()) : Infinity);
    return fitAll
      ? { right: getRightEdgeForNewestBar(points.length), bars: points.length + 3 }
      : this.getDefaultViewport();
  }

  /** Keeps the same times in view after new data. A view that showed the newest bar continues to show it. */
  private keepView(vp: Viewport, before: readonly P[]): void {
    const points = this.points();
    const following = isNewestBarInView(vp, before.length) ? vp.right + points.length - before.length : null;
    const anchor = clamp(Math.round(vp.right), 0, before.length - 1);
    this.shiftBarIndexes(findLastPointIndexUpTo(points, before[anchor]?.t ?? 0) - anchor);
    vp.right = following ?? vp.right;
  }

  /** Adjusts all stored bar indexes after bars were added or removed at the beginning. */
  private shiftBarIndexes(by: number): void {
    if (this.vp) this.vp.right += by;
    if (this.cross) this.cross.i += by;
    if (this.measure) this.measure = { i1: this.measure.i1 + by, i2: this.measure.i2 + by };
    if (this.picking?.i != null) this.picking.i += by;
    this.pinchedBarIndex += by;
  }

  private replacePoints(points: P[]): void {
    if (!this.data?.points) return;
    this.shiftBarIndexes(points.length - this.data.points.length);
    this.data.points = points;
    this.draw();
  }

  dropOldest(count: number): void {
    this.setOlderRequest(null);
    this.exhausted = false;
    this.replacePoints(this.points().slice(count));
  }

  setType(type: PriceChartType): void {
    this.type = type;
    this.draw();
  }

  reset(): void {
    this.yManual = null;
    this.vp = this.getDefaultViewport();
    this.draw();
  }

  updateLast(point: P | null | undefined): void {
    const points = this.points();
    const last = points.at(-1);
    if (!point || !last) return;
    if (point.t === last.t)
      points[points.length - 1] = 'v' in last && !('v' in point) ? { ...point, v: last.v } : point;
    else if (point.t > last.t) {
      if (this.vp && isNewestBarInView(this.vp, points.length)) this.vp.right += 1;
      points.push(point);
    }
    this.liveDraw();
  }

  checkOlder(): void {
    const { vp } = this;
    const isRetryDue = this.olderFailedAt !== null && isOlderThan(this.olderFailedAt, OLDER_RETRY_DELAY);
    if (this.exhausted && !isRetryDue) return;
    if (!this.opts.onNeedOlder || this.loadingOlder || this.dead || !vp) return;
    if (vp.right - vp.bars <= LOAD_OLDER_MARGIN) void this.loadOlder();
  }

  private setOlderRequest(request: object | null): void {
    this.olderRequest = request;
    this.updatePlaceholder();
  }

  private async loadOlder(): Promise<void> {
    const request = {};
    this.setOlderRequest(request);
    let loaded: P[] | null | undefined;
    let failedAt: number | null = null;
    try {
      loaded = await this.opts.onNeedOlder?.(this.points()[0]);
    } catch {
      failedAt = Date.now();
    }
    if (this.olderRequest !== request || this.dead) return;
    this.setOlderRequest(null);
    this.olderFailedAt = failedAt;
    const points = this.points();
    const older = loaded?.filter(({ t }) => t < (points[0]?.t ?? Infinity)) ?? [];
    this.exhausted = older.length === 0;
    if (!this.exhausted) this.replacePoints([...older, ...points]);
  }
}
