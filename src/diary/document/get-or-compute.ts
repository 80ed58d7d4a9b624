import type { ComputedDiary } from './computed-diary';

/**
 * Returns a cached result, or computes it and caches it until the next rebuild. Each name must belong to one
 * calculation.
 */
export function getOrCompute<Figure>({ memo }: Pick<ComputedDiary, 'memo'>, name: string, make: () => Figure): Figure {
  if (!memo.has(name)) memo.set(name, make());
  return memo.get(name) as Figure;
}
