/**
 * Delays requests so that no data source gets more than it allows. An address that sends too many requests is often
 * blocked for minutes. Clients take turns, and a part of each limit is reserved for the server's own requests.
 */
import { isOlderThan } from '../../src/foundation/time/age';
import { SECOND } from '../../src/foundation/time/durations';
import { sleep, withTimeout } from '../../src/foundation/time/waiting';
import { HttpError } from '../requests/kit/http-error';
import { ConcurrencyLimiter } from '../requests/load-control/concurrency-limiter';
import {
  type DataSourceRateLimits,
  getDataSourceRateLimits,
  getPathWithOwnRateLimit,
  getRateLimitWeight,
} from './source-limits';
import { listNetworksOfWaitingClients } from './data-source-quotas';

/**
 * The parts of a rate limit that may be used by the server itself, by clients, and by clients that have already used
 * more than a fifth of it.
 */
const [SERVER_SHARE, CLIENTS_SHARE, HEAVY_CLIENTS_SHARE] = [1, 0.8, 0.6];
/** Added to a data source's time window, because requests may arrive closer together than they were sent. */
const ARRIVAL_MARGIN_MS = SECOND / 2;
/**
 * How long a client's request waits by default. The request then fails with the status 429, because the client would
 * soon give up and take the data source for unreachable.
 */
const MAX_WAIT_MS = 5 * SECOND;
/** A client's total weight below this value counts as 0, because it is only a rounding error. */
const MIN_WEIGHT = 1e-6;
const ONE_BY_ONE = { maxRunning: 1, maxRunningPerClient: 1, maxWaitingPerClient: Infinity };

export function createDataSourceBusyError(): HttpError {
  return new HttpError(429, 'busy', 'Too many ask this source just now', { retryAfter: MAX_WAIT_MS / SECOND });
}

interface ThrottledRequest {
  /** When the request was sent; 0 while it waits. */
  sentAt: number;
  weight: number;
  clients: readonly string[];
}

/** The requests that a data source counts together, within its time window. */
class RequestWindow {
  /**
   * Separate queues for the server, for ordinary clients and for clients with many requests, so that a client with many
   * requests doesn't hold up the others.
   */
  private readonly limitersByShare = new Map(
    [SERVER_SHARE, CLIENTS_SHARE, HEAVY_CLIENTS_SHARE].map((share) => [share, new ConcurrencyLimiter(ONE_BY_ONE)]),
  );
  /** The requests that were sent within the time window, the oldest first. */
  private readonly sentRequests: ThrottledRequest[] = [];
  private totalWeight = 0;
  /**
   * The total weight of each client's waiting and recently sent requests. The weight of a request is how much it counts
   * towards the data source's rate limit.
   */
  private readonly weightByClient = new Map<string, number>();

  constructor(private readonly limits: DataSourceRateLimits) {}

  async waitForCapacity(weight: number, waitMs: number): Promise<void> {
    const request: ThrottledRequest = { sentAt: 0, weight, clients: listNetworksOfWaitingClients() };
    const share = this.getShare(request);
    let isWaiting = true;
    const createTimeoutError = (): HttpError => {
      isWaiting = false;
      return createDataSourceBusyError();
    };
    this.addClientWeight(request, 1);
    try {
      const waitInQueue = async (): Promise<void> =>
        this.limitersByShare.get(share)?.run(() => this.sendWhenFits(request, share, () => isWaiting));
      await (share === SERVER_SHARE ? waitInQueue() : withTimeout(waitInQueue(), waitMs, createTimeoutError));
    } finally {
      if (request.sentAt === 0) this.addClientWeight(request, -1);
    }
  }

  private getShare({ clients }: ThrottledRequest): number {
    this.removeExpired();
    if (clients.length === 0) return SERVER_SHARE;
    const smallestWeight = Math.min(...clients.map((client) => this.weightByClient.get(client) ?? 0));
    return smallestWeight < (CLIENTS_SHARE - HEAVY_CLIENTS_SHARE) * this.limits.maxWeight
      ? CLIENTS_SHARE
      : HEAVY_CLIENTS_SHARE;
  }

  private async sendWhenFits(request: ThrottledRequest, share: number, isStillWaiting: () => boolean): Promise<void> {
    while (isStillWaiting()) {
      this.removeExpired();
      const [oldest] = this.sentRequests;
      if (!oldest || this.totalWeight + request.weight <= share * this.limits.maxWeight) {
        request.sentAt = Date.now();
        this.sentRequests.push(request);
        this.totalWeight += request.weight;
        return;
      }
      await sleep(oldest.sentAt + this.spanMs - Date.now());
    }
  }

  private get spanMs(): number {
    return this.limits.spanMs + ARRIVAL_MARGIN_MS;
  }

  private removeExpired(): void {
    for (
      let [oldest] = this.sentRequests;
      oldest && isOlderThan(oldest.sentAt, this.spanMs);
      [oldest] = this.sentRequests
    ) {
      this.sentRequests.shift();
      this.totalWeight -= oldest.weight;
      this.addClientWeight(oldest, -1);
    }
  }

  /**
   * Adds the request's weight to the totals of its clients, or subtracts it if `sign` is -1. Clients that wait for the
   * same response share its weight.
   */
  private addClientWeight({ weight, clients }: ThrottledRequest, sign: 1 | -1): void {
    for (const client of clients) {
      const sum = (this.weightByClient.get(client) ?? 0) + (sign * weight) / clients.length;
      if (sum > MIN_WEIGHT) this.weightByClient.set(client, sum);
      else this.weightByClient.delete(client);
    }
  }
}

export class DataSourceThrottle {
  private readonly windows = new Map<DataSourceRateLimits, Map<string, RequestWindow>>();

  /**
   * Waits until the data source allows this request. A client's request is rejected with the status 429 after `waitMs`
   * milliseconds.
   */
  waitForCapacity(url: URL, waitMs = MAX_WAIT_MS): Promise<void> {
    const limits = getDataSourceRateLimits(url);
    const windowsByPath = this.windows.get(limits) ?? new Map<string, RequestWindow>();
    this.windows.set(limits, windowsByPath);
    const path = getPathWithOwnRateLimit(url);
    const window = windowsByPath.get(path) ?? new RequestWindow(limits);
    windowsByPath.set(path, window);
    return window.waitForCapacity(getRateLimitWeight(url), waitMs);
  }
}
