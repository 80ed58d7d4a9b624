/** One replay on one chart: plays the candles and passes their prices to the replay's account. */
import { attempt } from '../../app/attempt';
import { fmtCrossTime } from '../../charts/model/time-labels';
import type { Candle, ViewOptions } from '../../charts/model/types';
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import type { ExchangeListing } from '../../charts/widgets/asset/price-source';
import type { Replay } from '../../charts/widgets/asset/types';
import { tfLabel } from '../../charts/widgets/timeframes';
import { T } from '../../foundation/i18n';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { type ChartTimeframe, getCandleEnd, getTimeframeLength } from '../../market/bars/timeframes';
import type { Account } from '../account/account';
import { fillText } from '../account/texts';
import type { Fill } from '../account/types';
import { ReplayDataLoader } from './data-loader';
import { copyBar, type OnPriceMove, type ReplayTape } from './tape';
import { tickAlongPriceMove } from './walk-price';
import { toast } from '../../foundation/ui/toasts';

/** How long one candle is played, in milliseconds. */
export const SPEEDS = [3000, 1000, 500, 300, 100] as const;
const BARS_IN_VIEW = 150;
const SHORTEST_TICK = 16;
const PLAYING_LIVE_MS = 30;
const WAIT_MS = 400;
const HOST_TOLD_EVERY = 250;

export function toastReplayFill(fill: Fill): void {
  toast(fillText(fill), fill.pnl > 0 ? 'ok' : fill.liq ? 'err' : '', 3000);
}

export class ReplaySession implements Replay {
  playing = false;
  supply: ReplayDataLoader;
  private venue: ExchangeListing | null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** The number of candles to finish immediately. */
  private steps = 0;
  private toldAt = 0;
  private readonly ownLiveMs: number | undefined;

  constructor(
    private readonly widget: AssetChart,
    readonly tape: ReplayTape,
    readonly acct: Account,
    public speed: number,
    loadedTo: number,
  ) {
    this.ownLiveMs = widget.chart.opts.liveMs;
    this.venue = widget.source.venue;
    this.supply = this.newSupply(loadedTo);
    widget.kit?.drawings.replay(() => (widget.chart.picking ? Infinity : (tape.next?.t ?? tape.moment)));
  }

  get t(): number {
    return this.tape.t;
  }

  get moment(): number {
    return this.tape.moment;
  }

  get tf(): ChartTimeframe {
    return this.tape.tf;
  }

  price(): number {
    return this.tape.price;
  }

  private newSupply(loadedTo: number): ReplayDataLoader {
    const dataLoader = new ReplayDataLoader(this.tape, this.widget.inst, loadedTo, () => {
      this.widget.footSource();
      if (this.steps > 0) this.walk();
    });
    dataLoader.stock(this.speed);
    return dataLoader;
  }

  private clock(): { tfMs: number; intraday: boolean; seconds: boolean } {
    const tfMs = getTimeframeLength(this.tf);
    return { tfMs, intraday: tfMs < DAY, seconds: tfMs < MINUTE };
  }

  footText(): string {
    const { intraday, seconds } = this.clock();
    const { subOk, subTf } = this.supply;
    const inside = subOk && subTf && T('внутри бара — {tf}', { tf: tfLabel(subTf) });
    const parts = [T('Симулятор торговли'), fmtCrossTime(this.t, intraday, seconds), tfLabel(this.tf), inside];
    return parts.filter(Boolean).join(' · ');
  }

  /**
   * Shows the candles up to the current time of the replay. While the user picks the first candle, all loaded candles
   * are shown.
   */
  show(view?: ViewOptions): void {
    const { widget, tape: replayCandles } = this;
    const { chart, fmt } = widget;
    const points = chart.picking ? replayCandles.all.map(copyBar) : replayCandles.shown();
    const from = replayCandles.all[Math.max(0, replayCandles.idx - BARS_IN_VIEW)]?.t ?? 0;
    chart.set(
      { points, ...this.clock(), fmt, priceAxis: true, refLines: widget.refLines() },
      view ?? { range: { from } },
    );
    this.markForming();
    widget.replayUi();
  }

  private markForming(): void {
    const { data, picking } = this.widget.chart;
    const until = getCandleEnd(this.tape.all.at(-1)?.t ?? 0, this.tf);
    if (data) data.playback = { forming: (!picking && this.tape.anim?.bar.t) || null, until };
  }

  cut(candles: readonly Candle[], loadedTo: number): void {
    const { widget, tape: replayCandles } = this;
    const sameMarket = widget.inst.key === this.supply.inst.key;
    if (widget.state.tf === replayCandles.tf && sameMarket) {
      // The same timeframe was loaded again. Only older and newer candles are added.
      replayCandles.addOlder(widget.chart.points());
      if (candles.some(({ t }) => t === replayCandles.all[0]?.t)) replayCandles.addOlder(candles);
      if (candles.some(({ t }) => t === replayCandles.all.at(-1)?.t)) replayCandles.addNewer(candles, Date.now());
      return this.show({ keepView: true });
    }
    // Prices differ between exchanges. Changing the exchange with an open position would make an unfair profit or loss.
    if (!sameMarket && this.acct.positions().length + this.acct.openOrders().length > 0)
      return this.turnBack(T('Сначала закройте позицию и отмените ордера'));
    if (this.playing && replayCandles.anim) this.form('rest');
    if (!replayCandles.switchTimeframe(candles, widget.state.tf, Date.now())) return this.turnBack();
    this.supply.drop();
    this.venue = widget.source.venue;
    this.supply = this.newSupply(loadedTo);
    this.show();
  }

  private turnBack(reason = T('Нет данных')): void {
    const { widget } = this;
    toast(reason, 'err');
    widget.setTf(this.tf);
    if (widget.inst.key !== this.supply.inst.key) widget.setVenue(this.venue);
    widget.opts.onReplay?.(widget);
  }

  private readonly move: OnPriceMove = (from, to, t) => {
    const fills = tickAlongPriceMove(this.acct, this.widget.paperKey(), from, to, t);
    for (const fill of fills) toastReplayFill(fill);
    for (const text of fills.unpaid ?? []) toast(text, 'err', 3000);
  };

  /**
   * Whether the current candle can continue. It waits for the lower timeframe, so that the path of the price doesn't
   * depend on the speed.
   */
  private settled(): boolean {
    const { anim } = this.tape;
    // If the candle was already partly played in another timeframe, only the lower timeframe shows which highs and lows
    // are past and must not fill orders again.
    return anim !== null && (anim.k > 0 || !this.supply.isWaitingForLower(anim.whole, anim.since > anim.whole.t));
  }

  /**
   * Opens the next candle, unless one is in progress. Returns false if the replay has to wait. If there are no more
   * candles, the replay stops.
   */
  private ready(): boolean {
    const { tape: replayCandles, widget, supply: dataLoader } = this;
    const { next, anim } = replayCandles;
    if (anim) return this.settled();
    const { failed } = dataLoader;
    dataLoader.stock(this.speed);
    if (!next) {
      if (dataLoader.loadedTo === Infinity) toast(T('Симулятор дошёл до последнего бара'));
      else if (failed) toast(T('Нет данных'), 'err');
      if (dataLoader.loadedTo === Infinity || failed) this.play(false);
      return false;
    }
    replayCandles.open(next, this.move);
    this.drawLast();
    attempt('replay open', () => widget.onReplayOpen?.(copyBar(next), replayCandles.idx + 1));
    return this.settled();
  }

  private drawLast(): void {
    const { anim, all, idx } = this.tape;
    const bar = anim?.bar ?? all[idx];
    this.markForming();
    this.widget.chart.updateLast(bar && copyBar(bar));
  }

  /**
   * Continues the current candle by one tick, to its end ("whole"), or to the next price that exists in every timeframe
   * ("rest").
   */
  private form(amount: 'tick' | 'whole' | 'rest'): void {
    const { tape: replayCandles, widget } = this;
    const { next } = replayCandles;
    if (!next) return;
    const tick = (): void => replayCandles.advance(this.supply.getLowerCandles(next), this.speed, this.move);
    if (amount === 'rest') replayCandles.rest(this.move);
    else tick();
    if (amount === 'whole') while (replayCandles.anim) tick();
    this.drawLast();
    if (!replayCandles.anim) attempt('replay bar', () => widget.onReplayBar?.(copyBar(next), replayCandles.idx));
    widget.replayUi();
    widget.ct?.refresh();
  }

  step(): void {
    if (this.widget.chart.picking) return;
    if (this.playing) this.play(false);
    this.steps++;
    this.walk();
  }

  /**
   * Finishes as many of the requested candles as possible. The others wait until their lower timeframe has been loaded.
   */
  private walk(): void {
    clearTimeout(this.timer);
    while (this.steps > 0 && this.ready()) {
      this.steps--;
      this.form('whole');
      this.supply.stock(this.speed);
    }
    this.tellHost(0);
    if (this.steps > 0) this.timer = setTimeout(() => this.walk(), WAIT_MS);
  }

  private tellHost(minInterval: number): void {
    if (performance.now() - this.toldAt < minInterval) return;
    this.toldAt = performance.now();
    this.widget.opts.onTrade?.(this.widget);
  }

  private run(): void {
    let delay = WAIT_MS;
    if (!document.hidden && this.ready()) {
      const { anim } = this.tape;
      this.form('tick');
      this.tellHost(HOST_TOLD_EVERY);
      delay = Math.max(SHORTEST_TICK, this.speed / (anim?.ticks.length || 1));
    }
    if (this.playing) this.runIn(delay);
  }

  private runIn(ms: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.run(), ms);
  }

  play(on: boolean): void {
    const { chart } = this.widget;
    const isStopping = this.playing && !on && this.tape.anim !== null;
    this.pause();
    if (isStopping) this.form('rest');
    if (on && !chart.picking) {
      this.playing = true;
      chart.opts.liveMs = PLAYING_LIVE_MS;
      this.supply.stock(this.speed);
      this.runIn(PLAYING_LIVE_MS);
    } else this.tellHost(0);
    this.widget.replayUi();
  }

  private pause(): void {
    clearTimeout(this.timer);
    this.playing = false;
    this.steps = 0;
    this.widget.chart.opts.liveMs = this.ownLiveMs;
  }

  end(): void {
    this.pause();
    this.supply.drop();
    this.widget.kit?.drawings.replay();
  }
}
