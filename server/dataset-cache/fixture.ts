/**
 * Starts a server for tests of routes that load data from the simulated market. Tests can replace single responses of
 * the market.
 */
import Fastify, { type FastifyPluginAsync } from 'fastify';
import { onTestFinished, vi } from 'vitest';
import { type Database, openDatabase } from '../database';
import { createSimulatedMarket } from '../simulated';
import type { DataSourceFetcher } from '../data-sources/source';

/**
 * What a test returns instead of the simulated market's response: an HTTP status, a body, null for a failed connection,
 * or a promise that never resolves.
 */
export type ReplacedResponse = number | string | Uint8Array | null | Promise<never>;

export function startDatasetTestServer(
  routes: (db: Database, source: DataSourceFetcher) => FastifyPluginAsync,
  now: number,
) {
  vi.useFakeTimers({ now, toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const db = openDatabase(':memory:');
  const market = createSimulatedMarket();
  /**
   * The responses that replace those of the simulated market. Each key is a part of the URLs to which its response
   * applies.
   */
  const replacedResponses = new Map<string, ReplacedResponse>();
  const requestedUrls: string[] = [];
  const source: DataSourceFetcher = async (request) => {
    requestedUrls.push(request.url);
    const response = await [...replacedResponses].find(([part]) => request.url.includes(part))?.[1];
    if (response === undefined) return market(request);
    if (response === null) throw new Error('ENOTFOUND');
    const status = typeof response === 'number' ? response : 200;
    return { status, type: 'text/plain', body: Buffer.from(typeof response === 'number' ? '' : response) };
  };
  const started = () => Fastify().register(routes(db, source));
  let api = started();
  return {
    otherwise: replacedResponses,
    asked: requestedUrls,
    get: async (url: string) => (await api.inject(url)).json(),
    later: (ms: number) => void vi.setSystemTime(Date.now() + ms),
    restart: () => void (api = started()),
  };
}
