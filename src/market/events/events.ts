/** Lists of big trades and liquidations, with the period for which they are complete. */
import { getTickerAt } from '../exchanges/renamed-coins';

export type TradeSide = 'buy' | 'sell';

export interface TradeOrLiquidation {
  /** The event's id. Events of the same exchange with the same id are duplicates. */
  id: string;
  t: number;
  /** The taker's side. The liquidation of a long position is a sale. */
  side: TradeSide;
  price: number;
  /** The value in dollars. USDT and USDC count as dollars. */
  usd: number;
  /** The number of trades or liquidations that the event combines. */
  n?: number;
  ex: string;
  sym: string;
  pair?: string;
}

/** A trade or liquidation as its source reports it, before it is checked. */
export type RawTradeOrLiquidation = Omit<TradeOrLiquidation, 'side'> & { side: string | null };

export interface EventSeries {
  /**
   * "partial": the source responded, possibly for only a part of the period. "unavailable": no source responded.
   * "unsupported": no source has trades or liquidations of this market.
   */
  state: 'partial' | 'unavailable' | 'unsupported';
  source: string;
  market?: 'spot' | 'futures';
  sym?: string;
  /** The trades or liquidations in ascending order of time. */
  events: TradeOrLiquidation[];
  /** Whether all events between `from` and `to` are known. */
  complete: boolean;
  from: number | null;
  to: number | null;
  archiveComplete?: boolean;
  /** Whether the list includes trades or liquidations that the app's server has recorded. */
  recorded?: boolean;
  /** Whether each event is a sum over a period of time. */
  bars?: boolean;
  sources?: string[];
  failedSources?: string[];
  message?: string;
  /**
   * When the trades or liquidations that the server has recorded begin. Null if the server has none, or if the time
   * isn't known.
   */
  since?: number | null;
  /** For how many days the app's server stores the trades or liquidations that it records. */
  keepDays?: number | null;
}

export function createEmptyEventSeries(state: 'unavailable' | 'unsupported', source = ''): EventSeries {
  return { state, source, events: [], complete: false, from: null, to: null };
}

export interface EventPeriod {
  from: number;
  to: number;
}

const NO_ID = new Set(['', 'undefined', 'null']);

/** Returns the valid events of a period, without duplicates and in ascending order. */
export function normalizeTradesOrLiquidations(
  events: readonly RawTradeOrLiquidation[],
  { from, to }: EventPeriod,
  minUsd = 0,
): TradeOrLiquidation[] {
  const seen = new Set<string>();
  const sound = events.filter((event): event is TradeOrLiquidation => {
    const { id, t, usd, side, ex } = event;
    const key = `${ex}:${id}`;
    if (NO_ID.has(id) || seen.has(key) || (side !== 'buy' && side !== 'sell')) return false;
    if (!Number.isFinite(t) || !Number.isFinite(usd) || usd <= 0 || usd < minUsd || t < from || t > to) return false;
    seen.add(key);
    return true;
  });
  return sound.toSorted((a, b) => a.t - b.t);
}

/**
 * Combines consecutive fills that have the same millisecond, side and exchange into one order. A large order is filled
 * in many parts within a millisecond, and should count once, with its full size.
 */
export function combineFillsToOrders(fills: readonly RawTradeOrLiquidation[]): RawTradeOrLiquidation[] {
  const seen = new Set<string>();
  const joined: (RawTradeOrLiquidation & { n: number })[] = [];
  for (const fill of fills.toSorted((a, b) => a.t - b.t)) {
    const key = `${fill.ex}:${fill.id}`;
    if (!Number.isFinite(fill.t) || !(fill.usd > 0) || seen.has(key)) continue;
    seen.add(key);
    const order = joined.at(-1);
    if (order && order.t === fill.t && order.side === fill.side && order.ex === fill.ex) {
      order.price = (order.price * order.usd + fill.price * fill.usd) / (order.usd + fill.usd);
      order.usd += fill.usd;
      order.n += 1;
    } else {
      joined.push({ ...fill, n: 1 });
    }
  }
  return joined;
}

/** The exchange and symbol that a chart shows. */
export interface EventMarket {
  ex: string;
  sym: string;
}

const QUOTED_IN_DOLLARS = /^([A-Za-z0-9_-]+?)[-_]?(?:USDT|USDC|USD)$/i;

/** Returns the current ticker of the coin of a pair against USDT, USDC or USD; null for other pairs. */
export function getDollarPairCoin(symbol: string): string | null {
  const coin = QUOTED_IN_DOLLARS.exec(symbol)?.[1];
  return coin ? getTickerAt(coin.toUpperCase()) : null;
}
