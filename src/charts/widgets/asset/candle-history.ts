/**
 * The candles of one instrument, exchange and timeframe on a chart. When one of these three changes, the chart creates
 * a new `AssetChartCandles`, so that late responses and live prices can't change the wrong candles.
 */
import { T } from '../../../foundation/i18n';
import { isOlderThan } from '../../../foundation/time/age';
import { DAY, MINUTE, SECOND } from '../../../foundation/time/durations';
import { isTradingViewInstrument } from '../../../market/archive/instruments';
import type { ChartTimeframe } from '../../../market/bars/timeframes';
import { candles } from '../../../market/candles';
import { AndroidAppRequiredError } from '../../../market/shares/history';
import { ticks } from '../../../market/ticks';
import type { Candles, Instrument } from '../../../market/types';
import { prependOlderPointsUnlessGap } from '../../model/points';
import type { Candle, ViewOptions } from '../../model/types';
import { MAX_PAUSE_OF_LIVE_PRICES } from '../timeframes';
import { getDailyPriceCandles } from './daily-prices';
import { readCachedCandles, cacheCandles } from './candle-cache';
import {
  applyPriceToCandle,
  replaceLiveWithDownloadedCandles,
  isPriceFromLastMinute,
  isWithinCandle,
} from './running-candle';
import {
  getHistoryStartTime,
  getInitialChartView,
  type RequiredHistory,
  getNextReplayChunkEndTime,
} from './history-range';
import type { AssetChartContext } from './types';
import { getErrorMessage } from '../../../foundation/helpers';

/**
 * Stored candles are shown at once only if there are more than this number. Otherwise the chart waits for the data
 * source.
 */
const MIN_CACHED_CANDLES = 10;
const OLDER_CANDLES_PER_REQUEST = 500;
/**
 * Live prices trigger a reload of the candles at most once in this time. If the device's clock is ahead, the candles
 * always seem out of date, and without this limit every live price would trigger a reload.
 */
const MIN_RELOAD_INTERVAL = 15 * SECOND;
/**
 * After a candle has ended, the chart waits this long before requesting the final version of this candle. Data sources
 * need a moment to complete it.
 */
const CONFIRM_DELAY = 4 * SECOND;

export class AssetChartCandles {
  readonly candleLengthMs: number;
  /** What the chart shows: nothing yet, candles, or the diary's daily prices instead of them. */
  shownData: 'nothing' | 'candles' | 'days' = 'nothing';
  /** The current request. The result of any other request is ignored. */
  private request: object | null = null;
  private loadedAt = 0;
  private requestedHistory: RequiredHistory = { warmUpCandles: 0, needsWholeDays: false };
  private ended = false;
  /** When the latest live price arrived. */
  private pricedAt = Date.now();
  /**
   * The open time of the oldest candle that was made from live prices and must still be replaced with the data source's
   * version. Null if there is no such candle.
   */
  private firstUnconfirmedAt: number | null = null;
  private confirmTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly cacheKey: string;

  constructor(
    private readonly widget: AssetChartContext,
    readonly inst: Instrument,
    readonly tf: ChartTimeframe,
  ) {
    this.candleLengthMs = candles.TF[tf].ms;
    this.cacheKey = `${inst.key}|${tf}`;
  }

  get loading(): boolean {
    return this.request !== null;
  }

  /**
   * Shows the candles from the archive or the cache at once if there are enough of them, and then loads current ones.
   */
  begin(): Promise<void> {
    const { widget, inst, tf } = this;
    const archived = widget.replay || widget.source.venue ? [] : candles.rangeCached(inst, tf, this.getStartTime());
    const available =
      archived.length > MIN_CACHED_CANDLES || widget.replay
        ? archived
        : (readCachedCandles(this.cacheKey, this.candleLengthMs) ?? []);
    // The candles are shown but not written to the cache again, because they would then never expire.
    if (available.length > MIN_CACHED_CANDLES) this.showCandles(available);
    else if (!widget.replay) this.setChartData([], {});
    widget.foot(T('Загрузка…'));
    return this.load();
  }

  end(): void {
    this.ended = true;
    this.request = null;
    clearTimeout(this.confirmTimer);
  }

  private getStartTime(): number {
    this.requestedHistory = this.getRequiredHistory();
    return getHistoryStartTime(
      this.tf,
      Math.min(Date.now(), this.widget.replay?.moment ?? Infinity),
      this.requestedHistory,
    );
  }

  /** Reloads the candles, unless a load is running or the last one began less than `minAge` milliseconds ago. */
  reloadIfOlderThan(minAge = MIN_RELOAD_INTERVAL): void {
    if (!this.loading && isOlderThan(this.loadedAt, minAge)) void this.load();
  }

  /** Loads more history if an indicator that was enabled needs it. */
  loadMoreIfNeeded(): void {
    const { warmUpCandles, needsWholeDays } = this.getRequiredHistory();
    if (
      warmUpCandles > this.requestedHistory.warmUpCandles ||
      (needsWholeDays && !this.requestedHistory.needsWholeDays)
    )
      void this.load();
  }

  private getRequiredHistory(): RequiredHistory {
    const { widget, inst, candleLengthMs } = this;
    // Stock exchanges are closed at night and on weekends, so the same number of candles covers more time.
    const sessions = !isTradingViewInstrument(inst) ? 1 : candleLengthMs < DAY ? 5 : 1.5;
    return { warmUpCandles: Math.ceil(widget.reach() * sessions), needsWholeDays: widget.countsFromMidnight() };
  }

  async load(): Promise<void> {
    const { widget, inst, tf } = this;
    const request = (this.request = {});
    this.loadedAt = Date.now();
    widget.chart.setLoading(this.shownData === 'nothing');
    const onFirst = (first: readonly Candle[]): void => {
      if (this.request === request && first.length > 1 && this.shownData === 'nothing' && !widget.replay)
        this.showCandles(first);
    };
    const end = widget.replay && getNextReplayChunkEndTime(tf, widget.replay.moment);
    const outcome = await candles.fg(candles.range(inst, tf, this.getStartTime(), end, { onFirst })).then(
      (answer) => () => this.handleAnswer(answer, end),
      (error: unknown) => () => this.handleFailure(error),
    );
    if (this.request !== request) return;
    this.request = null;
    widget.chart.setLoading(false);
    outcome();
  }

  private handleAnswer(answer: Candles, end: number | null): void {
    // In a replay an incomplete response is ignored, because the replay would skip the gaps.
    if (this.widget.replay) this.widget.replay.cut(answer.partial ? [] : answer, end ?? Infinity);
    else if (answer.length === 0) return this.handleFailure(null);
    else {
      this.showCandles(answer);
      cacheCandles(this.cacheKey, this.widget.chart.points());
    }
    this.widget.footSource();
  }

  /**
   * Called when no candles could be loaded. Shows the candles that are already there, the diary's daily prices or an
   * explanation. `error` is null if the data source has returned an empty list.
   */
  private handleFailure(error: unknown): void {
    const { widget } = this;
    if (widget.replay) return this.handleAnswer([], null);
    if (this.shownData === 'candles') return widget.foot(`${widget.source.label()} · ${T('из архива на устройстве')}`);
    if (this.tf === '1s')
      return widget.foot(ticks.supports(this.inst) ? T('Ждём сделки…') : T('Секунды есть у пар криптовалют к USDT'));
    if (error === null) return this.shownData === 'days' ? undefined : widget.foot(T('Нет данных'));
    const days = getDailyPriceCandles(widget.opts.assetId);
    if (days.length === 0) return this.showFailure(error);
    this.setChartData(days, { keepView: this.shownData === 'days' }, DAY);
    this.shownData = 'days';
    widget.foot(T('Источник недоступен — дневные цены из истории'), 'offerWidget');
  }

  /**
   * Shows that there are no data. If the instrument's prices come from TradingView, also offers TradingView's own
   * chart.
   */
  private showFailure(error: unknown): void {
    const { widget } = this;
    const isElsewhere = error instanceof AndroidAppRequiredError;
    this.setChartData([], {}, this.candleLengthMs, isElsewhere ? error.message : T('Источник данных недоступен'));
    widget.foot(isElsewhere ? T('Нет данных') : T('Нет данных: {e}', { e: getErrorMessage(error) }), 'offerWidget');
  }

  /**
   * Shows new candles. If the chart already has candles, the visible range stays. The older candles stay, too, unless
   * there is a gap between them and the new ones.
   */
  showCandles(fresh: readonly Candle[]): void {
    const { chart, source } = this.widget;
    const hasCandles = this.shownData === 'candles';
    const points = prependOlderPointsUnlessGap(fresh, hasCandles ? chart.points() : [], this.candleLengthMs);
    const last = points.at(-1);
    const quote = source.price.latest;
    if (last && quote && isPriceFromLastMinute(quote) && !isTradingViewInstrument(this.inst) && this.tf !== '1s')
      if (isWithinCandle(Date.now(), last, this.tf) && isWithinCandle(quote.ts, last, this.tf))
        points[points.length - 1] = applyPriceToCandle(last, quote.p);
    this.shownData = 'candles';
    chart.setLoading(false);
    this.setChartData(points, hasCandles ? { keepView: true } : getInitialChartView(this.tf, points));
  }

  private setChartData(points: Candle[], view: ViewOptions, tfMs = this.candleLengthMs, nothing?: string): void {
    const { widget } = this;
    const clock = { tfMs, intraday: tfMs < DAY, seconds: tfMs < MINUTE };
    const notes = { refLines: widget.refLines(), marks: widget.marks() };
    const exchange = widget.source.venue?.ex;
    widget.chart.set({ points, nothing, exchange, ...clock, fmt: widget.fmt, priceAxis: true, ...notes }, view);
  }

  async loadOlder({ t }: Candle): Promise<Candle[]> {
    const { inst, tf, candleLengthMs } = this;
    // While a replay loads new candles, it still shows the earlier ones. No older candles are added to these.
    if (this.widget.replay && this.loading) return [];
    if (this.shownData === 'days' || (candles.TF[tf].cal && t <= candles.CAL_FROM)) return [];
    return candles.direct(inst, tf, t - OLDER_CANDLES_PER_REQUEST * candleLengthMs, t, {
      loose: isTradingViewInstrument(inst) && candleLengthMs < DAY,
    });
  }

  /** Returns the last candle if live prices can change it now, and null otherwise. */
  getRunningCandle(): Candle | null {
    const free = this.shownData === 'candles' && !this.loading && !this.widget.replay;
    return (free && this.widget.chart.points().at(-1)) || null;
  }

  /**
   * Replaces the last candle with `candle`, or adds `candle` if it is a new one. Does nothing if `candle` is null, or
   * while live prices can't change the chart, for example during a replay.
   */
  updateRunningCandle(candle: Candle | null): void {
    const last = this.getRunningCandle();
    if (!candle || !last) return;
    const hasMissedPrices = isOlderThan(this.pricedAt, MAX_PAUSE_OF_LIVE_PRICES);
    this.pricedAt = Date.now();
    if (candle.t !== last.t || candle.c !== last.c) this.widget.chart.updateLast(candle);
    if (candle.t === last.t && !hasMissedPrices) return;
    this.firstUnconfirmedAt ??= last.t;
    clearTimeout(this.confirmTimer);
    this.confirmTimer = setTimeout(() => void this.replaceUnconfirmedCandles(), CONFIRM_DELAY);
  }

  /**
   * Replaces candles made of live prices with those of the data source. After a failure they are requested again when
   * the next candle ends.
   */
  private async replaceUnconfirmedCandles(): Promise<void> {
    const sourceCandles = await candles
      .direct(this.inst, this.tf, this.firstUnconfirmedAt ?? Date.now())
      .catch(() => []);
    if (this.ended || sourceCandles.length === 0 || !this.getRunningCandle()) return;
    this.firstUnconfirmedAt = sourceCandles.at(-1)?.t ?? null;
    this.setChartData(replaceLiveWithDownloadedCandles(this.widget.chart.points(), sourceCandles), { keepView: true });
  }
}
