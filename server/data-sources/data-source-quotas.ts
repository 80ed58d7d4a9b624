/**
 * Limits how many requests clients may cause to each data source. A data source sees only the server's address and
 * blocks it after too many requests. So a part of the rate limit can be reserved for requests that serve all clients.
 */
import { MINUTE, SECOND } from '../../src/foundation/time/durations';
import type { FetchJson } from '../../src/market/exchanges/adapters/adapter';
import { HttpError } from '../requests/kit/http-error';
import { ClientsDisconnectedError, getCurrentTask } from '../requests/load-control/server-task';
import {
  getMaxRequestWeightPerMinute,
  type DataSourceRateLimits,
  getDataSourceRateLimits,
  getRateLimitWeight,
} from './source-limits';

/**
 * The total weight of the requests that clients have caused in the current minute of the clock. The counting begins
 * anew with each minute.
 */
interface Usage {
  startedAt: number;
  totalWeight: number;
  weightByClient: Map<string, number>;
}

/**
 * Returns the addresses by which clients are counted (`getClientNetwork`), for all clients that wait for the current
 * task. The list is empty for the server's own tasks. Throws if all waiting clients have disconnected.
 */
export function listNetworksOfWaitingClients(): string[] {
  const waiters = getCurrentTask().getWaiters();
  if (waiters.length === 0) throw new ClientsDisconnectedError();
  return waiters.filter((waiter) => typeof waiter === 'string');
}

export class DataSourceQuotas {
  private readonly usageBySource = new Map<DataSourceRateLimits, Usage>();

  /**
   * `getClientsShare` returns the fraction of a data source's rate limit that all clients together may use, or Infinity
   * for no limit. `sharePerClient` limits a single client: its requests within a minute may use at most this fraction
   * of what all clients have left for that minute.
   */
  constructor(
    private readonly getClientsShare: (url: URL) => number,
    private readonly sharePerClient: number,
  ) {}

  /**
   * Whether the data source's quota allows this request for at least one of the clients that wait for the current task.
   * Each client may use only a part of the remaining quota, so that something is left for the next client. True for the
   * server's own tasks.
   */
  hasQuota(url: URL, weight = getRateLimitWeight(url)): boolean {
    const { totalWeight, weightByClient } = this.getUsage(url);
    const weightLeft = getMaxRequestWeightPerMinute(url) * this.getClientsShare(url) - totalWeight;
    const clients = listNetworksOfWaitingClients();
    return (
      clients.length === 0 ||
      clients.some((client) => (weightByClient.get(client) ?? 0) + weight <= weightLeft * this.sharePerClient)
    );
  }

  /**
   * Counts a request towards the quotas of the clients that wait for its response. The request's weight is divided
   * among these clients.
   */
  addUsage(url: URL): void {
    const clients = listNetworksOfWaitingClients();
    if (clients.length === 0) return;
    const usage = this.getUsage(url);
    const weight = getRateLimitWeight(url);
    usage.totalWeight += weight;
    for (const client of clients) {
      usage.weightByClient.set(client, (usage.weightByClient.get(client) ?? 0) + weight / clients.length);
    }
  }

  /**
   * Returns a function that fetches JSON and counts each request towards these quotas. It throws instead of sending a
   * request if the quota is used up.
   */
  withQuota(fetchJson: FetchJson): FetchJson {
    return async (address, ...options) => {
      const url = new URL(address);
      this.check(url);
      this.addUsage(url);
      return fetchJson(address, ...options);
    };
  }

  /** Throws if the quota is used up, so that the client gets the error at once and no request is sent. */
  check(url: URL): void {
    if (this.hasQuota(url)) return;
    const retryAfter = Math.ceil((MINUTE - (Date.now() % MINUTE)) / SECOND);
    throw new HttpError(429, 'busy', `${url.host} has been asked enough from here for now`, { retryAfter });
  }

  private getUsage(url: URL): Usage {
    const limits = getDataSourceRateLimits(url);
    const startedAt = Date.now() - (Date.now() % MINUTE);
    const known = this.usageBySource.get(limits);
    if (known?.startedAt === startedAt) return known;
    const usage = { startedAt, totalWeight: 0, weightByClient: new Map<string, number>() };
    this.usageBySource.set(limits, usage);
    return usage;
  }
}
