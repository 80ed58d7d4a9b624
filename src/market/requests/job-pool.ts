/** The result of an item whose job failed. */
export interface FailedJob {
  error: unknown;
}

/** Whether a result of `runJobsInParallel` is that of a failed job. */
export function isFailedJob(result: unknown): result is FailedJob {
  return typeof result === 'object' && result !== null && 'error' in result;
}

/**
 * Runs a job for each item, at most `maxParallel` of them at a time. Returns the results in the order of the items and
 * never fails.
 */
export async function runJobsInParallel<T, R>(
  items: readonly T[],
  maxParallel: number,
  job: (item: T, index: number) => R,
): Promise<(Awaited<R> | FailedJob)[]> {
  const results: (Awaited<R> | FailedJob)[] = [];
  results.length = items.length;
  const waiting = items.entries();
  const work = async () => {
    for (const [index, item] of waiting) {
      try {
        results[index] = await Promise.resolve().then(() => job(item, index));
      } catch (error) {
        results[index] = { error };
      }
    }
  };
  await Promise.all(Array.from({ length: Math.min(maxParallel, items.length) }, work));
  return results;
}
