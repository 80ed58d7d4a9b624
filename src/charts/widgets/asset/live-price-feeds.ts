/** Updates the last candle of a chart with live prices. One-second candles are made of single trades. */
import { clamp } from '../../../foundation/helpers';
import { MINUTE } from '../../../foundation/time/durations';
import { isTradingView } from '../../../market/archive/instruments';
import type { TimedPrice } from '../../../market/archive/price-changes';
import { candles } from '../../../market/candles';
import { type LiveTrade, ticks, type TradeSubscription } from '../../../market/ticks';
import type { Candle } from '../../model/types';
import type { CandleHistory } from './candle-history';
import { withClosePrice, isRecentQuote, isWithinCandle, moved } from './running-candle';
import type { AssetChartContext } from './types';

/** A chart of one-second candles removes its oldest ones when it has too many, unless the user is looking at them. */
const MOST_SECONDS = 8000;
const DROPPED = 2000;
const OUT_OF_SIGHT = 2500;

export class LivePriceFeeds {
  private seconds: TradeSubscription | null = null;
  private ends: (() => void)[] = [];

  constructor(
    private readonly stage: AssetChartContext,
    private readonly history: CandleHistory,
  ) {
    const { inst, tf } = history;
    if (stage.replay || !ticks.supports(inst)) return;
    if (tf === '1s') this.seconds = ticks.open(inst.sym, (batch) => this.onSeconds(batch));
    // The price for trading is updated as often as the shown one, even if it comes from another exchange.
    const { source } = stage;
    this.ends = Array.from(new Set([source.price, source.ownPrice]), (price) =>
      price.subscribeToMoves(() => price === source.price && this.onTrades()),
    );
  }

  close(): void {
    this.seconds?.close();
    this.seconds = null;
    for (const end of this.ends.splice(0)) end();
  }

  /** Returns the exchange whose trades make the one-second candles; empty before the first trade. */
  exchange(): string {
    return this.seconds?.exchange() ?? '';
  }

  onPrice(price: TimedPrice): void {
    const { history } = this;
    if (history.tf === '1s') return;
    // A price has arrived, so the data source may be available again.
    if (history.drawn !== 'candles') return history.reloadIfOlderThan(MINUTE);
    const last = history.running();
    if (!last) return;
    if (isTradingView(history.inst)) this.onSessionPrice(last, price);
    else if (candles.align(Date.now(), history.tf) - last.t > 1.5 * history.bar) history.reloadIfOlderThan();
    else if (isRecentQuote(price)) history.advance(moved(last, price.p, price.ts, history.tf));
  }

  private onTrades(): void {
    const { price } = this.stage.source;
    const last = this.history.running();
    const now = last && (price.estimateFromTrades(last.c) ?? price.now);
    if (now && !document.hidden) this.onPrice(now);
  }

  /** Updates the last candle of a stock market, where only the data source knows whether a new candle has begun. */
  private onSessionPrice(last: Candle, { p, ts }: TimedPrice): void {
    const { history } = this;
    if (p === last.c || ts < last.t) return;
    if (isWithinCandle(ts, last, history.tf)) history.advance(withClosePrice(last, p));
    else history.reloadIfOlderThan(clamp(history.bar / 2, MINUTE, 15 * MINUTE));
  }

  private onSeconds(batch: readonly LiveTrade[]): void {
    const { stage: widget, history } = this;
    const { chart } = widget;
    if (batch.length === 0 || history.loading || widget.replay) return;
    if (history.drawn === 'nothing') history.draw(ticks.timeBars(batch, history.bar));
    else
      for (const trade of batch) {
        const last = chart.points().at(-1);
        chart.updateLast(ticks.step(last && { ...last, v: last.v ?? null }, trade, { ms: history.bar }));
      }
    const leftEdge = chart.vp ? chart.vp.right - chart.vp.bars : 0;
    if (chart.points().length > MOST_SECONDS && leftEdge > OUT_OF_SIGHT) chart.dropOldest(DROPPED);
    widget.footSource();
  }
}
