import type { DayView, Diary } from './types';

/**
 * A return as a fraction of what was at work: the value before and the money brought in,
 * which counts from the start of the day; money taken out worked until its end.
 * Nothing at work has no return.
 */
export function dayReturn(income: number, before: number, flow: number): number {
  const capital = before + Math.max(0, flow);
  return capital > 0 ? income / capital : 0;
}

/**
 * Whether a history begins anew after a view: reports that never told quantities can't be gone on from.
 * The step to the ledger's first day is a gap, neither income nor money brought in.
 */
export function beginsAnew({ baseline }: Pick<Diary, 'baseline'>, before: DayView | null | undefined): boolean {
  return !baseline && before?.src === 'excel' && !before.a;
}
