/**
 * The candles of one instrument, exchange and timeframe on a chart. When one of these changes, the chart gets a new
 * history, so that late responses and live prices can't get into the wrong candles.
 */
import { T } from '../../../foundation/i18n';
import { isOlderThan } from '../../../foundation/time/age';
import { DAY, MINUTE, SECOND } from '../../../foundation/time/durations';
import { isTradingView } from '../../../market/archive/instruments';
import type { ChartTimeframe } from '../../../market/bars/timeframes';
import { candles } from '../../../market/candles';
import { AndroidOnlyError } from '../../../market/shares/history';
import { ticks } from '../../../market/ticks';
import type { Candles, Instrument } from '../../../market/types';
import { mergeOlderPoints } from '../../model/points';
import type { Candle, ViewOptions } from '../../model/types';
import { getDailyPriceCandles } from './daily-prices';
import { readCachedCandles, cacheCandles } from './candle-cache';
import { withClosePrice, replaceWithSourceCandles, isRecentQuote, isWithinCandle } from './running-candle';
import { getHistoryStart, getInitialView, type RequiredHistory, getNextChunkEnd } from './history-range';
import type { AssetChartContext } from './types';
import { errorMessage } from '../../../foundation/helpers';

/** With fewer cached candles than this, the chart waits for the data source. */
const TOO_FEW = 10;
const OLDER_PIECE = 500;
/** A limit for repeated loads. If the device's clock is ahead, candles always seem to be out of date. */
const BETWEEN_RELOADS = 15 * SECOND;
/** How long after a candle's end it is requested again, because data sources need a moment to complete it. */
const CLOSES_IN = 4 * SECOND;

export class CandleHistory {
  readonly bar: number;
  /** What the chart shows: nothing yet, candles, or the diary's daily prices instead of them. */
  drawn: 'nothing' | 'candles' | 'days' = 'nothing';
  /** The current request. The result of any other request is ignored. */
  private request: object | null = null;
  private loadedAt = 0;
  private past: RequiredHistory = { reach: 0, wholeDays: false };
  private ended = false;
  /**
   * The open time of the first complete candle that was made of live prices and not yet replaced by the data source's
   * own.
   */
  private unconfirmed: number | null = null;
  private confirming: ReturnType<typeof setTimeout> | undefined;
  private readonly name: string;

  constructor(
    private readonly stage: AssetChartContext,
    readonly inst: Instrument,
    readonly tf: ChartTimeframe,
  ) {
    this.bar = candles.TF[tf].ms;
    this.name = `${inst.key}|${tf}`;
  }

  get loading(): boolean {
    return this.request !== null;
  }

  /** Shows cached candles at once and then loads current ones. */
  begin(): Promise<void> {
    const { stage: widget, inst, tf } = this;
    const archived = widget.replay || widget.source.venue ? [] : candles.rangeCached(inst, tf, this.start());
    const available =
      archived.length > TOO_FEW || widget.replay ? archived : (readCachedCandles(this.name, this.bar) ?? []);
    // These candles aren't cached again, because they would then never expire.
    if (available.length > TOO_FEW) this.draw(available);
    else if (!widget.replay) this.put([], {});
    widget.foot(T('Загрузка…'));
    return this.load();
  }

  end(): void {
    this.ended = true;
    this.request = null;
    clearTimeout(this.confirming);
  }

  private start(): number {
    this.past = this.wanted();
    return getHistoryStart(this.tf, Math.min(Date.now(), this.stage.replay?.moment ?? Infinity), this.past);
  }

  /** Reloads the candles after a failure or after the device has slept. The view stays the same. */
  reloadIfOlderThan(minAge = BETWEEN_RELOADS): void {
    if (!this.loading && isOlderThan(this.loadedAt, minAge)) void this.load();
  }

  /** Loads more history if an indicator that was enabled needs it. */
  complete(): void {
    const { reach: warmUpCandles, wholeDays: needsWholeDays } = this.wanted();
    if (warmUpCandles > this.past.reach || (needsWholeDays && !this.past.wholeDays)) void this.load();
  }

  private wanted(): RequiredHistory {
    const { stage: widget, inst, bar: candleLength } = this;
    // Stock exchanges are closed at night and on weekends, so the same number of candles covers more time.
    const sessions = !isTradingView(inst) ? 1 : candleLength < DAY ? 5 : 1.5;
    return { reach: Math.ceil(widget.reach() * sessions), wholeDays: widget.countsFromMidnight() };
  }

  async load(): Promise<void> {
    const { stage: widget, inst, tf } = this;
    const request = (this.request = {});
    this.loadedAt = Date.now();
    widget.chart.setLoading(this.drawn === 'nothing');
    const onFirst = (first: readonly Candle[]): void => {
      if (this.request === request && first.length > 1 && this.drawn === 'nothing' && !widget.replay) this.draw(first);
    };
    const end = widget.replay && getNextChunkEnd(tf, widget.replay.moment);
    const outcome = await candles.fg(candles.range(inst, tf, this.start(), end, { onFirst })).then(
      (answer) => () => this.take(answer, end),
      (error: unknown) => () => this.fail(error),
    );
    if (this.request !== request) return;
    this.request = null;
    widget.chart.setLoading(false);
    outcome();
  }

  private take(answer: Candles, end: number | null): void {
    // An incomplete response is ignored, because the replay would skip its gaps.
    if (this.stage.replay) this.stage.replay.cut(answer.partial ? [] : answer, end ?? Infinity);
    else if (answer.length === 0) return this.fail(null);
    else {
      this.draw(answer);
      cacheCandles(this.name, this.stage.chart.points());
    }
    this.stage.footSource();
  }

  /** Shows what is available instead of the candles. Without an error, the data source has returned an empty list. */
  private fail(error: unknown): void {
    const { stage: widget } = this;
    if (widget.replay) return this.take([], null);
    if (this.drawn === 'candles') return widget.foot(`${widget.source.label()} · ${T('из архива на устройстве')}`);
    if (this.tf === '1s')
      return widget.foot(ticks.supports(this.inst) ? T('Ждём сделки…') : T('Секунды есть у пар криптовалют к USDT'));
    if (error === null) return this.drawn === 'days' ? undefined : widget.foot(T('Нет данных'));
    const days = getDailyPriceCandles(widget.opts.assetId);
    if (days.length === 0) return this.sayNothing(error);
    this.put(days, { keepView: this.drawn === 'days' }, DAY);
    this.drawn = 'days';
    widget.foot(T('Источник недоступен — дневные цены из истории'), 'offerWidget');
  }

  /** Shows that there are no data, and offers TradingView's own chart. */
  private sayNothing(error: unknown): void {
    const { stage: widget } = this;
    const isElsewhere = error instanceof AndroidOnlyError;
    this.put([], {}, this.bar, isElsewhere ? error.message : T('Источник данных недоступен'));
    widget.foot(isElsewhere ? T('Нет данных') : T('Нет данных: {e}', { e: errorMessage(error) }), 'offerWidget');
  }

  /** Shows new candles. If the chart already has some, the view and the older ones stay. */
  draw(fresh: readonly Candle[]): void {
    const { chart, source } = this.stage;
    const hasCandles = this.drawn === 'candles';
    const points = mergeOlderPoints(fresh, hasCandles ? chart.points() : [], this.bar);
    const last = points.at(-1);
    const quote = source.price.now;
    if (last && quote && isRecentQuote(quote) && !isTradingView(this.inst) && this.tf !== '1s')
      if (isWithinCandle(Date.now(), last, this.tf) && isWithinCandle(quote.ts, last, this.tf))
        points[points.length - 1] = withClosePrice(last, quote.p);
    this.drawn = 'candles';
    chart.setLoading(false);
    this.put(points, hasCandles ? { keepView: true } : getInitialView(this.tf, points));
  }

  private put(points: Candle[], view: ViewOptions, tfMs = this.bar, nothing?: string): void {
    const { stage: widget } = this;
    const clock = { tfMs, intraday: tfMs < DAY, seconds: tfMs < MINUTE };
    const notes = { refLines: widget.refLines(), marks: widget.marks() };
    widget.chart.set({ points, nothing, ...clock, fmt: widget.fmt, priceAxis: true, ...notes }, view);
  }

  async older({ t }: Candle): Promise<Candle[]> {
    const { inst, tf, bar: candleLength } = this;
    // The replay shows its earlier candles until the new ones have loaded.
    if (this.stage.replay && this.loading) return [];
    if (this.drawn === 'days' || (candles.TF[tf].cal && t <= candles.CAL_FROM)) return [];
    return candles.direct(inst, tf, t - OLDER_PIECE * candleLength, t, {
      loose: isTradingView(inst) && candleLength < DAY,
    });
  }

  /** Returns the last candle if live prices may change it now, and null otherwise. */
  running(): Candle | null {
    const free = this.drawn === 'candles' && !this.loading && !this.stage.replay;
    return (free && this.stage.chart.points().at(-1)) || null;
  }

  /** Updates the last candle, or adds a new one, after a live price. */
  advance(candle: Candle | null): void {
    const last = this.running();
    if (!candle || !last || (candle.t === last.t && candle.c === last.c)) return;
    this.stage.chart.updateLast(candle);
    if (candle.t === last.t) return;
    this.unconfirmed ??= last.t;
    clearTimeout(this.confirming);
    this.confirming = setTimeout(() => void this.confirm(), CLOSES_IN);
  }

  /**
   * Replaces candles made of live prices with those of the data source. After a failure they are requested again when
   * the next candle ends.
   */
  private async confirm(): Promise<void> {
    const sourceCandles = await candles.direct(this.inst, this.tf, this.unconfirmed ?? Date.now()).catch(() => []);
    if (this.ended || sourceCandles.length === 0 || !this.running()) return;
    this.unconfirmed = sourceCandles.at(-1)?.t ?? null;
    this.put(replaceWithSourceCandles(this.stage.chart.points(), sourceCandles), { keepView: true });
  }
}
