/**
 * Moves the last candle with every trade, between the app's slower quotes. The trades are one exchange's, so they are
 * scaled to the level of the chart's own prices.
 */
import { longAgo } from '../../../foundation/time/age';
import type { TimedPrice } from '../../../market/archive/price-changes';
import { type LiveTrade, ticks, type TradeHandle } from '../../../market/ticks';
import type { History } from './history';
import { moved } from './running-candle';
import type { Stage } from './types';

/** The least time between two moves, and how long a trade is news. */
const FLOW_MS = 200;
const FLOW_FRESH = 8000;
/** Trades further than this share from the chart's prices are another market's. */
const FLOW_FAR = 0.03;

function near(ratio: number): boolean {
  return Math.abs(ratio - 1) <= FLOW_FAR;
}

export class TradeFlow {
  private readonly stream: TradeHandle;
  /** The chart's price to the trades'. */
  private ratio: number | null = null;
  /** The same, as the quotes alone have told it. Before the first one the last close gives a guess, which may be old. */
  private quoted: number | null = null;
  private trade: { p: number; t: number; cameAt: number } | null = null;
  private appliedAt = -Infinity;
  private pending: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly stage: Stage,
    private readonly history: History,
  ) {
    this.stream = ticks.open(history.inst.sym, (batch) => this.hear(batch.at(-1)));
  }

  close(): void {
    clearTimeout(this.pending);
    this.stream.close();
  }

  private hear(trade: LiveTrade | undefined): void {
    const now = Date.now();
    if (!trade || !(trade.p > 0 && now - trade.t <= FLOW_FRESH)) return;
    this.trade = { p: trade.p, t: Math.min(trade.t, now), cameAt: now };
    const due = (): void => {
      this.pending = undefined;
      this.apply();
    };
    this.pending ??= setTimeout(due, Math.max(0, this.appliedAt + FLOW_MS - performance.now()));
  }

  /** Takes a quote of the chart's own source as the level. Answers whether the trades drive the candle, and not the quote. */
  anchor({ p, ts }: TimedPrice): boolean {
    if (!this.trade || longAgo(this.trade.cameAt, FLOW_FRESH)) return false;
    const ratio = p / this.trade.p;
    if (!longAgo(ts, FLOW_FRESH))
      this.ratio = this.quoted = near(ratio) ? 0.7 * (this.quoted ?? ratio) + 0.3 * ratio : null;
    return this.ratio !== null;
  }

  apply(): void {
    this.appliedAt = performance.now();
    const { trade, history } = this;
    const last = history.running();
    if (!trade || !last || document.hidden) return;
    const ratio = this.ratio ?? last.c / trade.p;
    const price = trade.p * ratio;
    this.ratio = near(ratio) && near(price / last.c) ? ratio : null;
    if (this.ratio === null) return void (this.quoted = null);
    // A guessed level is good enough to look at, but no order may fill at it.
    if (this.quoted !== null) this.stage.sawPrice(price);
    history.advance(moved(last, price, trade.t, history.tf));
  }
}
