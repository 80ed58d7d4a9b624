import type { Day } from '../../diary/types';
import { isCalendarDay } from '../../foundation/time/days';
import type { Sheet } from '../read/sheet';
import { storedCells, storedRows, textOf } from './locate';

export interface Note {
  d: Day;
  text: string;
}

/** A row with a day and some words is a note of that day. */
export function parseNotes(sheet: Sheet): Note[] {
  return storedRows(sheet).flatMap((row) => {
    const values = storedCells(sheet, row).map(([, value]) => value);
    const d = values.find(isCalendarDay);
    const words = values.filter((value) => typeof value === 'string' && !isCalendarDay(value)).map(textOf);
    const text = words.filter(Boolean).join(' ');
    return d && text ? { d, text } : [];
  });
}
