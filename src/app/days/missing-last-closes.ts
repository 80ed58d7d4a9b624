/** What the last closed day lacks. The live figures ask for it after every entry: going through all days would take longer than the entry. */
import { getOrCompute } from '../../diary/document/get-or-compute';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { DayRecord } from '../../diary/types';

export interface MissingLastClose {
  id: string;
  /** The day has a price that was merely seen. */
  seen: boolean;
}

function lackingOn({ d, awaits = [] }: DayRecord): MissingLastClose[] {
  const guessed = requireComputedDiary().unpricedHoldings.filter((one) => one.d === d);
  return [...guessed.map(({ id }) => ({ id, seen: false })), ...awaits.map((id) => ({ id, seen: true }))];
}

export function listMissingLastCloses(): readonly MissingLastClose[] {
  const day = requireComputedDiary().doc.days.at(-1);
  return day ? getOrCompute(requireComputedDiary(), 'missing at last', () => lackingOn(day)) : [];
}
