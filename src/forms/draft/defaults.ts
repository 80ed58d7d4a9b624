/** Fills in the choices that the user has left open, such as the asset, its category and the source of the money. */
import { engine } from '../../diary/engine';
import { CATEGORY_FIELDS } from '../../diary/document/operation-fields';
import { isIncomingType } from '../../diary/ledger/operations';
import type { Asset, OperationType } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { isBuiltin } from './built-in';
import { autoCat, findSellingCategory, findSuccessorCategory } from './categories';
import { findAsset, type OperationDraft, type OperationContext, heldIn, isTrade } from './draft';
import { isSameCurrencyDeposit } from './fiat-deposit';
import { getDefaultPaymentAsset, getManualCategoriesAtTime, EXTERNAL_FUNDS, payCatOf, stableIds } from './payment';

function active({ doc }: OperationContext): Asset[] {
  return doc.assets.filter(({ archived }) => !archived);
}

function suits(type: OperationType, { kind }: Asset): boolean {
  return !isTrade({ type }) || kind !== 'cash';
}

/** Returns the assets that can be selected for this type of operation. */
export function getSelectableAssets(ground: OperationContext, type: OperationType): Asset[] {
  return active(ground).filter((asset) => suits(type, asset));
}

export function getSelectableBuiltins({ builtins }: OperationContext, type: OperationType): readonly string[] {
  return isIncomingType(type) && !isTrade({ type }) ? builtins : [];
}

/** Whether the asset can be used for this type of operation. This includes the archived asset of a stored operation. */
function fits(ground: OperationContext, type: OperationType, id: string | undefined): boolean {
  if (isBuiltin(id)) return getSelectableBuiltins(ground, type).includes(id);
  const asset = findAsset(ground, id);
  return asset !== null && suits(type, asset);
}

function firstMarket(ground: OperationContext, coinsOnly: boolean): string | undefined {
  return active(ground).find((asset) => asset.kind === 'market' && !(coinsOnly && engine.isStable(asset)))?.id;
}

function usdt(ground: OperationContext): string | undefined {
  return (
    stableIds(ground).find((id) => findAsset(ground, id)?.ticker === 'USDT') ??
    ground.builtins.find((value) => value.endsWith('USDT'))
  );
}

function moneyFirst(ground: OperationContext, type: OperationType): string | undefined {
  const offered = [usdt(ground), stableIds(ground)[0], ground.builtins[0], active(ground)[0]?.id];
  return offered.find((id) => fits(ground, type, id));
}

type First = (ground: OperationContext, draft: OperationDraft) => string | undefined;

const firstCoin: First = (ground) => firstMarket(ground, true);
const firstQuoted: First = (ground) => firstMarket(ground, false);
const firstMoney: First = (ground, { type }) => moneyFirst(ground, type);
const firstOfAll: First = (ground) => active(ground)[0]?.id;

function firstHeld(ground: OperationContext, { cat }: OperationDraft): string | undefined {
  const held = active(ground).find(
    ({ id }) => heldIn(ground.before, id, ground.catsOn ? cat : undefined) > UNIT_EPSILON,
  );
  return held?.id ?? stableIds(ground)[0];
}

/** Finds the asset that is selected first, for each type of operation. */
const FIRST: Record<OperationType, First> = {
  buy: firstCoin,
  sell: firstCoin,
  income: firstQuoted,
  loss: firstQuoted,
  deposit: firstMoney,
  withdraw: firstMoney,
  transfer: firstHeld,
  realloc: firstOfAll,
  valuation: firstOfAll,
  compose: firstOfAll,
  adjust: firstOfAll,
  note: firstOfAll,
};

function assetFor(ground: OperationContext, draft: OperationDraft): string | undefined {
  const { type, asset } = draft;
  // A stored operation keeps its asset, even if that was archived since.
  if (ground.edited && asset) return asset;
  return fits(ground, type, asset) ? asset : FIRST[type](ground, draft);
}

function receivedFor(
  ground: OperationContext,
  given: string | undefined,
  wanted: string | undefined,
): string | undefined {
  const known = isBuiltin(wanted) ? ground.builtins.includes(wanted) : ground.edited || findAsset(ground, wanted);
  if (wanted && known && wanted !== given) return wanted;
  const bought = engine.isStable(findAsset(ground, given)) ? firstMarket(ground, true) : undefined;
  return bought ?? stableIds(ground).find((id) => id !== given) ?? ground.builtins[0];
}

function trade(ground: OperationContext, draft: OperationDraft): OperationDraft {
  const filled = { ...draft, asset: assetFor(ground, draft) };
  if (ground.catsOn) filled.cat ??= autoCat(ground, filled);
  if (filled.type === 'buy' && isBuiltin(filled.fund)) filled.fund = EXTERNAL_FUNDS;
  // A stored trade without a payment asset was paid from outside the portfolio.
  filled.fund ||= ground.edited ? EXTERNAL_FUNDS : getDefaultPaymentAsset(ground, filled);
  if (ground.catsOn) filled.payCat = payCatOf(ground, filled);
  return filled;
}

function realloc(ground: OperationContext, draft: OperationDraft): OperationDraft {
  const { doc, fund, edited } = ground;
  const fromCat = draft.fromCat ?? fund;
  const others = doc.categories.filter(({ name }) => name !== fromCat);
  const toCat = draft.toCat ?? (others.find(({ manual }) => manual) ?? others[0])?.name;
  // Only a stored reallocation may move units of one asset. The form itself moves an amount in dollars.
  return edited ? { ...draft, fromCat, toCat } : { ...draft, fromCat, toCat, asset: undefined, qty: undefined };
}

function adjustedCat(ground: OperationContext, { asset }: OperationDraft): string {
  if (findAsset(ground, asset)) return findSellingCategory(ground, asset, 0);
  return ground.doc.categories.find(({ name }) => name !== ground.fund)?.name ?? ground.fund;
}

function largestIn(ground: OperationContext, cat: string): string | undefined {
  const worth = (id: string): number => heldIn(ground.before, id, cat) * (ground.price(id) ?? 0);
  const inside = active(ground)
    .map(({ id }) => id)
    .filter((id) => heldIn(ground.before, id, cat) > UNIT_EPSILON);
  return inside.toSorted((a, b) => worth(b) - worth(a))[0];
}

function adjust(ground: OperationContext, draft: OperationDraft): OperationDraft {
  if (ground.edited || !ground.catsOn) return { ...draft, asset: assetFor(ground, draft) };
  const cat = draft.cat ?? adjustedCat(ground, draft);
  const asset = findAsset(ground, draft.asset)?.id ?? largestIn(ground, cat) ?? active(ground)[0]?.id;
  const value = draft.value === undefined ? heldIn(ground.before, asset, cat) : draft.value;
  return { ...draft, cat, asset, value };
}

function valuation(ground: OperationContext, draft: OperationDraft): OperationDraft {
  // A stored valuation that doesn't say where the difference comes from took it from the cash fund.
  const income = draft.income ?? !ground.edited;
  return { ...draft, cat: draft.cat ?? getManualCategoriesAtTime(ground, draft)[0], income };
}

function moved(ground: OperationContext, draft: OperationDraft): OperationDraft {
  const filled = { ...draft, asset: assetFor(ground, draft) };
  if (draft.type === 'transfer') filled.toAsset = receivedFor(ground, filled.asset, filled.toAsset);
  if (ground.catsOn) filled.cat ??= autoCat(ground, filled);
  return filled;
}

function deposit(ground: OperationContext, draft: OperationDraft): OperationDraft {
  const filled = moved(ground, draft);
  const isOpen = filled.rubRate == null && filled.qty == null;
  return isOpen && isSameCurrencyDeposit(filled, findAsset(ground, filled.asset)) ? { ...filled, rubRate: 1 } : filled;
}

const asItIs = (_: OperationContext, draft: OperationDraft): OperationDraft => draft;

const FILL: Record<OperationType, (ground: OperationContext, draft: OperationDraft) => OperationDraft> = {
  buy: trade,
  sell: trade,
  deposit,
  withdraw: moved,
  transfer: moved,
  income: moved,
  loss: moved,
  realloc,
  valuation,
  adjust,
  compose: asItIs,
  note: asItIs,
};

function standing(ground: OperationContext, typed: OperationDraft): OperationDraft {
  const draft = { ...typed };
  for (const field of CATEGORY_FIELDS) if (draft[field]) draft[field] = findSuccessorCategory(ground, draft[field]);
  return draft;
}

/** Fills in the choices that were left open. Those of the user stay. */
export function withDefaults(ground: OperationContext, typed: OperationDraft): OperationDraft {
  // While categories are switched off, a new operation has none.
  const draft =
    ground.catsOn || ground.edited ? standing(ground, typed) : { ...typed, cat: undefined, payCat: undefined };
  return FILL[draft.type](ground, draft);
}
