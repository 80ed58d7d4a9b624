/** The HTTP route for the recorded large trades of a coin, and the interface of the recorder that provides them. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { getClientNetwork } from '../requests/kit/client-info';
import { NonNegativeNumber, createQueryValidationOptions, CoinSymbol, EpochMs } from '../requests/kit/query';
import { HttpError } from '../requests/kit/http-error';

/** A large market order: time, side, average price, value in dollars, and number of trades. */
export type BigTrade = readonly [t: number, side: 'buy' | 'sell', price: number, usd: number, n: number];

/** A source of large trades. They must be recorded, because exchanges only publish their latest trades. */
export interface BigTradeSource {
  keepDays: number;
  /** The name of the exchange on which the trades were made. */
  source: string;
  /** The value of the smallest recorded trade, in dollars. */
  minUsd: number;
  /**
   * Returns since when the coin's trades have been recorded without a gap; null for a coin that the exchange doesn't
   * have. Also begins to record a coin that isn't recorded yet. `clientNetwork` is the network address of the client
   * that has requested the coin.
   */
  getRecordedSince(coin: string, clientNetwork: string): number | null | Promise<number | null>;
  /** Returns the trades in several parts, the oldest first. */
  readTrades(coin: string, from: number, to: number): AsyncIterable<readonly BigTrade[]>;
}

const QUERY_FIELDS = {
  sym: CoinSymbol,
  from: Type.Optional(EpochMs),
  to: Type.Optional(EpochMs),
  min: Type.Optional(NonNegativeNumber),
};

/**
 * The most trades in a response, which is more than a chart can show. If there are more, only the largest are returned.
 */
const MAX_TRADES = 5000;

/**
 * Returns only the largest trades if there are more than `MAX_TRADES`. The returned `min` is a value in dollars: the
 * result contains every trade that is worth at least this much.
 */
function keepLargest(trades: readonly BigTrade[], min: number): { items: readonly BigTrade[]; min: number } {
  const items = trades.filter(([, , , usd]) => usd >= min);
  const least = items.map(([, , , usd]) => usd).toSorted((a, b) => b - a)[MAX_TRADES];
  return least === undefined ? { items, min } : { items: items.filter(([, , , usd]) => usd > least), min: least + 1 };
}

export function bigTradeRoutes(recorder: BigTradeSource): FastifyPluginAsyncTypebox {
  return async (api) => {
    api.get('/bigtrades', createQueryValidationOptions(QUERY_FIELDS), async ({ query, ip }) => {
      const { sym: coin, from = 0, to = Infinity } = query;
      const min = Math.max(recorder.minUsd, query.min ?? 0);
      const since = await Promise.resolve(recorder.getRecordedSince(coin, getClientNetwork(ip))).catch(
        (error: unknown) => {
          throw error instanceof HttpError ? error : new HttpError(502, 'source', 'The exchange did not answer');
        },
      );
      let found = keepLargest([], min);
      for await (const trades of recorder.readTrades(coin, from, Math.min(Date.now(), to))) {
        const items = found.items.concat(trades.filter(([, , , usd]) => usd >= found.min));
        found = items.length > 2 * MAX_TRADES ? keepLargest(items, found.min) : { ...found, items };
      }
      return { ...keepLargest(found.items, found.min), since, keepDays: recorder.keepDays, source: recorder.source };
    });
  };
}
