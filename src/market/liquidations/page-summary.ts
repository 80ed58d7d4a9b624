/**
 * Loads the summary of the filtered liquidations. If no filter is active, the summary is also stored, so that it can be
 * shown at once next time.
 */
import { store } from '../../foundation/store';
import { storeLiquidationTotal24Hours } from './total-24-hours';
import {
  describeActiveFilters,
  type LiquidationPageFilter,
  buildLiquidationQuery,
  buildSummaryPeriodQuery,
} from './filter';
import { fetchLiquidationSummary } from './requests';
import type { LiquidationSummary } from './types';

const FILE = 'qz-liq-sum';

const isUnfiltered = (filter: LiquidationPageFilter): boolean => describeActiveFilters(filter).length === 0;

/** Returns the stored summary, if it is for the same period and no filter is active. */
export function loadStoredUnfilteredSummary(filter: LiquidationPageFilter): LiquidationSummary | null {
  const kept = store.loadAux<LiquidationSummary & { h?: string }>(FILE);
  return isUnfiltered(filter) && kept?.h === filter.h ? kept : null;
}

export async function fetchFilteredSummary({ ...filter }: LiquidationPageFilter): Promise<LiquidationSummary> {
  const answer = await fetchLiquidationSummary([...buildLiquidationQuery(filter), ...buildSummaryPeriodQuery(filter)]);
  if (!isUnfiltered(filter)) return answer;
  store.saveAux(FILE, { ...answer, h: filter.h });
  if (filter.h === '24') storeLiquidationTotal24Hours(answer);
  return answer;
}
