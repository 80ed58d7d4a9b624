/** What the last closed day lacks. The live figures ask for it after every entry: going through all days would take longer than the entry. */
import { memoized } from '../../diary/document/memoized';
import { openBook } from '../../diary/opening/open';
import type { DayRecord } from '../../diary/types';

export interface Lacking {
  id: string;
  /** The day has a price that was merely seen. */
  seen: boolean;
}

function lackingOn({ d, awaits = [] }: DayRecord): Lacking[] {
  const guessed = openBook().guessed.filter((one) => one.d === d);
  return [...guessed.map(({ id }) => ({ id, seen: false })), ...awaits.map((id) => ({ id, seen: true }))];
}

export function missingAtLast(): readonly Lacking[] {
  const day = openBook().doc.days.at(-1);
  return day ? memoized(openBook(), 'missing at last', () => lackingOn(day)) : [];
}
