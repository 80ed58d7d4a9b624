/** One replay on one chart: plays the candles and passes their prices to the replay's account. */
import { runOrLogError } from '../../app/run-or-log-error';
import { formatCrosshairTime } from '../../charts/model/time-labels';
import type { Candle, ViewOptions } from '../../charts/model/types';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import type { ExchangeListing } from '../../charts/widgets/asset/chart-price-source';
import type { Replay } from '../../charts/widgets/asset/types';
import { getChartTimeframeLabel } from '../../charts/widgets/timeframes';
import { T } from '../../foundation/i18n';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { type ChartTimeframe, getCandleEnd, getTimeframeLengthMs } from '../../market/bars/timeframes';
import type { PaperAccount } from '../account/account';
import { createFillMessage } from '../account/texts';
import type { Fill } from '../account/types';
import { ReplayDataLoader } from './replay-data-loader';
import { copyCandle, type OnPriceMove, type ReplayCandles } from './replay-candles';
import { processPriceMove } from './price-move';
import { toast } from '../../foundation/ui/toasts';

/** The speeds that the user can choose. Each is the time in milliseconds for which one candle is played. */
export const REPLAY_SPEEDS = [3000, 1000, 500, 300, 100] as const;
const INITIAL_VISIBLE_BARS = 150;
const MIN_TICK_MS = 16;
const PLAYING_PAINT_INTERVAL_MS = 30;
const RETRY_DELAY_MS = 400;
const HOST_UPDATE_INTERVAL_MS = 250;

export function showReplayFillToast(fill: Fill): void {
  toast(createFillMessage(fill), fill.pnl > 0 ? 'ok' : fill.liq ? 'err' : '', 3000);
}

export class ReplaySession implements Replay {
  playing = false;
  dataLoader: ReplayDataLoader;
  private exchange: ExchangeListing | null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** The number of single steps that the user has requested and that aren't done yet. Each step finishes one candle. */
  private pendingSteps = 0;
  private hostNotifiedAt = 0;
  private readonly normalPaintInterval: number | undefined;

  constructor(
    private readonly widget: AssetChart,
    readonly replayCandles: ReplayCandles,
    readonly acct: PaperAccount,
    public speed: number,
    loadedTo: number,
  ) {
    this.normalPaintInterval = widget.chart.opts.liveMs;
    this.exchange = widget.source.venue;
    this.dataLoader = this.createDataLoader(loadedTo);
    widget.kit?.drawings.replay(() =>
      widget.chart.picking ? Infinity : (replayCandles.next?.t ?? replayCandles.moment),
    );
  }

  get t(): number {
    return this.replayCandles.t;
  }

  get moment(): number {
    return this.replayCandles.moment;
  }

  get tf(): ChartTimeframe {
    return this.replayCandles.tf;
  }

  price(): number {
    return this.replayCandles.price;
  }

  private createDataLoader(loadedTo: number): ReplayDataLoader {
    const dataLoader = new ReplayDataLoader(this.replayCandles, this.widget.inst, loadedTo, () => {
      this.widget.footSource();
      if (this.pendingSteps > 0) this.runPendingSteps();
    });
    dataLoader.loadAhead(this.speed);
    return dataLoader;
  }

  private getTimeOptions(): { tfMs: number; intraday: boolean; seconds: boolean } {
    const tfMs = getTimeframeLengthMs(this.tf);
    return { tfMs, intraday: tfMs < DAY, seconds: tfMs < MINUTE };
  }

  footText(): string {
    const { intraday, seconds } = this.getTimeOptions();
    const { subOk, subTf } = this.dataLoader;
    const inside = subOk && subTf && T('внутри бара — {tf}', { tf: getChartTimeframeLabel(subTf) });
    const parts = [
      T('Симулятор торговли'),
      formatCrosshairTime(this.t, intraday, seconds),
      getChartTimeframeLabel(this.tf),
      inside,
    ];
    return parts.filter(Boolean).join(' · ');
  }

  /**
   * Shows the candles up to the current time of the replay. While the user picks the first candle, all loaded candles
   * are shown.
   */
  show(view?: ViewOptions): void {
    const { widget, replayCandles } = this;
    const { chart, fmt } = widget;
    const points = chart.picking ? replayCandles.all.map(copyCandle) : replayCandles.shown();
    const from = replayCandles.all[Math.max(0, replayCandles.idx - INITIAL_VISIBLE_BARS)]?.t ?? 0;
    const exchange = widget.source.venue?.ex;
    chart.set(
      { points, exchange, ...this.getTimeOptions(), fmt, priceAxis: true, refLines: widget.refLines() },
      view ?? { range: { from } },
    );
    this.updatePlaybackState();
    widget.replayUi();
  }

  private updatePlaybackState(): void {
    const { data, picking } = this.widget.chart;
    const until = getCandleEnd(this.replayCandles.all.at(-1)?.t ?? 0, this.tf);
    if (data) data.playback = { forming: (!picking && this.replayCandles.anim?.bar.t) || null, until };
  }

  cut(candles: readonly Candle[], loadedTo: number): void {
    const { widget, replayCandles } = this;
    const sameMarket = widget.inst.key === this.dataLoader.inst.key;
    if (widget.state.tf === replayCandles.tf && sameMarket) {
      // The same timeframe was loaded again. Only older and newer candles are added.
      replayCandles.addOlder(widget.chart.points());
      if (candles.some(({ t }) => t === replayCandles.all[0]?.t)) replayCandles.addOlder(candles);
      if (candles.some(({ t }) => t === replayCandles.all.at(-1)?.t)) replayCandles.addNewer(candles, Date.now());
      return this.show({ keepView: true });
    }
    // Prices differ between exchanges. Changing the exchange with an open position would make an unfair profit or loss.
    if (!sameMarket && this.acct.positions().length + this.acct.openOrders().length > 0)
      return this.restoreMarket(T('Сначала закройте позицию и отмените ордера'));
    if (this.playing && replayCandles.anim) this.advanceBar('rest');
    if (!replayCandles.switchTimeframe(candles, widget.state.tf, Date.now())) return this.restoreMarket();
    this.dataLoader.dispose();
    this.exchange = widget.source.venue;
    this.dataLoader = this.createDataLoader(loadedTo);
    this.show();
  }

  private restoreMarket(reason = T('Нет данных')): void {
    const { widget } = this;
    toast(reason, 'err');
    widget.setTf(this.tf);
    if (widget.inst.key !== this.dataLoader.inst.key) widget.setVenue(this.exchange);
    widget.opts.onReplay?.(widget);
  }

  private readonly onPriceMove: OnPriceMove = (from, to, t) => {
    const fills = processPriceMove(this.acct, this.widget.paperKey(), from, to, t);
    for (const fill of fills) showReplayFillToast(fill);
    for (const text of fills.unpaid ?? []) toast(text, 'err', 3000);
  };

  /**
   * Whether the current candle can continue. It first waits for the candles of the lower timeframe, because the price
   * would take a random path without them.
   */
  private canFormingBarMove(): boolean {
    const { anim } = this.replayCandles;
    // If the candle was already partly played in another timeframe, the replay waits without a timeout, because only
    // the lower timeframe shows which highs and lows are past and must not fill orders again.
    return anim !== null && (anim.k > 0 || !this.dataLoader.isWaitingForLower(anim.whole, anim.since > anim.whole.t));
  }

  /**
   * Opens the next candle of the replay, unless one is in progress. Returns false if there is no next candle, or if the
   * candle must wait until the candles of the lower timeframe are loaded. The replay stops if there are no more candles
   * or if loading them has failed.
   */
  private prepareBar(): boolean {
    const { replayCandles, widget, dataLoader } = this;
    const { next, anim } = replayCandles;
    if (anim) return this.canFormingBarMove();
    const { hasFailed: failed } = dataLoader;
    dataLoader.loadAhead(this.speed);
    if (!next) {
      if (dataLoader.loadedTo === Infinity) toast(T('Симулятор дошёл до последнего бара'));
      else if (failed) toast(T('Нет данных'), 'err');
      if (dataLoader.loadedTo === Infinity || failed) this.play(false);
      return false;
    }
    replayCandles.open(next, this.onPriceMove);
    this.drawLast();
    runOrLogError('replay open', () => widget.onReplayOpen?.(copyCandle(next), replayCandles.idx + 1));
    return this.canFormingBarMove();
  }

  private drawLast(): void {
    const { anim, all, idx } = this.replayCandles;
    const bar = anim?.bar ?? all[idx];
    this.updatePlaybackState();
    this.widget.chart.updateLast(bar && copyCandle(bar));
  }

  /**
   * Continues the current candle by one tick, to its end ("whole"), or to the close of the current candle of the lower
   * timeframe ("rest").
   */
  private advanceBar(amount: 'tick' | 'whole' | 'rest'): void {
    const { replayCandles, widget } = this;
    const { next } = replayCandles;
    if (!next) return;
    const tick = (): void => replayCandles.advance(this.dataLoader.getLowerCandles(next), this.speed, this.onPriceMove);
    if (amount === 'rest') replayCandles.finishLowerCandle(this.onPriceMove);
    else tick();
    if (amount === 'whole') while (replayCandles.anim) tick();
    this.drawLast();
    if (!replayCandles.anim)
      runOrLogError('replay bar', () => widget.onReplayBar?.(copyCandle(next), replayCandles.idx));
    widget.replayUi();
    widget.ct?.refresh();
  }

  step(): void {
    if (this.widget.chart.picking) return;
    if (this.playing) this.play(false);
    this.pendingSteps++;
    this.runPendingSteps();
  }

  /**
   * Plays as many of the requested single steps as possible. The others wait until the candles that they need have been
   * loaded.
   */
  private runPendingSteps(): void {
    clearTimeout(this.timer);
    while (this.pendingSteps > 0 && this.prepareBar()) {
      this.pendingSteps--;
      this.advanceBar('whole');
      this.dataLoader.loadAhead(this.speed);
    }
    this.notifyHost(0);
    if (this.pendingSteps > 0) this.timer = setTimeout(() => this.runPendingSteps(), RETRY_DELAY_MS);
  }

  private notifyHost(minInterval: number): void {
    if (performance.now() - this.hostNotifiedAt < minInterval) return;
    this.hostNotifiedAt = performance.now();
    this.widget.opts.onTrade?.(this.widget);
  }

  private playNextTick(): void {
    let delay = RETRY_DELAY_MS;
    if (!document.hidden && this.prepareBar()) {
      const { anim } = this.replayCandles;
      this.advanceBar('tick');
      this.notifyHost(HOST_UPDATE_INTERVAL_MS);
      delay = Math.max(MIN_TICK_MS, this.speed / (anim?.ticks.length || 1));
    }
    if (this.playing) this.schedulePlay(delay);
  }

  private schedulePlay(ms: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.playNextTick(), ms);
  }

  play(on: boolean): void {
    const { chart } = this.widget;
    const isStopping = this.playing && !on && this.replayCandles.anim !== null;
    this.pause();
    if (isStopping) this.advanceBar('rest');
    if (on && !chart.picking) {
      this.playing = true;
      chart.opts.liveMs = PLAYING_PAINT_INTERVAL_MS;
      this.dataLoader.loadAhead(this.speed);
      this.schedulePlay(PLAYING_PAINT_INTERVAL_MS);
    } else this.notifyHost(0);
    this.widget.replayUi();
  }

  private pause(): void {
    clearTimeout(this.timer);
    this.playing = false;
    this.pendingSteps = 0;
    this.widget.chart.opts.liveMs = this.normalPaintInterval;
  }

  end(): void {
    this.pause();
    this.dataLoader.dispose();
    this.widget.kit?.drawings.replay();
  }
}
