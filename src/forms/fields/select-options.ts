/** The options of the select lists for assets and categories, and the special values of these lists. */
import type { Asset } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import type { Markup } from '../../foundation/text/markup';
import { findCategoriesHoldingAsset } from '../draft/operation-category';
import { findAsset, type OperationContext, getUnitsInLedger } from '../draft/operation-draft';
import { type SelectOption, renderOptionElements } from './form-fields';
import { getAssetTickerOrId } from '../draft/asset-ticker';
import { formatShortQuantity } from '../../foundation/text/numbers';

export const NEW_ASSET_OPTION = '__new';
export const NEW_CATEGORY_OPTION = '__newcat';

export const ADD_PREFIX = '＋ ';

/**
 * Moves the held assets to the front, and keeps the order otherwise. If `category` is given, only assets in this
 * category count as held.
 */
export function sortHeldAssetsFirst(context: OperationContext, assets: readonly Asset[], category?: string): Asset[] {
  const isHeld = ({ id }: Asset): boolean => getUnitsInLedger(context.before, id, category) > UNIT_EPSILON;
  return [...assets.filter(isHeld), ...assets.filter((asset) => !isHeld(asset))];
}

export interface AssetSelectOptions {
  assets: readonly Asset[];
  builtins?: readonly string[];
  withNew?: boolean;
}

export function renderAssetOptions(
  { assets, builtins = [], withNew }: AssetSelectOptions,
  selectedAssetId: string | undefined,
): Markup {
  const choices: SelectOption[] = [...assets.map(({ id }) => id), ...builtins].map((id) => ({
    value: id,
    text: getAssetTickerOrId(id),
  }));
  if (withNew) choices.push({ value: NEW_ASSET_OPTION, text: ADD_PREFIX + T('Новый актив…') });
  return renderOptionElements(choices, selectedAssetId, getAssetTickerOrId(selectedAssetId));
}

export interface CategorySelectOptions {
  /**
   * The id of an asset. If set, the list shows only the categories that hold this asset, the selected category, and
   * categories that are new in this form. If no category holds the asset, all categories are shown.
   */
  onlyHoldingAsset?: string;
  /** Shows how many units of this asset each category holds. */
  unitsOfAsset?: string;
  withNew?: boolean;
}

export function renderCategoryOptions(
  context: OperationContext,
  selectedCategory: string | undefined,
  { onlyHoldingAsset: holding, unitsOfAsset: units, withNew }: CategorySelectOptions = {},
): Markup {
  const holdingCategories = holding ? findCategoriesHoldingAsset(context, holding) : [];
  const text = (name: string): string => {
    const amount = findAsset(context, units) ? getUnitsInLedger(context.before, units, name) : 0;
    return Math.abs(amount) > UNIT_EPSILON
      ? `${T(name)} · ${formatShortQuantity(amount)} ${getAssetTickerOrId(units)}`
      : T(name);
  };
  const choices: SelectOption[] = context.cats
    .filter((name) => holdingCategories.length === 0 || holdingCategories.includes(name) || name === selectedCategory)
    .map((name) => ({ value: name, text: text(name) }));
  choices.push(...context.fresh.map((name) => ({ value: name, text: `${name} · ${T('новая')}` })));
  if (withNew) choices.push({ value: NEW_CATEGORY_OPTION, text: ADD_PREFIX + T('Новая категория…') });
  return renderOptionElements(choices, selectedCategory, selectedCategory && T(selectedCategory));
}
