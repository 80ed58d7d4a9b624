/** What the lists of the operation form offer. */
import type { Asset } from '../../diary/types';
import { DUST } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import type { Markup } from '../../foundation/text/markup';
import { holders } from '../draft/categories';
import { assetOf, type OperationContext, heldIn } from '../draft/draft';
import { type Choice, options } from './fields';
import { tickerOf } from '../draft/tickers';
import { fmtQtyShort } from '../../foundation/text/numbers';

/** Choices that ask for something new. */
export const NEW_ASSET = '__new';
export const NEW_CATEGORY = '__newcat';

export const PLUS = '＋ ';

/** Those held first, else in the diary's order. */
export function heldFirst(ground: OperationContext, assets: readonly Asset[], cat?: string): Asset[] {
  const isHeld = ({ id }: Asset): boolean => heldIn(ground.before, id, cat) > DUST;
  return [...assets.filter(isHeld), ...assets.filter((asset) => !isHeld(asset))];
}

export interface AssetList {
  assets: readonly Asset[];
  builtins?: readonly string[];
  withNew?: boolean;
}

export function assetOptions({ assets, builtins = [], withNew }: AssetList, value: string | undefined): Markup {
  const choices: Choice[] = [...assets.map(({ id }) => id), ...builtins].map((id) => ({
    value: id,
    text: tickerOf(id),
  }));
  if (withNew) choices.push({ value: NEW_ASSET, text: PLUS + T('Новый актив…') });
  return options(choices, value, tickerOf(value));
}

export interface CategoryList {
  /** Only where this asset lies. */
  holding?: string;
  /** The asset whose units stand beside each name. */
  units?: string;
  withNew?: boolean;
}

export function categoryOptions(
  ground: OperationContext,
  value: string | undefined,
  { holding, units, withNew }: CategoryList = {},
): Markup {
  const where = holding ? holders(ground, holding) : [];
  const text = (name: string): string => {
    const amount = assetOf(ground, units) ? heldIn(ground.before, units, name) : 0;
    return Math.abs(amount) > DUST ? `${T(name)} · ${fmtQtyShort(amount)} ${tickerOf(units)}` : T(name);
  };
  const choices: Choice[] = ground.cats
    .filter((name) => where.length === 0 || where.includes(name) || name === value)
    .map((name) => ({ value: name, text: text(name) }));
  choices.push(...ground.fresh.map((name) => ({ value: name, text: `${name} · ${T('новая')}` })));
  if (withNew) choices.push({ value: NEW_CATEGORY, text: PLUS + T('Новая категория…') });
  return options(choices, value, value && T(value));
}
