/**
 * What an instrument costs from moment to moment: its own quotes and, between them, one exchange's trades at the level
 * of those quotes. All who show or trade it hear this one price at the same moment: where two prices of one thing are
 * known, a person buys at the older and sells at the newer.
 */
import { clamp } from '../../foundation/helpers';
import { isOlderThan } from '../../foundation/time/age';
import { QZ } from '../../foundation/qz';
import { MINUTE } from '../../foundation/time/durations';
import { getMarketQuote, type TimedPrice } from '../archive/price-changes';
import { type LiveTrade, ticks, type TradeSubscription } from '../ticks';
import type { Instrument, InstrumentKey } from '../types';

/** The least time between two prices made of trades, and how long a trade is news. */
const EVERY_MS = 200;
const FRESH_MS = 8000;
const MOST_LATELY = FRESH_MS / EVERY_MS;
/** Trades further than this share from the quotes are another market's. */
const FAR = 0.03;

/** `at`: when the price was known first. */
type Listener = (key: InstrumentKey, price: number, at: number) => void;

const prices = new Map<InstrumentKey, RealTimePrice>();
const listeners = new Set<Listener>();

function near(ratio: number): boolean {
  return Math.abs(ratio - 1) <= FAR;
}

export class RealTimePrice {
  /** What everybody was told last. */
  now: TimedPrice | null = null;
  private quote: TimedPrice | null = null;
  private trade: (Pick<LiveTrade, 'p' | 't' | 'ex'> & { cameAt: number }) | null = null;
  /** The quotes' price to the trades'. */
  private level: number | null = null;
  /** The same, as only quotes have told it that came while there were trades. */
  private quotedLevel: number | null = null;
  private guessed: number | null = null;
  /** The trades that made the prices before this one, and until when. */
  private lately: { p: number; until: number }[] = [];
  private made: number | null = null;
  private stream: TradeSubscription | null = null;
  private readonly followers = new Set<{ hear: () => void }>();
  private madeAt = -Infinity;
  private pending: ReturnType<typeof setTimeout> | undefined;

  constructor(public inst: Instrument) {}

  /** Null once nothing has moved it for a while. */
  get current(): number | null {
    return this.now && !isOlderThan(this.now.ts, MINUTE) ? this.now.p : null;
  }

  /** Takes up what the app's loop has heard meanwhile. */
  refresh(): void {
    const quote = getMarketQuote(this.inst);
    if (quote) this.updateFromQuote(quote);
  }

  updateFromQuote(quote: TimedPrice): void {
    const { trade } = this;
    if (quote.p === this.quote?.p && quote.ts === this.quote.ts) return;
    this.quote = quote;
    if (!trade || isOlderThan(trade.cameAt, FRESH_MS)) return this.tell(quote);
    // The trades are ahead of a quote: it only corrects their level, by degrees, and only where no trade of the last
    // seconds explains it. Else the price would go back after every jump, and a person could foresee that.
    if (!isOlderThan(quote.ts, FRESH_MS)) {
      const lately = [trade.p, ...this.lately.filter(({ until }) => !isOlderThan(until, FRESH_MS)).map(({ p }) => p)];
      const then = this.quotedLevel === null ? trade.p : quote.p / this.quotedLevel;
      const level = quote.p / clamp(then, Math.min(...lately), Math.max(...lately));
      this.level = this.quotedLevel = near(level) ? 0.7 * (this.quotedLevel ?? level) + 0.3 * level : null;
    }
    if (this.level === null) this.tell(quote);
    else this.tell({ p: trade.p * this.level, ts: trade.t }, Date.now());
  }

  /** Has the price move with every trade, until the returned function is called. */
  subscribeToMoves(hear: () => void): () => void {
    const follower = { hear };
    this.followers.add(follower);
    if (!this.stream) {
      if (!this.isCurrent()) this.level = this.quotedLevel = this.guessed = null;
      this.stream = ticks.open(this.inst.sym, (batch) => this.traded(batch.at(-1)));
    }
    return () => {
      if (!this.followers.delete(follower) || this.followers.size > 0) return;
      clearTimeout(this.pending);
      this.pending = undefined;
      this.stream?.close();
      this.stream = null;
    };
  }

  /** What the trades say while no quote has told their level: good enough to look at, but nobody trades at it. */
  estimateFromTrades(close: number): TimedPrice | null {
    const { trade } = this;
    if (!trade || this.isCurrent()) return null;
    this.guessed ??= close / trade.p;
    const p = trade.p * this.guessed;
    if (near(this.guessed) && near(p / close)) return { p, ts: trade.t };
    this.guessed = null;
    return null;
  }

  private isCurrent(): boolean {
    return this.current !== null;
  }

  private traded(trade: LiveTrade | undefined): void {
    const now = Date.now();
    const { trade: last } = this;
    if (!trade || !(trade.p > 0 && now - trade.t <= FRESH_MS)) return;
    const { p, ex } = trade;
    if (last && ex !== last.ex) {
      this.level = this.quotedLevel = this.made = null;
      this.lately = [];
    } else if (last && trade.t < last.t && last.t <= now) return;
    this.trade = { p, ex, t: Math.min(trade.t, now), cameAt: now };
    this.pending ??= setTimeout(() => this.move(), Math.max(0, this.madeAt + EVERY_MS - performance.now()));
  }

  private move(): void {
    this.pending = undefined;
    this.madeAt = performance.now();
    const { trade, now } = this;
    if (this.made !== null) this.lately = [...this.lately, { p: this.made, until: Date.now() }].slice(-MOST_LATELY);
    this.made = trade?.p ?? null;
    if (trade && now) {
      // The first trade goes on from the price that everybody knows.
      if (this.isCurrent()) this.level ??= now.p / trade.p;
      const p = trade.p * (this.level ?? NaN);
      if (near(this.level ?? NaN) && near(p / now.p)) this.tell({ p, ts: trade.t }, Date.now());
      else this.level = this.quotedLevel = null;
    }
    for (const { hear } of this.followers) hear();
  }

  private tell(price: TimedPrice, at = price.ts): void {
    this.now = price;
    for (const hear of listeners) hear(this.inst.key, price.p, at);
  }
}

/** What a change that was told with one price has become at another. */
export const adjustChangeToPrice = (price: number, change: number, toldWith: number): number =>
  ((1 + change) * price) / toldWith - 1;

export function getRealTimePrice(inst: Instrument): RealTimePrice {
  const price = prices.get(inst.key) ?? new RealTimePrice(inst);
  prices.set(inst.key, price);
  if (!price.now) price.refresh();
  return price;
}

/** Hears every price of every instrument that somebody shows or trades, until the returned function is called. */
export function onRealTimePrice(hear: Listener): () => void {
  listeners.add(hear);
  return () => listeners.delete(hear);
}

for (const event of ['live', 'quotes'] as const)
  QZ.on(event, () => {
    for (const price of prices.values()) price.refresh();
  });
