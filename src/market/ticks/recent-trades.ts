import type { LiveTrade } from './trades';

/** When a coin's list of recent trades has become too long, it is shortened to this many trades. */
export const MAX_RECENT_TRADES = 20_000;
/**
 * A coin's list of recent trades may exceed `MAX_RECENT_TRADES` by this many, so that it isn't shortened with every
 * message.
 */
const SLACK = 2000;

/** The most recent trades of one coin in ascending order. All of them are from the same exchange. */
export class RecentMarketTrades {
  trades: LiveTrade[] = [];
  /** The exchange's id; empty before the first trade. */
  ex = '';
  private ids = new Set<string>();

  resetTo(exchange: string): void {
    this.trades = [];
    this.ids.clear();
    this.ex = exchange;
  }

  /** Adds trades and returns the new ones in ascending order. Trades of another exchange are ignored. */
  add(batch: readonly LiveTrade[]): LiveTrade[] {
    const fresh: LiveTrade[] = [];
    for (const trade of batch) {
      this.ex ||= trade.ex;
      if (trade.ex !== this.ex || this.ids.has(trade.id)) continue;
      this.ids.add(trade.id);
      fresh.push(trade);
    }
    fresh.sort((a, b) => a.t - b.t);
    const late = (fresh[0]?.t ?? Infinity) < (this.trades.at(-1)?.t ?? -Infinity);
    for (const trade of fresh) this.trades.push(trade);
    if (late) this.trades.sort((a, b) => a.t - b.t);
    if (this.trades.length > MAX_RECENT_TRADES + SLACK) {
      for (const old of this.trades.splice(0, this.trades.length - MAX_RECENT_TRADES)) this.ids.delete(old.id);
    }
    return fresh;
  }
}
