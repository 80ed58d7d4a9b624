/**
 * Lists the closing prices that the last closed day lacks. The list is needed after every change of the diary, so only
 * this day is checked: a search of all days would take too long.
 */
import { getOrCompute } from '../../diary/document/get-or-compute';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { DayRecord } from '../../diary/types';

export interface MissingClosingPrice {
  id: string;
  /**
   * Whether the day has a price of the asset that the market's closing price should replace: a live price, or one that
   * may be wrong. False if the day has no price of the asset.
   */
  hasLivePrice: boolean;
}

function listMissingPrices({ d, awaits = [] }: DayRecord): MissingClosingPrice[] {
  const unpriced = requireComputedDiary().unpricedHoldings.filter((one) => one.d === d);
  return [
    ...unpriced.map(({ id }) => ({ id, hasLivePrice: false })),
    ...awaits.map((id) => ({ id, hasLivePrice: true })),
  ];
}

export function listMissingPricesOfLastClosedDay(): readonly MissingClosingPrice[] {
  const day = requireComputedDiary().doc.days.at(-1);
  return day ? getOrCompute(requireComputedDiary(), 'missing at last', () => listMissingPrices(day)) : [];
}
