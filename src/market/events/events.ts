/** Big trades and liquidations as lists of events, and what is known of their coverage. */

export type TradeSide = 'buy' | 'sell';

export interface ChartEvent {
  /** Unique within its exchange. */
  id: string;
  t: number;
  /** The taker's side; a liquidated long is a forced sale. */
  side: TradeSide;
  price: number;
  /** Dollars; USDT and USDC count as dollars. */
  usd: number;
  /** How many fills, trades or liquidations it stands for. */
  n?: number;
  ex: string;
  sym: string;
  pair?: string;
}

/** As it came from outside: nothing of it is certain yet. */
export type RawChartEvent = Omit<ChartEvent, 'side'> & { side: string | null };

export interface EventSeries {
  /** "partial": the source answered, possibly with a part of the period. */
  state: 'partial' | 'unavailable' | 'unsupported';
  source: string;
  market?: 'spot' | 'futures';
  sym?: string;
  /** Ascending. */
  events: ChartEvent[];
  /** Every event between `from` and `to` is known. */
  complete: boolean;
  from: number | null;
  to: number | null;
  archiveComplete?: boolean;
  /** The events come from the server's recordings. */
  recorded?: boolean;
  /** They are sums of time buckets. */
  bars?: boolean;
  sources?: string[];
  failedSources?: string[];
  message?: string;
  /** Since when, and for how many days, the server keeps such events; null while it has none. */
  since?: number | null;
  keepDays?: number | null;
}

export function missing(state: 'unavailable' | 'unsupported', source = ''): EventSeries {
  return { state, source, events: [], complete: false, from: null, to: null };
}

export interface EventPeriod {
  from: number;
  to: number;
}

const NO_ID = new Set(['', 'undefined', 'null']);

/** The sound events of a period, each once, ascending. */
export function normalize(events: readonly RawChartEvent[], { from, to }: EventPeriod, min = 0): ChartEvent[] {
  const seen = new Set<string>();
  const sound = events.filter((event): event is ChartEvent => {
    const { id, t, usd, side, ex } = event;
    const key = `${ex}:${id}`;
    if (NO_ID.has(id) || seen.has(key) || (side !== 'buy' && side !== 'sell')) return false;
    if (!Number.isFinite(t) || !Number.isFinite(usd) || usd <= 0 || usd < min || t < from || t > to) return false;
    seen.add(key);
    return true;
  });
  return sound.toSorted((a, b) => a.t - b.t);
}

/**
 * One large order fills at several prices within one millisecond; joined it counts once, at its
 * full size. Fills of another side in between are another order.
 */
export function orders(fills: readonly RawChartEvent[]): RawChartEvent[] {
  const seen = new Set<string>();
  const joined: (RawChartEvent & { n: number })[] = [];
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

/** The market that a chart shows. */
export interface EventMarket {
  ex: string;
  sym: string;
}

const QUOTED_IN_DOLLARS = /^([A-Za-z0-9_-]+?)[-_]?(?:USDT|USDC|USD)$/i;

/** The coin of a symbol that is quoted in dollars, else null. */
export function coinOf(symbol: string): string | null {
  return QUOTED_IN_DOLLARS.exec(symbol)?.[1]?.toUpperCase() ?? null;
}
