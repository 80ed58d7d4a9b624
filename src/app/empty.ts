import type { Diary } from '../diary/types';

/** Notes alone don't make a portfolio. */
export function isEmpty({ days, ops }: Diary): boolean {
  return days.length === 0 && ops.every(({ type }) => type === 'note');
}
