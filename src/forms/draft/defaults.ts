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
export function getSelectableAssets(context: OperationContext, type: OperationType): Asset[] {
  return active(context).filter((asset) => suits(type, asset));
}

export function getSelectableBuiltins({ builtins }: OperationContext, type: OperationType): readonly string[] {
  return isIncomingType(type) && !isTrade({ type }) ? builtins : [];
}

/** Whether the asset can be used for this type of operation. This includes the archived asset of a stored operation. */
function fits(context: OperationContext, type: OperationType, id: string | undefined): boolean {
  if (isBuiltin(id)) return getSelectableBuiltins(context, type).includes(id);
  const asset = findAsset(context, id);
  return asset !== null && suits(type, asset);
}

function firstMarket(context: OperationContext, coinsOnly: boolean): string | undefined {
  return active(context).find((asset) => asset.kind === 'market' && !(coinsOnly && engine.isStable(asset)))?.id;
}

function usdt(context: OperationContext): string | undefined {
  return (
    stableIds(context).find((id) => findAsset(context, id)?.ticker === 'USDT') ??
    context.builtins.find((value) => value.endsWith('USDT'))
  );
}

function moneyFirst(context: OperationContext, type: OperationType): string | undefined {
  const offered = [usdt(context), stableIds(context)[0], context.builtins[0], active(context)[0]?.id];
  return offered.find((id) => fits(context, type, id));
}

type First = (context: OperationContext, draft: OperationDraft) => string | undefined;

const firstCoin: First = (context) => firstMarket(context, true);
const firstQuoted: First = (context) => firstMarket(context, false);
const firstMoney: First = (context, { type }) => moneyFirst(context, type);
const firstOfAll: First = (context) => active(context)[0]?.id;

function firstHeld(context: OperationContext, { cat }: OperationDraft): string | undefined {
  const held = active(context).find(
    ({ id }) => heldIn(context.before, id, context.catsOn ? cat : undefined) > UNIT_EPSILON,
  );
  return held?.id ?? stableIds(context)[0];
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

function assetFor(context: OperationContext, draft: OperationDraft): string | undefined {
  const { type, asset } = draft;
  // A stored operation keeps its asset, even if that was archived since.
  if (context.edited && asset) return asset;
  return fits(context, type, asset) ? asset : FIRST[type](context, draft);
}

function receivedFor(
  context: OperationContext,
  givenAsset: string | undefined,
  selectedAsset: string | undefined,
): string | undefined {
  const known = isBuiltin(selectedAsset)
    ? context.builtins.includes(selectedAsset)
    : context.edited || findAsset(context, selectedAsset);
  if (selectedAsset && known && selectedAsset !== givenAsset) return selectedAsset;
  const bought = engine.isStable(findAsset(context, givenAsset)) ? firstMarket(context, true) : undefined;
  return bought ?? stableIds(context).find((id) => id !== givenAsset) ?? context.builtins[0];
}

function trade(context: OperationContext, draft: OperationDraft): OperationDraft {
  const filled = { ...draft, asset: assetFor(context, draft) };
  if (context.catsOn) filled.cat ??= autoCat(context, filled);
  if (filled.type === 'buy' && isBuiltin(filled.fund)) filled.fund = EXTERNAL_FUNDS;
  // A stored trade without a payment asset was paid from outside the portfolio.
  filled.fund ||= context.edited ? EXTERNAL_FUNDS : getDefaultPaymentAsset(context, filled);
  if (context.catsOn) filled.payCat = payCatOf(context, filled);
  return filled;
}

function realloc(context: OperationContext, draft: OperationDraft): OperationDraft {
  const { doc, fund, edited } = context;
  const fromCat = draft.fromCat ?? fund;
  const others = doc.categories.filter(({ name }) => name !== fromCat);
  const toCat = draft.toCat ?? (others.find(({ manual }) => manual) ?? others[0])?.name;
  // Only a stored reallocation may move units of one asset. The form itself moves an amount in dollars.
  return edited ? { ...draft, fromCat, toCat } : { ...draft, fromCat, toCat, asset: undefined, qty: undefined };
}

function adjustedCat(context: OperationContext, { asset }: OperationDraft): string {
  if (findAsset(context, asset)) return findSellingCategory(context, asset, 0);
  return context.doc.categories.find(({ name }) => name !== context.fund)?.name ?? context.fund;
}

function largestIn(context: OperationContext, cat: string): string | undefined {
  const getValue = (id: string): number => heldIn(context.before, id, cat) * (context.price(id) ?? 0);
  const heldAssets = active(context)
    .map(({ id }) => id)
    .filter((id) => heldIn(context.before, id, cat) > UNIT_EPSILON);
  return heldAssets.toSorted((a, b) => getValue(b) - getValue(a))[0];
}

function adjust(context: OperationContext, draft: OperationDraft): OperationDraft {
  if (context.edited || !context.catsOn) return { ...draft, asset: assetFor(context, draft) };
  const cat = draft.cat ?? adjustedCat(context, draft);
  const asset = findAsset(context, draft.asset)?.id ?? largestIn(context, cat) ?? active(context)[0]?.id;
  const value = draft.value === undefined ? heldIn(context.before, asset, cat) : draft.value;
  return { ...draft, cat, asset, value };
}

function valuation(context: OperationContext, draft: OperationDraft): OperationDraft {
  // A stored valuation that doesn't say where the difference comes from took it from the cash fund.
  const income = draft.income ?? !context.edited;
  return { ...draft, cat: draft.cat ?? getManualCategoriesAtTime(context, draft)[0], income };
}

function moved(context: OperationContext, draft: OperationDraft): OperationDraft {
  const filled = { ...draft, asset: assetFor(context, draft) };
  if (draft.type === 'transfer') filled.toAsset = receivedFor(context, filled.asset, filled.toAsset);
  if (context.catsOn) filled.cat ??= autoCat(context, filled);
  return filled;
}

function deposit(context: OperationContext, draft: OperationDraft): OperationDraft {
  const filled = moved(context, draft);
  const isAmountMissing = filled.rubRate == null && filled.qty == null;
  return isAmountMissing && isSameCurrencyDeposit(filled, findAsset(context, filled.asset))
    ? { ...filled, rubRate: 1 }
    : filled;
}

const asItIs = (_: OperationContext, draft: OperationDraft): OperationDraft => draft;

const FILL: Record<OperationType, (context: OperationContext, draft: OperationDraft) => OperationDraft> = {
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

function standing(context: OperationContext, enteredDraft: OperationDraft): OperationDraft {
  const draft = { ...enteredDraft };
  for (const field of CATEGORY_FIELDS) if (draft[field]) draft[field] = findSuccessorCategory(context, draft[field]);
  return draft;
}

/** Fills in the choices that were left open. Those of the user stay. */
export function withDefaults(context: OperationContext, enteredDraft: OperationDraft): OperationDraft {
  // While categories are switched off, a new operation has none.
  const draft =
    context.catsOn || context.edited
      ? standing(context, enteredDraft)
      : { ...enteredDraft, cat: undefined, payCat: undefined };
  return FILL[draft.type](context, draft);
}
