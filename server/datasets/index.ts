/** The data of the market pages. The server collects it once for all devices. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { getResultsWithin } from '../../src/market/requests/time-limits';
import type { Database } from '../database';
import { DatasetCache } from '../dataset-cache/dataset-cache';
import { createQueryValidationOptions } from '../requests/kit/query';
import { HttpError } from '../requests/kit/http-error';
import type { DataSourceFetcher } from '../data-sources/source';
import { marketCapDataset } from './market-cap';
import { difficultyDataset } from './difficulty';
import type { MarketDatasetSpec } from './market-dataset';
import { etfDataset } from './etf';
import { fearAndGreedDataset } from './fear-and-greed';

/**
 * The order here is the order of the items in the response of `/markets`.
 */
const DATASETS: readonly MarketDatasetSpec<unknown>[] = [
  marketCapDataset,
  fearAndGreedDataset,
  difficultyDataset,
  etfDataset,
];
/**
 * Only sets how soon a due update is noticed. The interval of each dataset and the delay after
 * failures decide whether a source is asked.
 */
const REFRESH_INTERVAL_MS = 20_000;
/**
 * How long a request waits for an update that is running. After that the device gets the previous data and repeats its
 * request later.
 */
const MAX_WAIT_MS = 2000;

export function marketDatasetRoutes(db: Database, source: DataSourceFetcher): FastifyPluginAsyncTypebox {
  return async (api) => {
    // The timer and both routes share these caches, so a request and the timer work on the same
    // state.
    const datasets = DATASETS.map((dataset) => ({
      dataset,
      cache: new DatasetCache(db, source, dataset),
    }));
    const refresh = () => datasets.map(({ cache }) => cache.refresh());
    let timer: ReturnType<typeof setInterval> | undefined;
    // Fastify runs this hook only when the server really listens, so injected requests start no
    // timer. The direct call is needed because the interval first fires after 20 seconds.
    api.addHook('onListen', async () => {
      timer = setInterval(refresh, REFRESH_INTERVAL_MS);
      refresh();
    });
    api.addHook('onClose', async () => clearInterval(timer));

    api.get('/markets', async () => {
      // When the time is up, the response is built from whatever the caches hold, and the updates
      // go on.
      await getResultsWithin(refresh(), MAX_WAIT_MS);
      const items = datasets.map(({ dataset, cache: { cached } }) => ({
        id: dataset.id,
        summary: cached.data ? dataset.summary(cached.data) : undefined,
        failAt: cached.failAt,
      }));
      return { items };
    });

    api.get(
      '/markets/:id',
      createQueryValidationOptions({ have: Type.Optional(Type.String()) }),
      async ({ params, query }) => {
        const { id } = params as { id: string };
        const cache = datasets.find(({ dataset }) => dataset.id === id)?.cache;
        if (!cache) throw new HttpError(404, 'not_found', 'There is no such document');
        await getResultsWithin([cache.refresh()], MAX_WAIT_MS);
        const { data, ...state } = cache.cached;
        // `have` is the `changedAt` the device already holds, as a string. If it matches, the data
        // is left out, but the times of the last success or failure are still sent.
        return data && query.have === String(state.changedAt) ? { ...state, same: true } : cache.cached;
      },
    );
  };
}
