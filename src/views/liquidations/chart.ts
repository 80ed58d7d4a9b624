/**
 * A chart of liquidations over time, with shorts above the middle line and longs under it. The zoom decides how much
 * time a column covers.
 */
import { app } from '../../app/app';
import type { Chart, Value } from '../../charts/model/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { DAY, HOUR, SECOND, WEEK } from '../../foundation/time/durations';
import {
  type LiquidationColumns,
  fetchLiquidationColumns,
  getRangeStart,
  stepFor,
} from '../../market/liquidations/columns';
import { updateLiquidationFilter, CHART_RANGES, filt, query } from '../../market/liquidations/filter';
import { usdS } from '../../market/liquidations/texts';
import { toChartDay } from '../markets/kit/day-plots';
import { choices, renderOfflineNotice } from '../markets/kit/pieces';
import { bindClickHandlers, type PageSession } from '../markets/kit/page-session';
import { positionChartTooltip } from './chart-tip';
import { $ } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';
import { clamp } from '../../foundation/helpers';

/** The times at the left and right edge of the plot. */
type Span = readonly [a: number, b: number];

const NARROWEST = 12 * HOUR;
const ZOOM_IN = 0.6;
/** How long the user must have stopped zooming or scrolling before missing data is requested from the server. */
const REST_MS = 350;
const AGAIN_MS = 10 * SECOND;

function stepName(columnMs: number): string {
  if (columnMs >= DAY) return columnMs >= WEEK ? T('неделя') : T('день');
  return columnMs >= 4 * HOUR ? T('4 часа') : T('час');
}

const sizeText = (dollars: number): string => usdS(Math.abs(dollars)).replace(/\s\$$/, '');

function tool(attribute: Markup, name: string, label: string): Markup {
  return html`<button type="button" class="icon-btn sm" ${attribute} aria-label="${label}" title="${label}">${icon(name)}</button>`;
}

function layout(columnMs: number | undefined, hasFailed: boolean): Markup {
  const ranges = choices({ offered: CHART_RANGES, now: () => filt().chart }, 'range');
  const tools = [
    tool(html`data-zoom="${1 / ZOOM_IN}"`, 'minus', T('Уменьшить')),
    tool(html`data-zoom="${ZOOM_IN}"`, 'plus', T('Увеличить')),
    tool(html`data-whole`, 'refresh', T('Весь диапазон')),
  ];
  return html`<div class="card-head mk-head"><h2 class="title">${T('Ликвидации по времени')}</h2><span class="liq-zoom">${tools}</span>${ranges}</div>
    <div class="liq-plot ${hasFailed && 'failed'}"><div id="liq-columns"></div><div class="bar-tip liq-tip" hidden></div>${hasFailed && renderOfflineNotice()}</div>
    <p class="legend"><span><i class="shorts"></i>${T('шорты')}</span><span><i class="longs"></i>${T('лонги')}</span>
    <span>${columnMs && T('столбец — {s}', { s: stepName(columnMs) })}</span><span class="hint">${T('Колесо или два пальца — масштаб, перетаскивание — сдвиг')}</span></p>`;
}

/** Returns the range nearest to the requested one that has at least the minimum width and lies within the limits. */
function held([a, b]: Span, [earliestStart, latestEnd]: Span): Span {
  const width = Math.min(latestEnd - earliestStart, Math.max(NARROWEST, b - a));
  const start = clamp((a + b - width) / 2, earliestStart, latestEnd - width);
  return [start, start + width];
}

export class LiqChart {
  private readonly chart: Chart<Value>;
  private data: LiquidationColumns | null = null;
  /** The visible range. Null until data has arrived, which is then shown in full. */
  private view: Span | null = null;
  /**
   * The chart's position and zoom as this class has last set them. A difference means that the user has scrolled or
   * zoomed. Null while they are being set.
   */
  private placed: string | null = null;
  private request = 0;
  private rest: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly visit: PageSession,
    private readonly card: HTMLElement,
  ) {
    this.drawCard();
    this.chart = visit.chart($('#liq-columns', card) ?? card, { kind: 'bars', legend: () => html`` });
    this.chart.onFrame = () => this.afterFrame();
    // A double click or double tap shows everything that is loaded.
    this.chart.reset = () => this.fit();
    bindClickHandlers(card, {
      range: (chart) => {
        updateLiquidationFilter({ chart });
        app.save();
        this.showRange();
      },
      zoom: (factor) => this.zoom(Number(factor)),
      whole: () => this.showRange(),
    });
    visit.onEnd(() => clearTimeout(this.rest));
    this.showRange();
  }

  /** Loads and shows the selected range with the current filter. */
  showRange(): void {
    clearTimeout(this.rest);
    this.view = null;
    this.drawCard();
    void this.load(getRangeStart(filt().chart, this.data?.since), Date.now());
  }

  private drawCard(hasFailed = false): void {
    renew(this.card, layout(this.data?.step, hasFailed));
  }

  private async load(from: number, to: number): Promise<void> {
    const request = ++this.request;
    const [a, b] = this.view ?? [from, to];
    this.chart.setLoading(true);
    const data = await fetchLiquidationColumns(query(filt()), from, to, stepFor(b - a)).catch(() => null);
    if (request !== this.request || this.visit.over) return;
    this.chart.setLoading(false);
    // After a zoom the old columns are still correct. After a change of the filter or range they aren't.
    if (!data && this.view) return;
    if (!data) this.visit.after(AGAIN_MS, () => request === this.request && this.load(from, Date.now()));
    const hadUnknownStart = filt().chart === 'all' && !this.data?.since;
    this.data = data;
    if (data?.since && hadUnknownStart && Math.abs(data.since - from) > 30 * DAY) return this.showRange();
    this.show(data);
  }

  private show(data: LiquidationColumns | null): void {
    const { cols: columns = [], step: columnMs = HOUR } = data ?? {};
    const hasDailyColumns = columnMs >= DAY;
    const points = columns.map(({ t, long, short }) => ({
      t: hasDailyColumns ? toChartDay(t) : t,
      v: short,
      under: long,
    }));
    this.chart.set({
      points,
      mirrored: true,
      scaleFmt: sizeText,
      lastBadge: false,
      tfMs: columnMs,
      intraday: !hasDailyColumns,
    });
    this.drawCard(!data);
    if (this.view) this.setView(this.view);
    else this.fit();
  }

  private fit(): void {
    this.chart.yManual = null;
    if (this.data) this.setView([this.data.from, this.data.from + this.data.cols.length * this.data.step]);
  }

  private zoom(factor: number): void {
    if (!this.view) return;
    const [a, b] = this.view;
    const half = ((b - a) * factor) / 2;
    this.move([(a + b) / 2 - half, (a + b) / 2 + half]);
  }

  private setView(requestedRange: Span): void {
    const { chart, data } = this;
    if (!data) return;
    const latestEnd = Date.now() + data.step;
    const earliestStart = Math.min(getRangeStart(filt().chart, data.since), data.from, latestEnd - NARROWEST);
    const [a, b] = (this.view = held(requestedRange, [earliestStart, latestEnd]));
    chart.vp = Object.assign(chart.vp ?? {}, { right: (b - data.from) / data.step - 1, bars: (b - a) / data.step });
    this.placed = null;
    chart.render();
    this.placed = `${chart.vp.right} ${chart.vp.bars}`;
  }

  private afterFrame(): void {
    const { chart, data } = this;
    const { vp } = chart;
    if (data && vp && this.view && this.placed && `${vp.right} ${vp.bars}` !== this.placed) {
      const b = data.from + (vp.right + 1) * data.step;
      this.move([b - vp.bars * data.step, b]);
    }
    positionChartTooltip($('.liq-tip', this.card), chart, data);
  }

  private move(requestedRange: Span): void {
    this.setView(requestedRange);
    clearTimeout(this.rest);
    this.rest = setTimeout(() => this.loadForView(), REST_MS);
  }

  private loadForView(): void {
    if (!this.view || !this.data) return;
    const [a, b] = this.view;
    const { step: columnMs, from, to, since } = this.data;
    if (stepFor(b - a) === columnMs && a >= from - columnMs && b <= to + 2 * columnMs) return;
    const margin = (b - a) / 2;
    const earliest = Math.min(from, getRangeStart(filt().chart, since));
    void this.load(Math.max(earliest, a - margin), Math.min(Date.now(), b + margin));
  }
}
