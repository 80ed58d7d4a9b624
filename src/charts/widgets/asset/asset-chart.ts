/** The chart of one instrument with its controls, live prices, and the user's trades and alerts. */
import { saveDiaryLater } from '../../../app/save';
import { engine } from '../../../diary/engine';
import { QZ } from '../../../foundation/qz';
import { html, setInnerHtml } from '../../../foundation/text/markup';
import { isTradingViewInstrument } from '../../../market/archive/instruments';
import type { ChartTimeframe } from '../../../market/bars/timeframes';
import { candles } from '../../../market/candles';
import { ex } from '../../../market/ex';
import { DEFAULT_EXCHANGE } from '../../../market/exchanges/exchanges';
import { tv } from '../../../market/shares/tv';
import type { Instrument } from '../../../market/types';
import { createChart } from '../../chart';
import { getWarmUpCandleCount } from '../../indicators/study-params';
import { addStudiesAndDrawings, type StudyAndDrawingPlugin } from '../../kit/study-and-drawing-kit';
import { getOpenDiarySettings } from '../../model/chart-settings';
import type { Candle, Chart, ValueFormatter, TradeMark, PriceChartType, ReferenceLine } from '../../model/types';
import { markSelectedButton, bindButtonClicks, parsePriceChartType } from '../chart-controls';
import { openChartInFullscreen } from '../fullscreen-chart';
import {
  findAssetOfInstrument,
  findAssetsOfInstrument,
  type GetAveragePrice,
  createAveragePriceGetter,
  isQuotedInDollars,
} from '../annotations/find-assets';
import { createAlertLines, createPurchasePriceLine, createLiquidationLines } from '../annotations/reference-lines';
import { areTradeMarksShown, toggleTradeMarks, createTradeMarks } from '../annotations/trade-marks';
import { isKeyOf } from '../timeframes';
import { confirmAndCloseCharts, warnBeforeUnload } from './confirm-close';
import { LiveCandleUpdater } from './live-candle-updater';
import { AssetChartCandles } from './candle-history';
import {
  renderAssetChartControls,
  renderChartFooter,
  getDataSourceAndTimeframeText,
  updateAveragePurchasePriceButton,
} from './asset-chart-markup';
import { isPriceFreshEnoughToTrade } from './running-candle';
import { ChartExchangeSelection, type ExchangeListing } from './chart-price-source';
import type {
  AssetChartOptions,
  AssetChartExtension,
  Replay,
  ReplayPlayer,
  AssetChartContext,
  TradeAccount,
  TradeContext,
  TradeLayer,
} from './types';
import { openExchangeMenu } from './exchange-menu';
import { vibrate, $, setHtml, setText, createElementFromMarkup, requireElement } from '../../../foundation/ui/elements';
import { formatNumber, getSmallNumberDecimals } from '../../../foundation/text/numbers';
import { formatUsd } from '../../../foundation/text/money';

function createDefaultFormatter(inst: Instrument): ValueFormatter {
  if (!isTradingViewInstrument(inst)) return (price, like) => formatUsd(price, false, like);
  return (price, like = price) => {
    const size = Math.abs(like);
    return formatNumber(price, size >= 10 ? 2 : size >= 0.001 ? 4 : getSmallNumberDecimals(size));
  };
}

export class AssetChart implements AssetChartContext {
  /** The chart that was created last, or null if that chart has been destroyed. */
  static last: AssetChart | null = null;
  /** Functions that add features, such as demo trading, to each new asset chart. */
  static readonly guests: ((widget: AssetChart) => AssetChartExtension)[] = [];

  readonly source: ChartExchangeSelection;
  readonly fmt: ValueFormatter;
  readonly state: { tf: ChartTimeframe; type: PriceChartType; avg: boolean };
  readonly avgFn: GetAveragePrice | null;
  /** The ids of the diary's assets that correspond to the chart's instrument. Their trades are marked on the chart. */
  markIds: string[];
  readonly chart: Chart;
  readonly kit: StudyAndDrawingPlugin | null = null;
  /** The running replay, or null. After starting a replay, call `pauseFeeds`; after ending one, call `load`. */
  replay: Replay | null = null;
  player: ReplayPlayer | null = null;
  /** Called when a candle of the replay opens. The bot that trades during a replay sets this function. */
  onReplayOpen: ((bar: Candle, index: number) => void) | null = null;
  /** Called when a candle of the replay has closed. The bot that trades during a replay sets this function. */
  onReplayBar: ((bar: Candle, index: number) => void) | null = null;
  /** Resolves when the first load of the current instrument and timeframe has ended, also after an error. */
  loaded = Promise.resolve();
  /** Demo trading on the chart. Null if the chart's option `fullscreen` isn't set. */
  ct: TradeLayer | null = null;
  /**
   * Set while a picture of the chart is being saved. A public picture doesn't show the diary's trades, alerts and
   * average purchase price.
   */
  snapshot: 'public' | 'private' | null = null;

  private readonly guests: AssetChartExtension[];
  private readonly abortController = new AbortController();
  private readonly footerElement: HTMLElement;
  private history: AssetChartCandles | null = null;
  private liveCandleUpdater: LiveCandleUpdater | null = null;
  private alertsShown = '';
  private resting = false;

  constructor(
    readonly host: HTMLElement,
    readonly opts: AssetChartOptions,
  ) {
    AssetChart.last = this;
    const { fullscreen, legend } = opts;
    this.source = new ChartExchangeSelection(opts.inst ?? candles.instrument(DEFAULT_EXCHANGE, opts.sym ?? ''), () =>
      this.live(),
    );
    const { own, shown } = this.source;
    this.fmt = opts.fmt ?? createDefaultFormatter(own);
    this.state = {
      tf: isKeyOf(candles.TF, opts.tf) ? opts.tf : '4h',
      type: opts.type ?? parsePriceChartType(getOpenDiarySettings().chartType),
      avg: getOpenDiarySettings().chartAvg !== false,
    };
    this.avgFn = opts.avg ?? createAveragePriceGetter(shown);
    this.markIds = findAssetsOfInstrument(own).map(({ id }) => id);

    setInnerHtml(host, html`<div class="chart ${opts.tall && !fullscreen && 'tall'}"></div><p class="chart-note"></p>`);
    this.footerElement = requireElement(host, '.chart-note');
    const onNeedOlder: Chart['opts']['onNeedOlder'] = (first) => first && this.history?.loadOlder(first);
    this.chart = createChart(requireElement(host, '.chart'), {
      type: this.state.type,
      fullscreen,
      legend,
      onNeedOlder,
    });
    if (fullscreen) {
      const [key, title] = [`${own.src || DEFAULT_EXCHANGE}:${own.sym}`, opts.title || own.name || own.sym];
      this.kit = addStudiesAndDrawings(this.chart, { key, title, onChange: () => this.history?.loadMoreIfNeeded() });
    }
    this.guests = AssetChart.guests.map((join) => join(this));
    this.abortController.signal.addEventListener('abort', warnBeforeUnload(this));
    if (!opts.bare) this.addControls();
    this.load();
  }

  private addControls(): void {
    const buttons = this.guests.map((extension) => extension.buttons);
    this.host.prepend(createElementFromMarkup(renderAssetChartControls(this, buttons)));
    updateAveragePurchasePriceButton(this);
    if (this.kit) this.chart.el.before(this.kit.drawings.toolbar());
    bindButtonClicks(this.host, this.abortController.signal, {
      atf: (code) => this.setTf(code),
      atype2: (code) => this.setType(parsePriceChartType(code)),
      amarks: () => this.toggleTradeMarks(),
      aalert: () => openChartAlertSheet(this),
      avenue: (_, button) => openExchangeMenu(this, button),
      aavg: () => this.toggleAverageLine(),
      afs: () => this.openFullscreen(),
    });
  }

  /**
   * The instrument whose prices are shown. If the user has chosen an exchange, this is the pair there. Otherwise it is
   * the average of all exchanges or, for example for a share, the instrument itself.
   */
  get inst(): Instrument {
    return this.source.shown;
  }

  /**
   * Loads the candles. If `keepView` is true, the candles of the same instrument and timeframe are refreshed and the
   * visible range stays.
   */
  load(keepView = false): void {
    if (this.chart.dead) return;
    if (keepView && this.history) return void this.history.load();
    this.pauseFeeds();
    this.history?.end();
    this.history = new AssetChartCandles(this, this.inst, this.state.tf);
    this.liveCandleUpdater = new LiveCandleUpdater(this, this.history);
    if (this.resting) this.pauseFeeds();
    setText($('[data-avenue] span', this.host), this.source.getExchangeName());
    this.loaded = this.history.begin();
  }

  /**
   * Stops updating the last candle with every single trade, until `load` or `wake` is called. `live` still updates this
   * candle, except during a replay and on a chart of one-second candles.
   */
  pauseFeeds(): void {
    this.liveCandleUpdater?.close();
  }

  /**
   * Updates the chart with the latest live price. Called regularly by the screen that contains the chart, and also
   * after each new price of the exchange that the user has chosen.
   */
  live(): void {
    if (this.chart.dead) return;
    if (JSON.stringify(createAlertLines(this.inst, this.fmt)) !== this.alertsShown) this.refreshLines();
    for (const extension of this.guests) extension.onLive?.();
    const { price, ownPrice } = this.source;
    ownPrice.refresh();
    if (price.latest && !this.replay) this.liveCandleUpdater?.onPrice(price.latest);
  }

  /** Called when new prices arrive while the diary is empty. Updates the chart in the same way as `live`. */
  onPrices(): void {
    this.live();
  }

  /** Returns the instrument's key for demo trading, which is the same for all exchanges of a pair. */
  paperKey(): string {
    const { key, src, sym } = this.source.own;
    return key || `${src}:${sym}`;
  }

  tradeAccount(): TradeAccount {
    const account = this.replay?.acct ?? QZ.paper?.demo();
    if (!account) throw new Error('a build without demo trading');
    return account;
  }

  /** Returns the current time, or during a replay the open time of the newest candle that the replay has reached. */
  tradeTime(): number {
    return this.replay?.t ?? Date.now();
  }

  /**
   * Returns the price for demo trading, or null if it is unknown. Except during a replay, the price doesn't depend on
   * the exchange that the user has chosen for the chart, because the demo account has one price per instrument.
   */
  tradePrice(): number | null {
    if (this.replay) return this.replay.price();
    const livePrice = this.source.ownPrice.latest?.p;
    // The last close isn't a price to trade at if the chart shows the candles of a chosen exchange, or the diary's
    // daily prices. The last of these may be what the user once paid.
    const close = this.source.venue || this.history?.shownData === 'days' ? null : this.chart.points().at(-1)?.c;
    return livePrice ?? close ?? null;
  }

  /**
   * Whether there is a current market price to trade at; always true during a replay. The last candle's close isn't
   * such a price: trading at it would give a false gain as soon as the next price arrives.
   */
  hasCurrentPrice(): boolean {
    const { own, ownPrice } = this.source;
    return this.replay !== null || isPriceFreshEnoughToTrade(ownPrice.latest?.ts, own.src);
  }

  /**
   * Returns the name of the price that is used for trading, usually the average of all exchanges. The text is empty if
   * the chart shows that price anyway, and during a replay.
   */
  priceName(): string {
    const { price, ownPrice, own } = this.source;
    const another = price !== ownPrice || this.state.tf === '1s';
    return another && !this.replay ? ex.name(own.src) : '';
  }

  tradeCtx(): Required<TradeContext> {
    return {
      account: () => this.tradeAccount(),
      key: () => this.paperKey(),
      title: () => this.opts.title || this.source.own.sym,
      price: () => this.tradePrice(),
      current: () => this.hasCurrentPrice(),
      priceName: () => this.priceName(),
      t: () => this.tradeTime(),
      fmt: this.fmt,
      onChange: () => this.refreshLines(),
    };
  }

  tradeSheet(): void {
    QZ.paper?.tradeSheet(this);
  }

  /** Shows or hides the trading window, which is always visible during a replay. */
  setTrade(on: boolean): void {
    this.ct?.ticket(on || this.replay !== null);
  }

  replayStart(): void {
    this.player?.start();
  }

  replayAt(moment: number, bars: readonly Candle[] = this.chart.points()): void {
    this.player?.at(moment, bars);
  }

  replayAction(name: string): void {
    this.player?.action(name);
  }

  replayExit(): void {
    this.player?.exit();
  }

  replayUi(): void {
    updateAveragePurchasePriceButton(this);
    this.player?.refresh();
  }

  redraw(): void {
    this.chart.draw();
  }

  /** Whether something open or running on the chart would be lost if the chart were destroyed. */
  busy(): boolean {
    return this.guests.some((extension) => extension.busy?.());
  }

  /** Returns descriptions of what would be lost if the chart were closed now. */
  losses(): string[] {
    return this.guests.flatMap((extension) => extension.loss?.() ?? []);
  }

  /** Calls `close` at once if nothing would be lost, and otherwise after the user has confirmed. */
  beforeClosing(close: () => void): void {
    confirmAndCloseCharts([this], close);
  }

  /** Pauses live prices while the chart isn't on the page. Extensions decide themselves what they pause. */
  rest(): void {
    if (this.resting || this.chart.dead) return;
    this.resting = true;
    this.pauseFeeds();
    this.source.stop();
    for (const extension of this.guests) extension.rest?.();
  }

  /** Resumes live prices when the chart is on the page again. Its view stays the same. */
  wake(): void {
    if (!this.resting || this.chart.dead) return;
    this.resting = false;
    this.source.startPolling();
    if (!this.replay && this.history) {
      this.liveCandleUpdater = new LiveCandleUpdater(this, this.history);
      void this.history.load();
    }
    for (const extension of this.guests) extension.wake?.();
  }

  destroy(): void {
    if (this.chart.dead) return;
    if (AssetChart.last === this) AssetChart.last = null;
    this.abortController.abort();
    this.history?.end();
    this.source.stop();
    this.pauseFeeds();
    for (const extension of this.guests) extension.destroy?.();
    this.chart.destroy();
  }

  setTf(tf: string): void {
    if (!isKeyOf(candles.TF, tf) || tf === this.state.tf) return;
    this.state.tf = tf;
    markSelectedButton(this.host, 'atf', tf);
    this.opts.onTf?.();
    this.load();
  }

  setType(type: PriceChartType): void {
    this.state.type = type;
    markSelectedButton(this.host, 'atype2', type);
    this.chart.setType(type);
  }

  setAvg(on: boolean): void {
    this.state.avg = on;
    $('[data-aavg]', this.host)?.setAttribute('aria-pressed', String(on));
    this.refreshLines();
  }

  canPickVenue(): boolean {
    return this.source.average !== null;
  }

  setVenue(venue: ExchangeListing | null): void {
    if (!this.canPickVenue() || this.chart.dead) return;
    this.source.chooseExchange(venue);
    this.load();
  }

  sourceLabel(): string {
    return this.source.label();
  }

  /**
   * Writes the text below the chart. With `offer`, the text ends with a button that opens TradingView's own chart. The
   * button is left out if the prices don't come from TradingView, or if the option `noWidget` is set.
   */
  foot(text: string, offer?: 'offerWidget'): void {
    const offered = offer !== undefined && isTradingViewInstrument(this.inst) && !this.opts.noWidget;
    if (setHtml(this.footerElement, renderChartFooter(text, offered)))
      $('button', this.footerElement)?.addEventListener('click', () => this.replaceWithTradingViewWidget());
  }

  footSource(): void {
    this.foot(this.replay?.footText() ?? getDataSourceAndTimeframeText(this, this.liveCandleUpdater?.exchange() ?? ''));
  }

  countsFromMidnight(): boolean {
    return this.kit?.studies().includes('vwap') ?? false;
  }

  reach(): number {
    return Math.max(0, ...(this.kit?.studies() ?? []).map(getWarmUpCandleCount));
  }

  marks(): TradeMark[] {
    const asset = engine.asset(this.markIds[0] ?? '');
    // A public snapshot shows no trades of the user. A replay shows its own trades, because those of the diary would
    // reveal later prices.
    const wanted = areTradeMarksShown() && !this.replay && this.snapshot !== 'public';
    return asset && wanted ? createTradeMarks(this.markIds, isQuotedInDollars(asset)) : [];
  }

  refLines(): ReferenceLine[] {
    const alerts = createAlertLines(this.inst, this.fmt);
    this.alertsShown = JSON.stringify(alerts);
    const ofGuests = this.guests.flatMap((extension) => extension.lines?.() ?? []);
    // Alerts, the average purchase price and similar lines are private, so a public snapshot leaves them out. A replay
    // does, too, because today's lines would reveal where the price is going.
    if (this.snapshot === 'public' || this.replay) return ofGuests;
    const average = (this.state.avg && this.avgFn?.()) || 0;
    const ofAverage = average > 0 ? [createPurchasePriceLine(average, this.fmt)] : [];
    return [...ofAverage, ...alerts, ...createLiquidationLines(this.source.own), ...ofGuests];
  }

  refreshLines(): void {
    updateAveragePurchasePriceButton(this);
    if (this.chart.data) this.chart.data.refLines = this.refLines();
    this.chart.draw();
  }

  /** Updates the trades, alerts and lines that come from the diary. The candles and the view stay the same. */
  refreshNotes(): void {
    this.markIds = findAssetsOfInstrument(this.source.own).map(({ id }) => id);
    if (this.chart.data) this.chart.data.marks = this.marks();
    this.refreshLines();
  }

  private toggleTradeMarks(): void {
    toggleTradeMarks();
    this.refreshNotes();
  }

  private toggleAverageLine(): void {
    this.setAvg(!this.state.avg);
    getOpenDiarySettings().chartAvg = this.state.avg;
    saveDiaryLater();
    vibrate();
  }

  private openFullscreen(): void {
    const { sym, assetId, fmt, title } = this.opts;
    const options = {
      inst: this.source.own,
      sym,
      assetId,
      fmt,
      title,
      avg: this.avgFn,
      tf: this.state.tf,
      fullscreen: true,
    };
    openChartInFullscreen(title || this.inst.sym, (body) => new AssetChart(body, options));
  }

  private replaceWithTradingViewWidget(): void {
    this.destroy();
    this.host.classList.add('tv-framed');
    tv.widget(this.host, this.inst.sym, { interval: '60' });
  }
}

/** Opens the sheet that creates a price alert for the chart's instrument. */
export function openChartAlertSheet(widget: AssetChart): void {
  const asset = findAssetOfInstrument(widget.inst);
  vibrate();
  widget.kit?.drawings.levelAlertSheet(widget.fmt, {
    asset: asset && !engine.isTv(asset) ? asset.id : null,
    done: () => widget.refreshLines(),
  });
}
