import type { ComputedDiary } from './computed-diary';

/** A figure made on first use and kept until the book's next rebuild. Each name belongs to one maker. */
export function getOrCompute<Figure>({ memo }: Pick<ComputedDiary, 'memo'>, name: string, make: () => Figure): Figure {
  if (!memo.has(name)) memo.set(name, make());
  return memo.get(name) as Figure;
}
