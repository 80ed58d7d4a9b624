/** Updates the last candle of a chart with live prices. One-second candles are made of single trades. */
import { clamp } from '../../../foundation/helpers';
import { MINUTE } from '../../../foundation/time/durations';
import { isTradingViewInstrument } from '../../../market/archive/instruments';
import type { TimedPrice } from '../../../market/archive/price-changes';
import { candles } from '../../../market/candles';
import { ex } from '../../../market/ex';
import { isExchangeOpen } from '../../../market/shares/opening-hours';
import { type LiveTrade, ticks, type TradeSubscription } from '../../../market/ticks';
import type { Candle } from '../../model/types';
import type { AssetChartCandles } from './candle-history';
import { applyPriceToCandle, isPriceFromLastMinute, isWithinCandle, updateOrStartCandle } from './running-candle';
import type { AssetChartContext } from './types';

/**
 * A chart of one-second candles removes its oldest ones when it has more than this number, unless the user is looking
 * at them.
 */
const MAX_SECOND_CANDLES = 8000;
const CANDLES_TO_DROP = 2000;
const MIN_DISTANCE_FROM_VIEW = 2500;

export class LiveCandleUpdater {
  private secondTrades: TradeSubscription | null = null;
  private unsubscribers: (() => void)[] = [];

  constructor(
    private readonly widget: AssetChartContext,
    private readonly history: AssetChartCandles,
  ) {
    const { inst, tf } = history;
    if (widget.replay || !ticks.supports(inst)) return;
    if (tf === '1s') this.secondTrades = ticks.open(inst.sym, (batch) => this.handleSecondTrades(batch));
    // The chart may show the price of another exchange than the one for trading. Both prices are subscribed to, so that
    // they are updated equally often.
    const { source } = widget;
    this.unsubscribers = Array.from(new Set([source.price, source.ownPrice]), (price) =>
      price.subscribeToMoves(() => price === source.price && this.handleTrades()),
    );
  }

  close(): void {
    this.secondTrades?.close();
    this.secondTrades = null;
    for (const end of this.unsubscribers.splice(0)) end();
  }

  /**
   * Returns the exchange whose trades make the one-second candles. The text is empty before the first trade and for all
   * other timeframes.
   */
  exchange(): string {
    return this.secondTrades?.exchange() ?? '';
  }

  onPrice(price: TimedPrice): void {
    const { history } = this;
    if (history.tf === '1s') return;
    // No candles have been loaded yet, so the chart is empty or shows the diary's daily prices. A price has arrived, so
    // the data source may be available again.
    if (history.shownData !== 'candles') return history.reloadIfOlderThan(MINUTE);
    // The chart shows the average price, because the chosen exchange had refused the user's region. In another network,
    // the exchange may answer again.
    if (history.inst.fallback && !ex.blocked(history.inst.src)) history.reloadIfOlderThan(MINUTE);
    const last = history.getRunningCandle();
    if (!last) return;
    if (isTradingViewInstrument(history.inst)) this.handleSessionPrice(last, price);
    else if (candles.align(Date.now(), history.tf) - last.t > 1.5 * history.candleLengthMs) history.reloadIfOlderThan();
    else if (isPriceFromLastMinute(price))
      history.updateRunningCandle(updateOrStartCandle(last, price.p, price.ts, history.tf));
  }

  private handleTrades(): void {
    const { price } = this.widget.source;
    const last = this.history.getRunningCandle();
    const now = last && (price.estimateFromTrades(last.c) ?? price.latest);
    if (now && !document.hidden) this.onPrice(now);
  }

  /**
   * Updates the last candle of an instrument from TradingView. If the price is later than this candle, the candles are
   * loaded again, because only the data source knows when the market is open. After the exchange has closed, there are
   * hardly any new candles, so they are loaded less often.
   */
  private handleSessionPrice(last: Candle, { p, ts }: TimedPrice): void {
    const { history } = this;
    if (p === last.c || ts < last.t) return;
    if (isWithinCandle(ts, last, history.tf)) history.updateRunningCandle(applyPriceToCandle(last, p));
    else if (isExchangeOpen(history.inst.sym, ts)) history.reloadIfOlderThan(MINUTE);
    else history.reloadIfOlderThan(clamp(history.candleLengthMs / 2, MINUTE, 15 * MINUTE));
  }

  private handleSecondTrades(batch: readonly LiveTrade[]): void {
    const { widget, history } = this;
    const { chart } = widget;
    if (batch.length === 0 || history.loading || widget.replay) return;
    if (history.shownData === 'nothing') history.showCandles(ticks.timeBars(batch, history.candleLengthMs));
    else
      for (const trade of batch) {
        const last = chart.points().at(-1);
        chart.updateLast(ticks.step(last && { ...last, v: last.v ?? null }, trade, { ms: history.candleLengthMs }));
      }
    const leftEdge = chart.vp ? chart.vp.right - chart.vp.bars : 0;
    if (chart.points().length > MAX_SECOND_CANDLES && leftEdge > MIN_DISTANCE_FROM_VIEW)
      chart.dropOldest(CANDLES_TO_DROP);
    widget.footSource();
  }
}
