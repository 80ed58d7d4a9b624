import rateLimit, { type FastifyRateLimitStore } from '@fastify/rate-limit';
import type { FastifyInstance } from 'fastify';
import { isOlderThan } from '../../../src/foundation/time/age';
import type { Settings } from '../../settings';
import { getRequestRateLimitKey } from '../kit/client-info';
import { HttpError } from '../kit/http-error';

/**
 * Counts the requests of each client in time windows. The rate-limit plugin's own store would block all clients after
 * the clock was set back.
 */
class FixedWindowStore implements FastifyRateLimitStore {
  /** The current time window of each client, the oldest window first. */
  private readonly windows = new Map<string, { startedAt: number; count: number }>();

  incr(caller: string, done: Parameters<FastifyRateLimitStore['incr']>[1], windowMs: number): void {
    for (const [other, { startedAt }] of this.windows) {
      if (!isOlderThan(startedAt, windowMs)) break;
      this.windows.delete(other);
    }
    const known = this.windows.get(caller);
    const window = known && !isOlderThan(known.startedAt, windowMs) ? known : { startedAt: Date.now(), count: 0 };
    if (window !== known) {
      this.windows.delete(caller);
      this.windows.set(caller, window);
    }
    window.count += 1;
    done(null, { current: window.count, ttl: window.startedAt + windowMs - Date.now() });
  }

  child(): FixedWindowStore {
    return new FixedWindowStore();
  }
}

/** Limits the requests per second of each client, for all routes that are registered afterwards. */
export async function limitRequestRate(api: FastifyInstance, { marketRate }: Settings): Promise<void> {
  await api.register(rateLimit, {
    // Requests are counted over two seconds, so that an app that starts may send twice as many at once.
    max: 2 * marketRate,
    timeWindow: 2000,
    store: FixedWindowStore,
    // The plugin's own function fails for a client that has disconnected, because it has no address.
    keyGenerator: ({ ip }) => getRequestRateLimitKey(ip),
    // The waiting time is rounded up to a tenth of a second and not to a whole one, because pages wait exactly this
    // long before they show their data.
    errorResponseBuilder: (_, { ttl }) =>
      new HttpError(429, 'too_many', 'Too many questions from there', { retryAfter: Math.ceil(ttl / 100) / 10 }),
  });
}
