/** The summary of what the filter lets through. One without any filter is kept, to be shown at once next time. */
import { store } from '../../foundation/store';
import { keepDayTotal } from './day-total';
import { activeOf, type Filter, query, sumQuery } from './filter';
import { summary } from './requests';
import type { Summary } from './types';

const FILE = 'qz-liq-sum';

const unfiltered = (filter: Filter): boolean => activeOf(filter).length === 0;

/** Only where it answers the same question. */
export function keptSummary(filter: Filter): Summary | null {
  const kept = store.loadAux<Summary & { h?: string }>(FILE);
  return unfiltered(filter) && kept?.h === filter.h ? kept : null;
}

export async function summaryOf({ ...filter }: Filter): Promise<Summary> {
  const answer = await summary([...query(filter), ...sumQuery(filter)]);
  if (!unfiltered(filter)) return answer;
  store.saveAux(FILE, { ...answer, h: filter.h });
  if (filter.h === '24') keepDayTotal(answer);
  return answer;
}
