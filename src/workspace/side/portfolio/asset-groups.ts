/** Groups the portfolio's rows and adds up the gains of each group. */
import { toWholeCents } from '../../../app/kit/format-money';
import type { AssetRow } from '../../../diary/figures/asset-rows';
import { MONEY_EPSILON } from '../../../diary/ledger/allocation';
import { sum } from '../../../foundation/lists';

/**
 * A gain in dollars and as a fraction. Both are null if the gain is unknown. If there is no positive value to compare
 * it with, only the fraction is null.
 */
export interface GainResult {
  amount: number | null;
  fraction: number | null;
}

export interface AssetRowGroup extends GainResult {
  /** The name of a category, or a Russian phrase such as "В плюсе", which is translated when it is shown. */
  name: string;
  rows: AssetRow[];
  value: number;
}

const [UP, DOWN, LEVEL] = ['В плюсе', 'В минусе', 'Без изменения'];

function sumGains(amounts: readonly (number | null)[], getBase: (amount: number) => number): GainResult {
  if (amounts.every((amount) => amount === null)) return { amount: null, fraction: null };
  const amount = sum(amounts, (each) => each);
  return { amount, fraction: getBase(amount) > MONEY_EPSILON ? amount / getBase(amount) : null };
}

/**
 * Returns the day's gain as an amount and as a fraction. The fraction is relative to the value that the assets had at
 * the last close, including assets sold today. If more was bought than sold today, the difference is added to this
 * value.
 */
function getDayGain(rows: readonly AssetRow[], value: number): GainResult {
  const valueBefore = sum(rows, (row) => row.before);
  return sumGains(
    rows.map(({ dayAbs }) => dayAbs),
    (day) => Math.max(valueBefore, value - day),
  );
}

/** Returns the gain since the purchase. Returns null for assets without a market price, such as cash. */
function getMarketGain({ asset, gain }: AssetRow): number | null {
  return asset.kind === 'market' ? gain : null;
}

export function sumGainsSincePurchase(rows: readonly AssetRow[]): GainResult {
  return sumGains(rows.map(getMarketGain), () => sum(rows, (row) => (getMarketGain(row) === null ? 0 : row.cost)));
}

function getGroupName(row: AssetRow, grouping: string): string {
  if (grouping === 'cat') return row.cat || 'Прочее';
  const change = toWholeCents(grouping === 'gain' ? getMarketGain(row) : row.dayAbs);
  return change > 0 ? UP : change < 0 ? DOWN : LEVEL;
}

/**
 * Groups the rows by category, or by whether the assets rose or fell, either today or since their purchase. Within a
 * group the rows keep their order.
 */
export function groupAssetRows(assetRows: readonly AssetRow[], grouping: string): AssetRowGroup[] {
  const rowsByGroup = new Map<string, AssetRow[]>();
  for (const row of assetRows) {
    const name = getGroupName(row, grouping);
    rowsByGroup.set(name, [...(rowsByGroup.get(name) ?? []), row]);
  }
  const groups = Array.from(rowsByGroup, ([name, rows]): AssetRowGroup => {
    const value = sum(rows, ({ v }) => v);
    return {
      name,
      rows,
      value,
      ...(grouping === 'gain' ? sumGainsSincePurchase(rows) : getDayGain(rows, value)),
    };
  });
  const getSortValue = ({ name, value }: AssetRowGroup): number =>
    grouping === 'cat' ? -value : [UP, DOWN, LEVEL].indexOf(name);
  return groups.toSorted((a, b) => getSortValue(a) - getSortValue(b));
}
