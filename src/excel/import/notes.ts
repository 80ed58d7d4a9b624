/*
 * Turns the rows of a notes sheet into dated texts, wherever in the row the date and the words
 * are.
 */
import type { Day } from '../../diary/types';
import { isCalendarDay } from '../../foundation/time/days';
import type { ImportedSheet } from '../read/sheet';
import { listNonEmptyCells, listNonEmptyRowIndexes, toCellText } from './find-cells';

export interface ImportedNote {
  d: Day;
  text: string;
}

/** Returns a note for each row that contains a date and a text. */
export function parseNotes(sheet: ImportedSheet): ImportedNote[] {
  return listNonEmptyRowIndexes(sheet).flatMap((row) => {
    const values = listNonEmptyCells(sheet, row).map(([, value]) => value);
    const d = values.find(isCalendarDay);
    // Dates are strings too, so they must be excluded here, including any after the first. Numbers
    // are ignored.
    const words = values.filter((value) => typeof value === 'string' && !isCalendarDay(value)).map(toCellText);
    const text = words.filter(Boolean).join(' ');
    return d && text ? { d, text } : [];
  });
}
