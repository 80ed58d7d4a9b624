/** Reads the rows of the category editor: the units of each asset, and its planned share of the category. */
import { createAmounts } from '../../diary/document/computed-diary';
import type { PriceLookup } from '../../diary/ledger/allocation';
import type { Amounts } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { getAssetTickerOrId } from '../draft/asset-ticker';
import type { NumberField } from '../fields/number-field';
import { findNewUnitsOfChangedAssets } from '../holdings/category-composition';
import { isEmptyOrNonNegative } from './plan-controls';
import { distributeRemainingPercent } from './category-plan';

export interface CompositionRow {
  /** The asset's id; empty until the user has chosen one. */
  asset: string;
  units: NumberField;
  /** The asset's planned share of the category, in per cent. */
  share: NumberField;
}

export interface FieldError {
  field: NumberField;
  text: string;
}

function findRowError({ units, share }: CompositionRow): FieldError | null {
  if (!isEmptyOrNonNegative(units)) return { field: units, text: T('Укажите количество') };
  if (!isEmptyOrNonNegative(share)) return { field: share, text: T('Укажите значение') };
  return units.value || share.value ? null : { field: units, text: T('Укажите количество или долю в категории') };
}

/**
 * Returns the new units of each changed asset and the planned shares in per cent, or the first error. Several rows with
 * the same asset are added up.
 */
export function readCompositionRows(
  rows: readonly CompositionRow[],
  initialUnits: Readonly<Amounts>,
  getPrice: PriceLookup,
): FieldError | { changed: Map<string, number>; shares: Map<string, number> } {
  const unitsByAsset = createAmounts();
  const sharesByAsset = new Map<string, number>();
  for (const row of rows.filter(({ asset }) => asset)) {
    const error = findRowError(row);
    if (error) return error;
    const { asset, units, share } = row;
    if (units.value) unitsByAsset[asset] = (unitsByAsset[asset] ?? 0) + units.value;
    if (share.value) sharesByAsset.set(asset, (sharesByAsset.get(asset) ?? 0) + share.value);
  }
  const changed = findNewUnitsOfChangedAssets(initialUnits, unitsByAsset);
  const rowWithoutPrice = rows.find(({ asset }) => changed.get(asset) && !getPrice(asset));
  if (rowWithoutPrice)
    return {
      field: rowWithoutPrice.units,
      text: T('{a}: {b}', { a: T('Нет котировки для этого актива'), b: getAssetTickerOrId(rowWithoutPrice.asset) }),
    };
  const valueByAsset = new Map(Object.entries(unitsByAsset).map(([id, units]) => [id, units * getPrice(id)]));
  return { changed, shares: distributeRemainingPercent(sharesByAsset, valueByAsset) };
}
