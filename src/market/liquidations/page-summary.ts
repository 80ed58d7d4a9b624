/** The summary of what the filter lets through. One without any filter is kept, to be shown at once next time. */
import { store } from '../../foundation/store';
import { storeDayTotal } from './day-total';
import { activeOf, type LiquidationPageFilter, query, sumQuery } from './filter';
import { summary } from './requests';
import type { LiquidationSummary } from './types';

const FILE = 'qz-liq-sum';

const unfiltered = (filter: LiquidationPageFilter): boolean => activeOf(filter).length === 0;

/** Only where it answers the same question. */
export function loadStoredSummary(filter: LiquidationPageFilter): LiquidationSummary | null {
  const kept = store.loadAux<LiquidationSummary & { h?: string }>(FILE);
  return unfiltered(filter) && kept?.h === filter.h ? kept : null;
}

export async function fetchFilteredSummary({ ...filter }: LiquidationPageFilter): Promise<LiquidationSummary> {
  const answer = await summary([...query(filter), ...sumQuery(filter)]);
  if (!unfiltered(filter)) return answer;
  store.saveAux(FILE, { ...answer, h: filter.h });
  if (filter.h === '24') storeDayTotal(answer);
  return answer;
}
