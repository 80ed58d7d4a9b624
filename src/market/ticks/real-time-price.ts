/**
 * The current price of an instrument. It follows the instrument's quotes and, between them, the trades of one exchange,
 * adjusted to the quotes. Charts, buttons and demo accounts receive the same price at the same moment. Otherwise a user
 * could buy at an older price and sell at a newer one.
 */
import { clamp } from '../../foundation/helpers';
import { isOlderThan } from '../../foundation/time/age';
import { on } from '../../foundation/bus';
import { MINUTE } from '../../foundation/time/durations';
import { getInstrumentQuote, type TimedPrice } from '../archive/price-changes';
import { type LiveTrade, ticks, type TradeSubscription } from '../ticks';
import type { Instrument, InstrumentKey } from '../types';

/** The shortest time between two published prices that come from trades. */
const MIN_INTERVAL_MS = 200;
/** A trade older than this isn't used. */
const TRADE_MAX_AGE_MS = 8000;
const MAX_RECENT_PRICES = TRADE_MAX_AGE_MS / MIN_INTERVAL_MS;
/**
 * A trade isn't used if its price differs from the quotes by more than this fraction, because it probably comes from
 * another market.
 */
const MAX_DIFFERENCE = 0.03;

/** `at` is the time from which the price dates, in milliseconds; 0 if it is unknown. */
type PriceListener = (key: InstrumentKey, price: number, at: number) => void;

const prices = new Map<InstrumentKey, RealTimePriceFeed>();
const listeners = new Set<PriceListener>();

function isNearOne(ratio: number): boolean {
  return Math.abs(ratio - 1) <= MAX_DIFFERENCE;
}

export class RealTimePriceFeed {
  /** The price that listeners received last. */
  latest: TimedPrice | null = null;
  private quote: TimedPrice | null = null;
  private trade: (Pick<LiveTrade, 'p' | 't' | 'ex'> & { cameAt: number }) | null = null;
  /** The factor that adjusts the price of a trade to the quotes. Null while it is unknown or too far from 1. */
  private tradeToQuoteRatio: number | null = null;
  /**
   * The ratio of quoted prices to trade prices, calculated only from quotes that arrived while there were recent
   * trades.
   */
  private confirmedRatio: number | null = null;
  private estimatedRatio: number | null = null;
  /** The trade prices that were used before the current one, each with the time until which it was used. */
  private recentTradePrices: { p: number; until: number }[] = [];
  private publishedTradePrice: number | null = null;
  private stream: TradeSubscription | null = null;
  private readonly followers = new Set<{ hear: () => void }>();
  private publishedAt = -Infinity;
  private pending: ReturnType<typeof setTimeout> | undefined;

  constructor(public inst: Instrument) {}

  /** The current price. Null if none is known or if the latest one is older than a minute. */
  get current(): number | null {
    return this.latest && !isOlderThan(this.latest.ts, MINUTE) ? this.latest.p : null;
  }

  /** Updates the price from the latest quote that the app has received. */
  refresh(): void {
    const quote = getInstrumentQuote(this.inst);
    if (quote) this.updateFromQuote(quote);
  }

  updateFromQuote(quote: TimedPrice): void {
    const { trade } = this;
    if (quote.p === this.quote?.p && quote.ts === this.quote.ts) return;
    this.quote = quote;
    if (!trade || isOlderThan(trade.cameAt, TRADE_MAX_AGE_MS)) return this.publish(quote);
    // Trades are newer than a quote. So a quote only adjusts the ratio between quotes and trade prices, in small steps,
    // and only when no trade of the last seconds explains the quote. Otherwise the price would move back after each
    // jump, and a user could profit from that.
    if (!isOlderThan(quote.ts, TRADE_MAX_AGE_MS)) {
      const lately = [
        trade.p,
        ...this.recentTradePrices.filter(({ until }) => !isOlderThan(until, TRADE_MAX_AGE_MS)).map(({ p }) => p),
      ];
      const then = this.confirmedRatio === null ? trade.p : quote.p / this.confirmedRatio;
      const level = quote.p / clamp(then, Math.min(...lately), Math.max(...lately));
      this.tradeToQuoteRatio = this.confirmedRatio = isNearOne(level)
        ? 0.7 * (this.confirmedRatio ?? level) + 0.3 * level
        : null;
    }
    if (this.tradeToQuoteRatio === null) this.publish(quote);
    else this.publish({ p: trade.p * this.tradeToQuoteRatio, ts: trade.t }, Date.now());
  }

  /**
   * Keeps the price up to date with new trades until the returned function is called. After new trades, `hear` is
   * called at most five times a second.
   */
  subscribeToMoves(hear: () => void): () => void {
    const follower = { hear };
    this.followers.add(follower);
    if (!this.stream) {
      if (!this.isCurrent()) this.tradeToQuoteRatio = this.confirmedRatio = this.estimatedRatio = null;
      this.stream = ticks.open(this.inst.sym, (batch) => this.handleTrade(batch.at(-1)));
    }
    return () => {
      if (!this.followers.delete(follower) || this.followers.size > 0) return;
      clearTimeout(this.pending);
      this.pending = undefined;
      this.stream?.close();
      this.stream = null;
    };
  }

  /**
   * Estimates the price from trades while there is no current quote. `close` is the close of the chart's last candle.
   * The result is only displayed; no demo order is executed at it. Returns null if there is a current quote, if there
   * are no trades, or if their price is too far from `close`.
   */
  estimateFromTrades(close: number): TimedPrice | null {
    const { trade } = this;
    if (!trade || this.isCurrent()) return null;
    this.estimatedRatio ??= close / trade.p;
    const p = trade.p * this.estimatedRatio;
    if (isNearOne(this.estimatedRatio) && isNearOne(p / close)) return { p, ts: trade.t };
    this.estimatedRatio = null;
    return null;
  }

  private isCurrent(): boolean {
    return this.current !== null;
  }

  private handleTrade(trade: LiveTrade | undefined): void {
    const now = Date.now();
    const { trade: last } = this;
    if (!trade || !(trade.p > 0 && now - trade.t <= TRADE_MAX_AGE_MS)) return;
    const { p, ex } = trade;
    if (last && ex !== last.ex) {
      this.tradeToQuoteRatio = this.confirmedRatio = this.publishedTradePrice = null;
      this.recentTradePrices = [];
    } else if (last && trade.t < last.t && last.t <= now) return;
    this.trade = { p, ex, t: Math.min(trade.t, now), cameAt: now };
    this.pending ??= setTimeout(
      () => this.publishLastTrade(),
      Math.max(0, this.publishedAt + MIN_INTERVAL_MS - performance.now()),
    );
  }

  private publishLastTrade(): void {
    this.pending = undefined;
    this.publishedAt = performance.now();
    const { trade, latest: now } = this;
    if (this.publishedTradePrice !== null)
      this.recentTradePrices = [...this.recentTradePrices, { p: this.publishedTradePrice, until: Date.now() }].slice(
        -MAX_RECENT_PRICES,
      );
    this.publishedTradePrice = trade?.p ?? null;
    if (trade && now) {
      // The ratio is chosen so that the first trade continues from the last published price without a jump.
      if (this.isCurrent()) this.tradeToQuoteRatio ??= now.p / trade.p;
      const p = trade.p * (this.tradeToQuoteRatio ?? NaN);
      if (isNearOne(this.tradeToQuoteRatio ?? NaN) && isNearOne(p / now.p))
        this.publish({ p, ts: trade.t }, Date.now());
      else this.tradeToQuoteRatio = this.confirmedRatio = null;
    }
    for (const { hear } of this.followers) hear();
  }

  private publish(price: TimedPrice, at = price.ts): void {
    this.latest = price;
    for (const hear of listeners) hear(this.inst.key, price.p, at);
  }
}

/**
 * Recalculates a relative change for a newer price. `change` is the change up to `originalPrice`. The result is the
 * change up to `price` from the same earlier price.
 */
export const adjustChangeToPrice = (price: number, change: number, originalPrice: number): number =>
  ((1 + change) * price) / originalPrice - 1;

export function getRealTimePriceFeed(inst: Instrument): RealTimePriceFeed {
  const price = prices.get(inst.key) ?? new RealTimePriceFeed(inst);
  prices.set(inst.key, price);
  if (!price.latest) price.refresh();
  return price;
}

/** Calls a function with every new price of every instrument in use. Returns a function that ends this. */
export function onRealTimePrice(listener: PriceListener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

for (const event of ['live', 'quotes'] as const)
  on(event, () => {
    for (const price of prices.values()) price.refresh();
  });
