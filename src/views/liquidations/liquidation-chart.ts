/**
 * A chart of liquidations over time, with shorts above the middle line and longs under it. The zoom decides how much
 * time a column covers.
 */
import { app } from '../../app/app';
import type { Chart, ValuePoint } from '../../charts/model/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { DAY, HOUR, SECOND, WEEK } from '../../foundation/time/durations';
import {
  type LiquidationChartColumns,
  fetchLiquidationChartColumns,
  getLiquidationChartStart,
  getLiquidationColumnDuration,
} from '../../market/liquidations/columns';
import {
  updateLiquidationFilterWithoutSaving,
  CHART_RANGES,
  getFilteredLiquidationsStart,
  getLiquidationFilter,
  buildLiquidationQuery,
} from '../../market/liquidations/filter';
import { formatShortLiquidationAmount } from '../../market/liquidations/texts';
import { renderChoiceButtons, renderOfflineNotice } from '../markets/kit/page-markup';
import { bindClickHandlers, type MarketPageSession } from '../markets/kit/page-session';
import { updateLiquidationTooltip } from './chart-tooltip';
import { $ } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { clamp } from '../../foundation/helpers';

/** The start and the end of a range of time on the chart, in milliseconds. */
type TimeRange = readonly [a: number, b: number];

const MIN_RANGE = 12 * HOUR;
const ZOOM_FACTOR = 0.6;
/** How long the user must have stopped zooming or scrolling before missing data is requested from the server. */
const LOAD_DELAY_MS = 350;
const RETRY_DELAY = 10 * SECOND;

function getColumnWidthName(columnMs: number): string {
  if (columnMs >= DAY) return columnMs >= WEEK ? T('неделя') : T('день');
  return columnMs >= 4 * HOUR ? T('4 часа') : T('час');
}

const formatScaleAmount = (dollars: number): string =>
  formatShortLiquidationAmount(Math.abs(dollars)).replace(/\s\$$/, '');

function renderToolbarButton(attribute: Markup, name: string, label: string): Markup {
  return html`<button type="button" class="icon-btn sm" ${attribute} aria-label="${label}" title="${label}">${icon(name)}</button>`;
}

function renderChartCard(columnMs: number | undefined, hasFailed: boolean): Markup {
  const ranges = renderChoiceButtons({ offered: CHART_RANGES, now: () => getLiquidationFilter().chart }, 'range');
  const tools = [
    renderToolbarButton(html`data-zoom="${1 / ZOOM_FACTOR}"`, 'minus', T('Уменьшить')),
    renderToolbarButton(html`data-zoom="${ZOOM_FACTOR}"`, 'plus', T('Увеличить')),
    renderToolbarButton(html`data-whole`, 'refresh', T('Весь диапазон')),
  ];
  return html`<div class="card-head mk-head"><h2 class="title">${T('Ликвидации по времени')}</h2><span class="liq-zoom">${tools}</span>${ranges}</div>
    <div class="liq-plot ${hasFailed && 'failed'}"><div id="liq-columns"></div><div class="bar-tip liq-tip" hidden></div>${hasFailed && renderOfflineNotice()}</div>
    <p class="legend"><span><i class="shorts"></i>${T('шорты')}</span><span><i class="longs"></i>${T('лонги')}</span>
    <span>${columnMs && T('столбец — {s}', { s: getColumnWidthName(columnMs) })}</span><span class="hint">${T('Колесо или два пальца — масштаб, перетаскивание — сдвиг')}</span></p>`;
}

/** Returns the range nearest to the requested one that has at least the minimum width and lies within the limits. */
function limitRange([a, b]: TimeRange, [earliestStart, latestEnd]: TimeRange): TimeRange {
  const width = Math.min(latestEnd - earliestStart, Math.max(MIN_RANGE, b - a));
  const start = clamp((a + b - width) / 2, earliestStart, latestEnd - width);
  return [start, start + width];
}

export class LiquidationChart {
  private readonly chart: Chart<ValuePoint>;
  private data: LiquidationChartColumns | null = null;
  /** The visible range, or null while a newly selected range is loading. After loading, the whole range is shown. */
  private visibleRange: TimeRange | null = null;
  /**
   * The chart's position and zoom as this class has last set them. If the chart's current values differ, the user has
   * scrolled or zoomed. Null while this class is setting them.
   */
  private appliedViewport: string | null = null;
  private latestRequest = 0;
  private loadTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly session: MarketPageSession,
    private readonly card: HTMLElement,
  ) {
    this.drawCard();
    this.chart = session.getOrCreateChart($('#liq-columns', card) ?? card, { kind: 'bars', legend: () => html`` });
    this.chart.onFrame = () => this.handleFrame();
    // A double click or double tap shows everything that is loaded.
    this.chart.reset = () => this.showAllLoaded();
    bindClickHandlers(card, {
      range: (chart) => {
        updateLiquidationFilterWithoutSaving({ chart });
        app.save();
        this.showRange();
      },
      zoom: (factor) => this.zoom(Number(factor)),
      whole: () => this.showRange(),
    });
    session.onClose(() => clearTimeout(this.loadTimer));
    this.showRange();
  }

  /** Loads and shows the selected range with the current filter. */
  showRange(): void {
    clearTimeout(this.loadTimer);
    this.visibleRange = null;
    this.drawCard();
    void this.load(this.getRangeStart(), Date.now());
  }

  /**
   * Returns the start of the selected range. With a filter by size, the chart starts no earlier than the first
   * liquidation that the server can filter.
   */
  private getRangeStart(): number {
    const filter = getLiquidationFilter();
    const recordedSince = this.data && getFilteredLiquidationsStart(filter, this.data);
    const start = getLiquidationChartStart(filter.chart, recordedSince);
    return filter.min > 0 ? Math.max(start, recordedSince ?? 0) : start;
  }

  private drawCard(hasFailed = false): void {
    reconcileHtml(this.card, renderChartCard(this.data?.step, hasFailed));
  }

  private async load(from: number, to: number): Promise<void> {
    const request = ++this.latestRequest;
    const [a, b] = this.visibleRange ?? [from, to];
    this.chart.setLoading(true);
    const data = await fetchLiquidationChartColumns(
      buildLiquidationQuery(getLiquidationFilter()),
      from,
      to,
      getLiquidationColumnDuration(b - a),
    ).catch(() => null);
    if (request !== this.latestRequest || this.session.isClosed) return;
    this.chart.setLoading(false);
    const retry = (action: () => unknown): void =>
      this.session.runAfter(RETRY_DELAY, () => request === this.latestRequest && action());
    // If loading fails after scrolling or zooming, the old columns stay, because they are still correct. After a change
    // of the filter or range they are wrong, so they are removed.
    if (!data && this.visibleRange) return retry(() => this.loadMissingData());
    if (!data) retry(() => this.load(from, Date.now()));
    const hadUnknownStart = !this.visibleRange && !this.data?.since;
    this.data = data;
    if (data?.since && hadUnknownStart && Math.abs(this.getRangeStart() - from) > 30 * DAY) return this.showRange();
    this.show(data);
  }

  private show(data: LiquidationChartColumns | null): void {
    const { cols: columns = [], step: columnMs = HOUR } = data ?? {};
    const points = columns.map(({ t, long, short }) => ({ t, v: short, under: long }));
    this.chart.set({
      points,
      mirrored: true,
      scaleFmt: formatScaleAmount,
      lastBadge: false,
      tfMs: columnMs,
      intraday: columnMs < DAY,
    });
    this.drawCard(!data);
    if (this.visibleRange) this.applyRange(this.visibleRange);
    else this.showAllLoaded();
  }

  private showAllLoaded(): void {
    this.chart.yManual = null;
    if (this.data) this.applyRange([this.data.from, this.data.from + this.data.cols.length * this.data.step]);
  }

  private zoom(factor: number): void {
    if (!this.visibleRange) return;
    const [a, b] = this.visibleRange;
    const half = ((b - a) * factor) / 2;
    this.changeRange([(a + b) / 2 - half, (a + b) / 2 + half]);
  }

  private applyRange(requestedRange: TimeRange): void {
    const { chart, data } = this;
    if (!data) return;
    const latestEnd = Date.now() + data.step;
    const earliestStart = Math.min(this.getRangeStart(), data.from, latestEnd - MIN_RANGE);
    const [a, b] = (this.visibleRange = limitRange(requestedRange, [earliestStart, latestEnd]));
    chart.vp = Object.assign(chart.vp ?? {}, { right: (b - data.from) / data.step - 1, bars: (b - a) / data.step });
    this.appliedViewport = null;
    chart.render();
    this.appliedViewport = `${chart.vp.right} ${chart.vp.bars}`;
  }

  private handleFrame(): void {
    const { chart, data } = this;
    const { vp } = chart;
    if (data && vp && this.visibleRange && this.appliedViewport && `${vp.right} ${vp.bars}` !== this.appliedViewport) {
      const b = data.from + (vp.right + 1) * data.step;
      this.changeRange([b - vp.bars * data.step, b]);
    }
    updateLiquidationTooltip($('.liq-tip', this.card), chart, data);
  }

  private changeRange(requestedRange: TimeRange): void {
    this.applyRange(requestedRange);
    clearTimeout(this.loadTimer);
    this.loadTimer = setTimeout(() => this.loadMissingData(), LOAD_DELAY_MS);
  }

  private loadMissingData(): void {
    if (!this.visibleRange || !this.data) return;
    const [a, b] = this.visibleRange;
    const { step: columnMs, from, to } = this.data;
    if (getLiquidationColumnDuration(b - a) === columnMs && a >= from - columnMs && b <= to + 2 * columnMs) return;
    const margin = (b - a) / 2;
    const earliest = Math.min(from, this.getRangeStart());
    void this.load(Math.max(earliest, a - margin), Math.min(Date.now(), b + margin));
  }
}
