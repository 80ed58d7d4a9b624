/** The data of the market pages. The server collects it once for all devices. */
import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import { getResultsWithin } from '../../src/market/requests/time-limits';
import type { Database } from '../database';
import { DocumentCache } from '../gathering/document-cache';
import { withQuerySchema } from '../requests/kit/query';
import { HttpError } from '../requests/kit/http-error';
import type { FetchSource } from '../outside/source';
import { marketCapDocument } from './market-cap';
import { difficultyDocument } from './difficulty';
import type { MarketDocument } from './document';
import { etfDocument } from './etf';
import { fearAndGreedDocument } from './fear-and-greed';

/**
 * The order here is the order of the items in `/markets`. As the element type is `unknown`, the
 * compiler can't tell the documents' data apart, so a `summary` must only get data from its own
 * document's cache.
 */
const DOCUMENTS: readonly MarketDocument<unknown>[] = [
  marketCapDocument,
  fearAndGreedDocument,
  difficultyDocument,
  etfDocument,
];
/**
 * How often the caches are asked to refresh. The documents state their own pace in `intervalMs`.
 */
const REFRESH_INTERVAL_MS = 20_000;
/**
 * How long a request waits for an update that is running. After that the device gets the previous data and repeats its
 * request later.
 */
const MAX_WAIT_MS = 2000;

export function marketDocumentRoutes(db: Database, source: FetchSource): FastifyPluginAsyncTypebox {
  return async (api) => {
    // Created once per registration, so that the timer and both routes share the same caches.
    const datasets = DOCUMENTS.map((dataset) => ({
      document: dataset,
      keeper: new DocumentCache(db, source, dataset),
    }));
    const refresh = () => datasets.map(({ keeper: cache }) => cache.refresh());
    let timer: ReturnType<typeof setInterval> | undefined;
    // Begins only when the server listens, so requests injected without listening start no timer.
    // The direct call is needed because `setInterval` first fires after 20 seconds.
    api.addHook('onListen', async () => {
      timer = setInterval(refresh, REFRESH_INTERVAL_MS);
      refresh();
    });
    // `timer` is still undefined if the server closes before it has listened; `clearInterval`
    // accepts that.
    api.addHook('onClose', async () => clearInterval(timer));

    api.get('/markets', async () => {
      await getResultsWithin(refresh(), MAX_WAIT_MS);
      // `cached` is read only after the wait, so an update that finished in time is already in the
      // answer. A document without data is still listed, with its `failAt` but no summary.
      const items = datasets.map(({ document: dataset, keeper: { cached: kept } }) => ({
        id: dataset.id,
        summary: kept.data ? dataset.summary(kept.data) : undefined,
        failAt: kept.failAt,
      }));
      return { items };
    });

    // `have` is the `changedAt` of the data that the device already holds. If it matches, the
    // answer leaves out `data` and says `same: true`. Query values are strings, hence the `String`
    // around `changedAt`. While there is no data, the cached state is returned whatever `have`
    // says.
    api.get('/markets/:id', withQuerySchema({ have: Type.Optional(Type.String()) }), async ({ params, query }) => {
      const { id } = params as { id: string };
      const cache = datasets.find(({ document: dataset }) => dataset.id === id)?.keeper;
      if (!cache) throw new HttpError(404, 'not_found', 'There is no such document');
      await getResultsWithin([cache.refresh()], MAX_WAIT_MS);
      const { data, ...state } = cache.cached;
      return data && query.have === String(state.changedAt) ? { ...state, same: true } : cache.cached;
    });
  };
}
