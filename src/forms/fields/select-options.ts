/** The options of the lists in the operation form. */
import type { Asset } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import type { Markup } from '../../foundation/text/markup';
import { findHoldingCategories } from '../draft/categories';
import { findAsset, type OperationContext, heldIn } from '../draft/draft';
import { type SelectOption, options } from './fields';
import { tickerOf } from '../draft/tickers';
import { fmtQtyShort } from '../../foundation/text/numbers';

/** Values of options that create something new. */
export const NEW_ASSET = '__new';
export const NEW_CATEGORY = '__newcat';

export const PLUS = '＋ ';

/** Held assets come first. Otherwise the order of the diary is kept. */
export function sortHeldFirst(context: OperationContext, assets: readonly Asset[], cat?: string): Asset[] {
  const isHeld = ({ id }: Asset): boolean => heldIn(context.before, id, cat) > UNIT_EPSILON;
  return [...assets.filter(isHeld), ...assets.filter((asset) => !isHeld(asset))];
}

export interface AssetSelectOptions {
  assets: readonly Asset[];
  builtins?: readonly string[];
  withNew?: boolean;
}

export function assetOptions(
  { assets, builtins = [], withNew }: AssetSelectOptions,
  value: string | undefined,
): Markup {
  const choices: SelectOption[] = [...assets.map(({ id }) => id), ...builtins].map((id) => ({
    value: id,
    text: tickerOf(id),
  }));
  if (withNew) choices.push({ value: NEW_ASSET, text: PLUS + T('Новый актив…') });
  return options(choices, value, tickerOf(value));
}

export interface CategorySelectOptions {
  /** Shows only categories that hold this asset. */
  holding?: string;
  /** Shows how many units of this asset each category holds. */
  units?: string;
  withNew?: boolean;
}

export function renderCategoryOptions(
  context: OperationContext,
  value: string | undefined,
  { holding, units, withNew }: CategorySelectOptions = {},
): Markup {
  const holdingCategories = holding ? findHoldingCategories(context, holding) : [];
  const text = (name: string): string => {
    const amount = findAsset(context, units) ? heldIn(context.before, units, name) : 0;
    return Math.abs(amount) > UNIT_EPSILON ? `${T(name)} · ${fmtQtyShort(amount)} ${tickerOf(units)}` : T(name);
  };
  const choices: SelectOption[] = context.cats
    .filter((name) => holdingCategories.length === 0 || holdingCategories.includes(name) || name === value)
    .map((name) => ({ value: name, text: text(name) }));
  choices.push(...context.fresh.map((name) => ({ value: name, text: `${name} · ${T('новая')}` })));
  if (withNew) choices.push({ value: NEW_CATEGORY, text: PLUS + T('Новая категория…') });
  return options(choices, value, value && T(value));
}
