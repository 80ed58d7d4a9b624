/** The chart of the portfolio's value, with its controls. */
import { getDisplayCurrency } from '../../app/rates/display-currency';
import { saveDiaryLater } from '../../app/save';
import { state as shell } from '../../app/state';
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import type { PortfolioTimeframe } from '../../market/portfolio/timeframes';
import { series } from '../../market/series';
import { createChart } from '../chart';
import { getOpenDiarySettings } from '../model/chart-settings';
import type { Chart, ChartOptions, PriceChartType } from '../model/types';
import {
  renderFullscreenButton,
  markSelectedButton,
  renderTradeMarksButton,
  bindButtonClicks,
  parsePriceChartType,
  renderChartTimeframeButtons,
  renderChartToolButton,
  renderChartTypeButtons,
} from './chart-controls';
import { openChartInFullscreen } from './fullscreen-chart';
import { hasPortfolioTradeMarks, createPortfolioMarks, toggleTradeMarks } from './annotations/trade-marks';
import { PortfolioChartCandles } from './portfolio-candle-history';
import { isKeyOf, getTimeframeForPeriod } from './timeframes';
import { openDropdownMenu } from '../../foundation/ui/menus/menus';
import { setText, $, requireElement } from '../../foundation/ui/elements';
import { getCurrencySign } from '../../foundation/text/money';

export interface PortfolioChartOptions {
  /**
   * The period in view: "1D", "1W", "1M", "3M", "6M", "1Y", "ALL" or "CUSTOM". By default it depends on the timeframe.
   */
  range?: string | null;
  tf?: string;
  lineOnly?: boolean;
  /** Whether a timeframe that the user chooses applies to this chart only, and isn't stored in the settings. */
  noRange?: boolean;
  fullscreen?: boolean;
  tall?: boolean;
  /** The title, which is in the same row as the controls. */
  heading?: string;
  legend?: ChartOptions['legend'];
  /** The currency of the chart. By default it is the display currency. */
  cur?: string | (() => string);
  /** Called when the user chooses another currency. Without it, the chart has no button for that. */
  curPick?: (code: string) => void;
}

export class PortfolioChart {
  readonly state: { range: string | null; tf: PortfolioTimeframe; type: PriceChartType };
  readonly chart: Chart;
  private history: PortfolioChartCandles | null = null;
  private readonly abortController = new AbortController();

  constructor(
    readonly host: HTMLElement,
    readonly opts: PortfolioChartOptions = {},
  ) {
    const { range = null, fullscreen, legend } = opts;
    const tf = opts.tf ?? (range ? getTimeframeForPeriod(range) : getOpenDiarySettings().chartTf);
    const type = opts.lineOnly ? 'line' : parsePriceChartType(getOpenDiarySettings().chartType);
    this.state = { range, tf: isKeyOf(series.TF, tf) ? tf : '1D', type };
    setInnerHtml(host, this.markup());
    this.chart = createChart(requireElement(host, '.chart'), {
      type,
      fullscreen,
      legend,
      onNeedOlder: (first) => first && this.history?.loadOlder(first.t),
    });
    bindButtonClicks(host, this.abortController.signal, {
      ptf: (code) => this.setTf(code),
      ptype: (code) => this.setType(parsePriceChartType(code)),
      pcur: (_, button) => this.offerCurrencies(button),
      pmarks: () => this.toggleTradeMarks(),
      pfs: () => this.openFullscreen(),
    });
    this.load();
  }

  private markup(): Markup {
    const { opts, state } = this;
    const controls = [
      opts.heading && html`<h2 class="title">${opts.heading}</h2>`,
      renderChartTimeframeButtons(state.tf, 'ptf'),
      opts.curPick && engine.curList().length > 1 && renderChartToolButton('pcur', T('Валюта графика'), ''),
      !opts.lineOnly && renderChartTypeButtons(state.type, 'ptype'),
      hasPortfolioTradeMarks() && renderTradeMarksButton('pmarks'),
      !opts.fullscreen && renderFullscreenButton('pfs'),
    ];
    return html`<div class="tv-bar ${opts.heading && 'card-head'}">${controls}</div>
      <div class="chart ${opts.tall && !opts.fullscreen && 'tall'}"></div><p class="chart-note" role="status"></p>`;
  }

  curNow(): string {
    const { cur } = this.opts;
    return (typeof cur === 'function' ? cur() : cur) || getDisplayCurrency();
  }

  load(): void {
    if (this.chart.dead) return;
    const { tf, range } = this.state;
    const cur = this.curNow();
    const note = requireElement(this.host, '.chart-note');
    setText(note, '');
    setText($('[data-pcur]', this.host), getCurrencySign(cur));
    this.history?.end();
    this.history = new PortfolioChartCandles(this.chart, { tf, cur, range }, (e) =>
      setText(note, e === null ? '' : T('Не удалось загрузить котировки: {e}', { e })),
    );
    this.history.begin();
    // The last candle gets the current value, so that it matches the figures around the chart.
    if (shell.live) this.history.live(shell.live);
  }

  reloadAfterEdit(): void {
    // With a timeframe shorter than an hour, the chart may contain older candles that were loaded during scrolling.
    // They are from before the change, so `load` starts again without them.
    const isWhole = !series.TF[this.state.tf].fine;
    if (isWhole && this.history?.query.cur === this.curNow()) this.history.reloadAfterEdit();
    else this.load();
  }

  live(view: LiveView | null): void {
    if (this.history?.query.cur !== this.curNow()) this.load();
    if (view) this.history?.live(view);
  }

  redraw(): void {
    this.chart.draw();
  }

  destroy(): void {
    this.abortController.abort();
    this.history?.end();
    this.history = null;
    this.chart.destroy();
  }

  private setTf(code: string): void {
    if (!isKeyOf(series.TF, code)) return;
    this.state.tf = code;
    this.persist();
    this.load();
  }

  private setType(type: PriceChartType): void {
    this.state.type = type;
    this.persist();
    this.chart.setType(type);
  }

  private persist(): void {
    const { tf, type } = this.state;
    markSelectedButton(this.host, 'ptf', tf);
    markSelectedButton(this.host, 'ptype', type);
    if (!this.opts.lineOnly) getOpenDiarySettings().chartType = type;
    if (!this.opts.noRange) getOpenDiarySettings().chartTf = tf;
    saveDiaryLater();
  }

  private offerCurrencies(button: HTMLElement): void {
    const items = engine.curList().map((code) => [code, `${code} · ${getCurrencySign(code)}`] as const);
    openDropdownMenu(button, items, this.curNow(), (code) => {
      if (code === this.curNow()) return;
      this.opts.curPick?.(code);
      this.load();
    });
  }

  private toggleTradeMarks(): void {
    const on = toggleTradeMarks();
    if (this.chart.data) this.chart.data.marks = on ? createPortfolioMarks() : [];
    this.chart.draw();
  }

  private openFullscreen(): void {
    const { lineOnly, noRange, cur, curPick } = this.opts;
    const { range, tf } = this.state;
    const options = { fullscreen: true, range, tf, lineOnly, noRange, cur, curPick };
    openChartInFullscreen(T('Динамика портфеля'), (body) => new PortfolioChart(body, options));
  }
}
