import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { clientAddressOf } from '../requests/kit/client-info';
import { NonNegativeNumber, withQuerySchema, CoinSymbol, EpochMs } from '../requests/kit/query';
import { HttpError } from '../requests/kit/http-error';

/** One large taker order: time, side, mean price, dollars, fills. */
export type BigTrade = readonly [t: number, side: 'buy' | 'sell', price: number, usd: number, n: number];

/** Exchanges publish only their latest trades: somebody has to write the large ones down. */
export interface BigTradeSource {
  keepDays: number;
  /** Where the trades come from. */
  source: string;
  /** The smallest trade on record, in dollars. */
  minUsd: number;
  /** Since when the coin's trades are written down without a break; null for a coin that has none there. `site` asks. */
  since(coin: string, site: string): number | null | Promise<number | null>;
  /** Oldest first, in parts. */
  trades(coin: string, from: number, to: number): AsyncIterable<readonly BigTrade[]>;
}

const QUERY = {
  sym: CoinSymbol,
  from: Type.Optional(EpochMs),
  to: Type.Optional(EpochMs),
  min: Type.Optional(NonNegativeNumber),
};

/** More than a chart can show. */
const MOST = 5000;

/** Of too many trades the largest; `min` then tells how large they are at least. */
function largest(trades: readonly BigTrade[], min: number): { items: readonly BigTrade[]; min: number } {
  const items = trades.filter(([, , , usd]) => usd >= min);
  const least = items.map(([, , , usd]) => usd).toSorted((a, b) => b - a)[MOST];
  return least === undefined ? { items, min } : { items: items.filter(([, , , usd]) => usd > least), min: least + 1 };
}

export function bigTradeRoutes(record: BigTradeSource): FastifyPluginAsyncTypebox {
  return async (api) => {
    api.get('/bigtrades', withQuerySchema(QUERY), async ({ query, ip }) => {
      const { sym: coin, from = 0, to = Infinity } = query;
      const min = Math.max(record.minUsd, query.min ?? 0);
      const since = await Promise.resolve(record.since(coin, clientAddressOf(ip))).catch((error: unknown) => {
        throw error instanceof HttpError ? error : new HttpError(502, 'source', 'The exchange did not answer');
      });
      let found = largest([], min);
      for await (const part of record.trades(coin, from, Math.min(Date.now(), to))) {
        const items = found.items.concat(part.filter(([, , , usd]) => usd >= found.min));
        found = items.length > 2 * MOST ? largest(items, found.min) : { ...found, items };
      }
      return { ...largest(found.items, found.min), since, keepDays: record.keepDays, source: record.source };
    });
  };
}
