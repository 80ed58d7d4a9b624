/**
 * Loads the portfolio's candles for a chart: first those stored on the device, then current ones. Live figures update
 * the last candle.
 */
import { hasOnlyStalePrices } from '../../app/kit/today-change';
import { state } from '../../app/state';
import type { LiveView } from '../../diary/types';
import { on } from '../../foundation/bus';
import { isOlderThan } from '../../foundation/time/age';
import { DAY, MINUTE, SECOND } from '../../foundation/time/durations';
import type { PortfolioTimeframe } from '../../market/portfolio/timeframes';
import type { PortfolioCandle } from '../../market/portfolio/valuation';
import { series } from '../../market/series';
import { prependOlderPointsUnlessGap } from '../model/points';
import type { Candle, Chart, ValueFormatter, ViewOptions } from '../model/types';
import { areTradeMarksShown, createPortfolioMarks } from './annotations/trade-marks';
import { getPeriodBounds, MAX_PAUSE_OF_LIVE_PRICES, VISIBLE_RANGES } from './timeframes';
import { getErrorMessage } from '../../foundation/helpers';
import { formatMoney, isLowValueCurrency } from '../../foundation/text/money';

/** The highest number of candles that are loaded for a period if the timeframe is shorter than an hour. */
const MAX_MINUTE_CANDLES = 2000;
/**
 * The number of candles that are loaded for a period that has no start, such as "ALL", if the timeframe is shorter than
 * an hour.
 */
const CANDLES_WITHOUT_START = 300;
const RETRY_DELAY = 6 * SECOND;
/** How long after a load the candles of the other minute timeframes are fetched in advance. */
const PREFETCH_DELAY = 1500;
const MIN_RELOAD_INTERVAL = 15 * SECOND;

/**
 * Which candles of the portfolio's value a chart shows. When one of these values changes, the chart creates a new
 * `PortfolioChartCandles`.
 */
export interface PortfolioCandleQuery {
  tf: PortfolioTimeframe;
  cur: string;
  range: string | null;
}

function createCurrencyFormatter(cur: string): ValueFormatter {
  const dec = cur === 'BTC' ? 5 : isLowValueCurrency(cur) ? 0 : 2;
  return (value) => formatMoney(value, cur, { dec });
}

/**
 * Returns the time range of the candles to load. Hourly and daily candles are stored on the device, so all of them are
 * loaded.
 */
function getRequestedRange({ tf, range }: PortfolioCandleQuery): [from: number | null, to: number | null] {
  const { fine, ms, piece = 0 } = series.TF[tf];
  const { from, to } = getPeriodBounds(range);
  if (!fine) return [null, to];
  const end = to ?? Date.now();
  return [
    from === null ? end - (range ? CANDLES_WITHOUT_START : piece) * ms : Math.max(from, end - MAX_MINUTE_CANDLES * ms),
    to,
  ];
}

function getInitialChartView({ tf, range }: PortfolioCandleQuery): ViewOptions {
  if (!range) return { range: { from: Date.now() - VISIBLE_RANGES[tf] } };
  const { from, to } = getPeriodBounds(range);
  return from === null ? { fitAll: range === 'ALL' && tf === '1D' } : { range: { from, to } };
}

function readCachedCandles(query: PortfolioCandleQuery): PortfolioCandle[] {
  try {
    return series.portfolioCached(query.tf, ...getRequestedRange(query)) ?? [];
  } catch {
    return [];
  }
}

export class PortfolioChartCandles {
  /** The candles in dollars, from which those in other currencies are computed. */
  private dollarCandles: PortfolioCandle[] = [];
  /** The current request. The result of any other request is ignored. */
  private request: object | null = null;
  /** The latest live figures that arrived while candles were loading. */
  private pendingView: LiveView | null = null;
  private reloadedAt: number | null = null;
  /** The time up to which the last candle contains the portfolio's highest and lowest value. */
  private completeUntil = Date.now();
  /** When the last load failed while the chart was empty; null if it didn't fail. */
  private failedAt: number | null = null;
  private readonly timers: ReturnType<typeof setTimeout>[] = [];
  private readonly candleLengthMs: number;
  private readonly unsubscribe = on('days:closed', () => void this.load());
  private stopWaiting = (): void => {};
  /**
   * A promise that resolves when the chart no longer needs these candles. A running load then stops waiting for prices,
   * because waiting would keep the chart and its page in memory.
   */
  private readonly ended = new Promise<null>((done) => (this.stopWaiting = () => done(null)));

  /** `onFailure` receives the reason why nothing is shown, and null after a successful load. */
  constructor(
    private readonly chart: Chart,
    readonly query: PortfolioCandleQuery,
    private readonly onFailure: (reason: string | null) => void,
  ) {
    this.candleLengthMs = series.TF[query.tf].ms;
  }

  begin(): void {
    this.show(readCachedCandles(this.query));
    void this.load();
    if (this.dollarCandles.length === 0) void this.showStored();
  }

  /** Called after the diary has changed. The old candles stay visible until the new ones are ready. */
  reloadAfterEdit(): void {
    const candles = readCachedCandles(this.query);
    if (candles.length > 0) this.show(candles);
    void this.load();
    if (candles.length === 0) void this.showStored();
  }

  /** Shows candles that are computed from stored data. For a long history this takes a moment, but no network. */
  private async showStored(): Promise<void> {
    const { query, dollarCandles: candlesBefore } = this;
    const candles = await series.portfolioStored(query.tf, ...getRequestedRange(query)).catch(() => null);
    if (!candles?.length || !this.request || this.dollarCandles !== candlesBefore) return;
    this.show(candles);
    this.chart.setLoading(false);
  }

  /** Stops loading and updating the chart. Results that are still loading are ignored. */
  end(): void {
    this.request = null;
    this.stopWaiting();
    this.unsubscribe();
    this.timers.forEach(clearTimeout);
  }

  private inCurrency(candles: PortfolioCandle[]): Candle[] {
    return [...series.convert(candles, this.query.cur, this.candleLengthMs)];
  }

  private show(candles: readonly PortfolioCandle[]): void {
    // If an operation with an earlier date has made the history longer, the view is reset.
    const same = this.chart.points().length > 0 && (candles[0]?.t ?? 0) >= (this.dollarCandles[0]?.t ?? Infinity);
    const view = same ? { keepView: true } : getInitialChartView(this.query);
    // For timeframes shorter than an hour, older candles that were loaded before are kept. Hourly and daily candles are
    // always loaded completely, so a candle that is missing now no longer exists.
    this.dollarCandles = prependOlderPointsUnlessGap(
      candles,
      series.TF[this.query.tf].fine ? this.dollarCandles : [],
      this.candleLengthMs,
    );
    const data = {
      points: this.inCurrency(this.dollarCandles),
      fmt: createCurrencyFormatter(this.query.cur),
      tfMs: this.candleLengthMs,
      intraday: this.candleLengthMs < DAY,
      marks: areTradeMarksShown() && this.dollarCandles.length > 0 ? createPortfolioMarks() : [],
    };
    this.chart.set(data, view);
  }

  private async load(isRetry = false): Promise<void> {
    const { chart, query } = this;
    const request = (this.request = {});
    const startedAt = Date.now();
    this.failedAt = null;
    chart.setLoading(this.dollarCandles.length === 0);
    try {
      const candles = await Promise.race([series.portfolio(query.tf, ...getRequestedRange(query)), this.ended]);
      if (!candles || this.request !== request) return;
      this.onFailure(null);
      this.completeUntil = startedAt;
      if (candles.length > 0) this.show(candles);
      if (candles.partial && !isRetry) this.timers.push(setTimeout(() => void this.load(true), RETRY_DELAY));
      const others = series.TF_LIST.filter((tf) => tf !== query.tf && series.TF[tf].fine);
      if (series.TF[query.tf].fine) this.timers.push(setTimeout(() => series.prefetch(others), PREFETCH_DELAY));
    } catch (error) {
      if (this.request !== request) return;
      if (this.dollarCandles.length === 0) {
        this.failedAt = Date.now();
        this.onFailure(getErrorMessage(error));
      }
    }
    this.request = null;
    chart.setLoading(false);
    if (this.pendingView) this.live(this.pendingView);
  }

  async loadOlder(before: number): Promise<Candle[]> {
    const piece = await series.older(this.query.tf, before);
    this.dollarCandles = [...piece, ...this.dollarCandles.filter(({ t }) => t >= before)];
    return this.inCurrency(piece);
  }

  live(view: LiveView): void {
    if (this.failedAt !== null && isOlderThan(this.failedAt, MINUTE)) void this.load();
    this.pendingView = this.request ? view : null;
    const last = this.dollarCandles.at(-1);
    const over = (getPeriodBounds(this.query.range).to ?? Infinity) <= Date.now();
    const candle = last && !this.request && !over && series.liveCandle(this.query.tf, last, view);
    if (!candle) return;
    const isStale = hasOnlyStalePrices(view);
    const lacksCandles = candle.t - last.t > 1.5 * this.candleLengthMs;
    if (lacksCandles || isOlderThan(this.completeUntil, MAX_PAUSE_OF_LIVE_PRICES)) {
      // The device has slept, so what happened since then must be loaded. Without a connection this would fail, so the
      // chart waits for current prices.
      if (!isStale && isOlderThan(this.reloadedAt, MIN_RELOAD_INTERVAL)) {
        this.reloadedAt = Date.now();
        return void this.load();
      }
      if (lacksCandles) return;
    } else if (!isStale) this.completeUntil = Date.now();
    // After a start, the portfolio counts at earlier prices until the current ones arrive. The chart shows this value
    // as the candle's close, but doesn't keep it, because it is neither a high nor a low of the candle.
    if (!state.catchingUp && !isStale)
      this.dollarCandles[this.dollarCandles.length - (candle.t === last.t ? 1 : 0)] = candle;
    const [shown] = this.inCurrency([candle]);
    // The chart stays empty while the exchange rate of its currency is unknown. The rate is known now, so all candles
    // are shown.
    if (shown && this.chart.points().length === 0) this.show(this.dollarCandles);
    else this.chart.updateLast(shown);
  }
}
