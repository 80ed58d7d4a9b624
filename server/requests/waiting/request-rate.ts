import rateLimit, { type FastifyRateLimitStore } from '@fastify/rate-limit';
import type { FastifyInstance } from 'fastify';
import { isOlderThan } from '../../../src/foundation/time/age';
import type { Settings } from '../../settings';
import { getNetworkPrefix } from '../kit/client-info';
import { HttpError } from '../kit/http-error';

/** Counts the requests of each caller. The plugin's own store shuts everybody out until a clock that was put back has caught up. */
class Windows implements FastifyRateLimitStore {
  /** The oldest first. */
  private readonly open = new Map<string, { began: number; count: number }>();

  incr(caller: string, done: Parameters<FastifyRateLimitStore['incr']>[1], spanMs: number): void {
    for (const [other, { began }] of this.open) {
      if (!isOlderThan(began, spanMs)) break;
      this.open.delete(other);
    }
    const known = this.open.get(caller);
    const window = known && !isOlderThan(known.began, spanMs) ? known : { began: Date.now(), count: 0 };
    if (window !== known) {
      this.open.delete(caller);
      this.open.set(caller, window);
    }
    window.count += 1;
    done(null, { current: window.count, ttl: window.began + spanMs - Date.now() });
  }

  child(): Windows {
    return new Windows();
  }
}

/** What is registered there later answers one address only so often a second. */
export async function limitRequestRate(api: FastifyInstance, { marketRate }: Settings): Promise<void> {
  await api.register(rateLimit, {
    // Counted over two seconds, so that a start may ask twice as much at once.
    max: 2 * marketRate,
    timeWindow: 2000,
    store: Windows,
    // Its own key fails on a caller who has hung up, and so has no address.
    keyGenerator: ({ ip }) => getNetworkPrefix(ip),
    // To the tenth of a second: pages wait as long as this says, and then all that they wait for is late.
    errorResponseBuilder: (_, { ttl }) =>
      new HttpError(429, 'too_many', 'Too many questions from there', { retryAfter: Math.ceil(ttl / 100) / 10 }),
  });
}
