/** What stands in the place of an item whose job failed. */
export interface FailedJob {
  error: unknown;
}

export function failed(result: unknown): result is FailedJob {
  return typeof result === 'object' && result !== null && 'error' in result;
}

/** The app's one limiter: at most `atOnce` jobs run; results stand in the order of the items. Never fails. */
export async function pool<T, R>(
  items: readonly T[],
  atOnce: number,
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
  await Promise.all(Array.from({ length: Math.min(atOnce, items.length) }, work));
  return results;
}
