/**
 * The HTTP routes for the rates at which exchangers trade USDT for money at a bank. The source file is large, so it is
 * only loaded when a client requests banks or rates.
 */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { isOlderThan } from '../../src/foundation/time/age';
import { HOUR } from '../../src/foundation/time/durations';
import { getResultsWithin } from '../../src/market/requests/time-limits';
import type { Database } from '../database';
import { DatasetCache } from '../dataset-cache/dataset-cache';
import { createQueryValidationOptions } from '../requests/kit/query';
import { HttpError } from '../requests/kit/http-error';
import type { DataSourceFetcher } from '../data-sources/source';
import { exchangerOffersDataset } from './exchanger-offers';

/**
 * The maximum time for which a request waits for new rates. It is shorter than the 12 seconds after which clients give
 * up.
 */
const MAX_WAIT_MS = 7000;
/** Rates older than this aren't returned. The device then keeps its last rate or estimates one. */
const MAX_RATE_AGE_MS = HOUR;

const createUnreachableError = () => new HttpError(502, 'source', 'The exchangers did not answer');
const getOfferUrl = (givenId: number, receivedId: number) =>
  `https://www.bestchange.ru/index.php?from=${givenId}&to=${receivedId}`;

export function exchangerQuoteRoutes(
  db: Database,
  source: DataSourceFetcher,
  waitMs = MAX_WAIT_MS,
): FastifyPluginAsyncTypebox {
  const cache = new DatasetCache(db, source, exchangerOffersDataset);
  return async (api) => {
    api.get(
      '/fx/banks',
      createQueryValidationOptions({ cur: Type.Optional(Type.String()) }),
      async ({ query: { cur } }) => {
        // Banks rarely change, so an older list is returned while a new one is loading.
        await getResultsWithin([cache.refresh()], cache.cached.data ? 0 : waitMs);
        const banks = cache.cached.data?.banks;
        if (!banks) throw createUnreachableError();
        const of = (code: string) => banks.filter((bank) => bank.cur === code);
        if (cur) return { cur, give: null, banks: of(cur).map(({ id, name, type }) => ({ id, name, type })) };
        const codes = [...new Set(banks.map((bank) => bank.cur))];
        return { currencies: codes.map((code) => ({ cur: code, banks: of(code).length })) };
      },
    );

    api.get('/fx/rate', createQueryValidationOptions({ bank: Type.Integer() }), async ({ query }) => {
      await getResultsWithin([cache.refresh()], waitMs);
      const { data, okAt = 0, error = null } = cache.cached;
      if (!data || isOlderThan(okAt, MAX_RATE_AGE_MS)) {
        if (!cache.isLoading) throw createUnreachableError();
        return { t: null, buy: null, sell: null, bank: { id: query.bank }, give: null, pending: true, error };
      }
      const bank = data.banks.find(({ id }) => id === query.bank);
      // This must be an error: after a response without a rate, the device would delete the rate that it has stored.
      if (!bank) throw new HttpError(502, 'source', 'Nobody tells the rate of this bank');
      const { id, name, buy, sell, minReviews } = bank;
      const links = { buy: getOfferUrl(id, data.usdt), sell: getOfferUrl(data.usdt, id) };
      return { t: okAt, buy, sell, bank: { id, name }, give: null, links, minReviews, pending: false, error };
    });
  };
}
