import type { ComputedDiary } from './computed-diary';

/**
 * Returns a cached result, or computes it and caches it until the next rebuild. Each `cacheKey` must be used for only
 * one calculation.
 */
export function getOrCompute<Figure>(
  { memo }: Pick<ComputedDiary, 'memo'>,
  cacheKey: string,
  compute: () => Figure,
): Figure {
  if (!memo.has(cacheKey)) memo.set(cacheKey, compute());
  return memo.get(cacheKey) as Figure;
}
