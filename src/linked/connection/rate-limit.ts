/** Limits how many requests to an exchange run at the same time, and how many are sent within a period. */
import { sleep } from '../../foundation/time/waiting';

/**
 * Runs at most `maxParallel` jobs at the same time. After the first failure no further job starts, because exchanges
 * block IP addresses that keep sending requests after a refusal.
 */
export async function runJobsUntilFailure<Item, Result>(
  items: readonly Item[],
  maxParallel: number,
  job: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  const waiting = [...items.entries()];
  const work = async (): Promise<void> => {
    try {
      for (let next = waiting.shift(); next; next = waiting.shift()) results[next[0]] = await job(next[1]);
    } catch (error) {
      waiting.length = 0;
      throw error;
    }
  };
  await Promise.all(Array.from({ length: maxParallel }, work));
  return results;
}

/**
 * Returns a function that waits until the next request is allowed. At most `maxRequests` are allowed in any period of
 * `periodMs` milliseconds.
 */
export function createRateLimiter(maxRequests: number, periodMs: number): () => Promise<void> {
  const requestTimes: number[] = [];
  return async () => {
    const now = performance.now();
    const requestTime = requestTimes.length < maxRequests ? now : Math.max(now, (requestTimes.shift() ?? 0) + periodMs);
    requestTimes.push(requestTime);
    if (requestTime > now) await sleep(requestTime - now);
  };
}
