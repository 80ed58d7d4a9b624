/** A chart on a canvas. It connects the data with painting and with mouse and touch input, and schedules the frames. */
import { T } from '../foundation/i18n';
import type { Markup } from '../foundation/text/markup';
import { setText } from '../foundation/ui/elements';
import { bindMouseInput } from './input/mouse-input';
import { InteractiveChart } from './input/interactive-chart';
import { bindTouchInput } from './input/touch-input';
import { renderBarLegend } from './model/legend';
import type { Chart, ChartData, ChartOptions, ChartPoint, ValuePoint, ViewOptions } from './model/types';
import { getChartColors } from './paint/theme-colours';
import { ChartElements, setVisible } from './paint/chart-elements';
import { runOrLogErrorOnce } from './paint/paint-frame';
import { adaptLineColorToTheme } from './paint/monochrome';
import { ChartPainter } from './paint/chart-painter';
import './chart.css';

/**
 * The shortest time between two paints for live prices, in milliseconds, unless the chart's `liveMs` option sets
 * another.
 */
const LIVE_PAINT_INTERVAL_MS = 120;
/** The width in pixels that a chart assumes while its element has no layout yet. */
const FALLBACK_WIDTH = 360;

export class CanvasChart<P extends ChartPoint> extends InteractiveChart<P> implements Chart<P> {
  readonly canvas: HTMLCanvasElement;
  readonly legend: HTMLElement;
  onFrame: (() => void) | null = null;
  frameHooks: (() => void)[] = [];
  /** Whether a frame is requested and not painted yet. */
  dirty = false;

  private readonly elements: ChartElements;
  private readonly painter: ChartPainter;
  private readonly abortController = new AbortController();
  private readonly resizeObserver: ResizeObserver;
  /**
   * The element's size, or null if it must be read again. The size is cached, because reading it makes the browser
   * compute the page's layout.
   */
  private size: readonly [w: number, h: number] | null = null;
  private loading = false;
  private frameRequest = 0;
  private liveTimer: ReturnType<typeof setTimeout> | undefined;
  private livePaintedAt = -Infinity;

  constructor(
    readonly el: HTMLElement,
    opts: ChartOptions<P> = {},
  ) {
    super(opts);
    el.classList.add('chart');
    el.classList.toggle('chart-fs', Boolean(opts.fullscreen));
    this.elements = new ChartElements(el);
    this.canvas = this.elements.canvas;
    this.legend = this.elements.legend;
    this.painter = new ChartPainter(this, this.elements);
    this.addClickHandler(this.elements.toEnd, () => this.scrollToEnd(true));
    this.addClickHandler(this.elements.auto, () => this.autoScale());
    bindMouseInput(this, this.abortController.signal);
    bindTouchInput(this, this.abortController.signal);
    this.resizeObserver = new ResizeObserver(() => {
      this.size = null;
      this.draw();
    });
    this.resizeObserver.observe(el);
  }

  private addClickHandler(button: HTMLElement, handler: () => void): void {
    button.addEventListener('click', (event) => {
      event.stopPropagation();
      handler();
    });
  }

  destroy(): void {
    if (this.dead) return;
    this.dead = true;
    this.kit?.destroy?.();
    this.abortController.abort();
    this.resizeObserver.disconnect();
    this.stopAnimation();
    cancelAnimationFrame(this.frameRequest);
    clearTimeout(this.liveTimer);
    this.el.replaceChildren();
    this.el.classList.remove('chart', 'chart-fs');
  }

  protected width(): number {
    return this.el.clientWidth || FALLBACK_WIDTH;
  }

  override set(data: ChartData<P>, view: ViewOptions = {}): void {
    if (!view.keepView) {
      this.painter.legend.reset();
      this.stopAnimation();
    }
    super.set(data, view);
  }

  setLoading(on: boolean): void {
    this.loading = on;
    this.updatePlaceholder();
  }

  /** Shows the spinner while data load. Otherwise hides it, and shows a text if there are no data. */
  protected updatePlaceholder(): void {
    const waiting = this.loading || this.loadingOlder;
    const empty = this.points().length === 0;
    setVisible(this.elements.loading, waiting);
    setText(this.elements.empty, this.data?.nothing ?? T('Нет данных за выбранный период'));
    setVisible(this.elements.empty, empty && !waiting);
    this.elements.loading.classList.toggle('alone', empty);
  }

  legendHtml(index: number): Markup {
    const { opts, data } = this;
    const point = this.points()[index];
    if (opts.legend && point && data) return opts.legend(index, point, data, this);
    const legendTime = this.cross ? null : data?.legendAt;
    const legendIndex = legendTime ? this.points().findLastIndex(({ t }) => t <= legendTime) : -1;
    const usesLastValues = !this.cross && data?.forecast;
    return renderBarLegend(
      this.getPlotData(),
      legendIndex < 0 ? index : legendIndex,
      (color) => adaptLineColorToTheme(color, getChartColors()),
      usesLastValues,
    );
  }

  draw(): void {
    this.painter.invalidatePicture();
    this.drawPointer();
  }

  drawPointer(): void {
    if (this.dirty || this.dead) return;
    this.dirty = true;
    this.frameRequest = requestAnimationFrame(() => this.paint());
  }

  liveDraw(): void {
    if (this.liveTimer !== undefined || this.dead) return;
    const paint = (): void => {
      this.liveTimer = undefined;
      this.livePaintedAt = performance.now();
      this.draw();
    };
    const wait = this.livePaintedAt + (this.opts.liveMs ?? LIVE_PAINT_INTERVAL_MS) - performance.now();
    if (wait > 0) this.liveTimer = setTimeout(paint, wait);
    else paint();
  }

  render(): void {
    this.painter.invalidatePicture();
    this.paint();
  }

  private paint(): void {
    cancelAnimationFrame(this.frameRequest);
    this.dirty = false;
    const [w, h] = (this.size ??= [this.el.clientWidth, this.el.clientHeight]);
    if (w === 0 || h === 0) this.size = null;
    if (this.dead || !this.size) return;
    this.updatePlaceholder();
    this.painter.paint(w, h);
    for (const hook of [this.onFrame, ...this.frameHooks]) if (hook) runOrLogErrorOnce(hook);
  }
}

/** Creates a chart in an element. Without a `kind` it is a price chart. */
export function createChart(el: HTMLElement, options?: ChartOptions & { kind?: 'price' }): Chart;
export function createChart(
  el: HTMLElement,
  options: ChartOptions<ValuePoint> & { kind: 'bars' | 'lines' },
): Chart<ValuePoint>;
export function createChart(el: HTMLElement, options?: ChartOptions<ChartPoint>): Chart<ChartPoint> {
  return new CanvasChart(el, options);
}
