import type { FastifyPluginAsync } from 'fastify';
import { Refusal } from '../refusal';
import { coinOf, number, type Query } from './query';

/** One large taker order: time, side, mean price, dollars, fills. */
export type BigTrade = readonly [t: number, side: 'buy' | 'sell', price: number, usd: number, n: number];

/** Exchanges publish only their latest trades: somebody has to write the large ones down. */
export interface TradeRecord {
  keepDays: number;
  /** Where the trades come from. */
  source: string;
  /** The smallest trade on record, in dollars. */
  smallest: number;
  /** Since when the coin's trades are written down without a break; null for a coin that has none there. */
  since(coin: string): number | null | Promise<number | null>;
  trades(coin: string, from: number, to: number): readonly BigTrade[] | Promise<readonly BigTrade[]>;
}

/** More than a chart can show. */
const MOST = 5000;

/** Of too many trades the largest; `min` then tells how large they are at least. */
function largest(trades: readonly BigTrade[], min: number): { items: readonly BigTrade[]; min: number } {
  const items = trades.filter(([, , , usd]) => usd >= min);
  const least = items.map(([, , , usd]) => usd).toSorted((a, b) => b - a)[MOST];
  return least === undefined ? { items, min } : { items: items.filter(([, , , usd]) => usd > least), min: least + 1 };
}

export function bigTrades(record: TradeRecord): FastifyPluginAsync {
  return async (api) => {
    api.get<{ Querystring: Query }>('/bigtrades', async ({ query }) => {
      const coin = coinOf(query);
      const [from, to] = [number(query['from'], 0), number(query['to'], Infinity)];
      const min = Math.max(record.smallest, number(query['min'], 0));
      const since = await Promise.resolve(record.since(coin)).catch(() => {
        throw new Refusal(502, 'source', 'The exchange did not answer');
      });
      const trades = await record.trades(coin, from, Math.min(Date.now(), to));
      return { ...largest(trades, min), since, keepDays: record.keepDays, source: record.source };
    });
  };
}
