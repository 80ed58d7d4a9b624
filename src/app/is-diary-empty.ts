import type { Diary } from '../diary/types';

/** Whether a diary has neither closed days nor operations. Notes don't count as operations. */
export function isDiaryEmptyExceptNotes({ days, ops }: Diary): boolean {
  return days.length === 0 && ops.every(({ type }) => type === 'note');
}
