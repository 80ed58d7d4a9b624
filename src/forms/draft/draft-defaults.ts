/**
 * Selects the default values in the form of an operation, such as the asset and the source of the money, and lists the
 * assets that the user can select.
 */
import { engine } from '../../diary/engine';
import { CATEGORY_FIELDS } from '../../diary/document/operation-fields';
import { isIncomingOperationType } from '../../diary/ledger/operations';
import type { Asset, OperationType } from '../../diary/types';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { isBuiltinStablecoinOption } from './built-in-stablecoins';
import {
  findDefaultCategory,
  findCategoryToTakeUnitsFrom,
  resolveRenamedOrDeletedCategory,
} from './operation-category';
import { findAsset, type OperationDraft, type OperationContext, getUnitsInLedger, isTrade } from './operation-draft';
import { isSameCurrencyDeposit } from './fiat-deposit';
import {
  getDefaultPaymentSourceOrDestination,
  listManuallyValuedCategories,
  EXTERNAL_FUNDS,
  getPaymentCategory,
  listActiveStablecoinIds,
} from './payment';

function listActiveAssets({ doc }: OperationContext): Asset[] {
  return doc.assets.filter(({ archived }) => !archived);
}

function isSuitableAsset(type: OperationType, { kind }: Asset): boolean {
  return !isTrade({ type }) || kind !== 'cash';
}

export function getSelectableAssets(context: OperationContext, type: OperationType): Asset[] {
  return listActiveAssets(context).filter((asset) => isSuitableAsset(type, asset));
}

export function getSelectableBuiltinStablecoins(
  { builtins }: OperationContext,
  type: OperationType,
): readonly string[] {
  return isIncomingOperationType(type) && !isTrade({ type }) ? builtins : [];
}

/** Whether the asset can be used for this type of operation. Archived assets can be used, too. */
function canSelectAsset(context: OperationContext, type: OperationType, id: string | undefined): boolean {
  if (isBuiltinStablecoinOption(id)) return getSelectableBuiltinStablecoins(context, type).includes(id);
  const asset = findAsset(context, id);
  return asset !== null && isSuitableAsset(type, asset);
}

function findFirstMarketAsset(context: OperationContext, coinsOnly: boolean): string | undefined {
  return listActiveAssets(context).find((asset) => asset.kind === 'market' && !(coinsOnly && engine.isStable(asset)))
    ?.id;
}

function findUsdt(context: OperationContext): string | undefined {
  return (
    listActiveStablecoinIds(context).find((id) => findAsset(context, id)?.ticker === 'USDT') ??
    context.builtins.find((value) => value.endsWith('USDT'))
  );
}

function findDefaultStablecoin(context: OperationContext, type: OperationType): string | undefined {
  const offered = [
    findUsdt(context),
    listActiveStablecoinIds(context)[0],
    context.builtins[0],
    listActiveAssets(context)[0]?.id,
  ];
  return offered.find((id) => canSelectAsset(context, type, id));
}

type DefaultAssetFinder = (context: OperationContext, draft: OperationDraft) => string | undefined;

const findFirstCoin: DefaultAssetFinder = (context) => findFirstMarketAsset(context, true);
const findFirstQuoted: DefaultAssetFinder = (context) => findFirstMarketAsset(context, false);
const findFirstStablecoin: DefaultAssetFinder = (context, { type }) => findDefaultStablecoin(context, type);
const findFirstAsset: DefaultAssetFinder = (context) => listActiveAssets(context)[0]?.id;

function findFirstHeld(context: OperationContext, { cat }: OperationDraft): string | undefined {
  const held = listActiveAssets(context).find(
    ({ id }) => getUnitsInLedger(context.before, id, context.catsOn ? cat : undefined) > UNIT_EPSILON,
  );
  return held?.id ?? listActiveStablecoinIds(context)[0];
}

/** For each type of operation, the function that finds the asset which is selected by default. */
const DEFAULT_ASSET_FINDERS: Record<OperationType, DefaultAssetFinder> = {
  buy: findFirstCoin,
  sell: findFirstCoin,
  income: findFirstQuoted,
  loss: findFirstQuoted,
  deposit: findFirstStablecoin,
  withdraw: findFirstStablecoin,
  transfer: findFirstHeld,
  realloc: findFirstAsset,
  valuation: findFirstAsset,
  compose: findFirstAsset,
  adjust: findFirstAsset,
  note: findFirstAsset,
};

function resolveAsset(context: OperationContext, draft: OperationDraft): string | undefined {
  const { type, asset } = draft;
  // A stored operation keeps its asset, even if that was archived since.
  if (context.edited && asset) return asset;
  return canSelectAsset(context, type, asset) ? asset : DEFAULT_ASSET_FINDERS[type](context, draft);
}

function resolveReceivedAsset(
  context: OperationContext,
  givenAsset: string | undefined,
  selectedAsset: string | undefined,
): string | undefined {
  const known = isBuiltinStablecoinOption(selectedAsset)
    ? context.builtins.includes(selectedAsset)
    : context.edited || findAsset(context, selectedAsset);
  if (selectedAsset && known && selectedAsset !== givenAsset) return selectedAsset;
  const bought = engine.isStable(findAsset(context, givenAsset)) ? findFirstMarketAsset(context, true) : undefined;
  return bought ?? listActiveStablecoinIds(context).find((id) => id !== givenAsset) ?? context.builtins[0];
}

function fillInTrade(context: OperationContext, draft: OperationDraft): OperationDraft {
  const filled = { ...draft, asset: resolveAsset(context, draft) };
  if (context.catsOn) filled.cat ??= findDefaultCategory(context, filled);
  if (filled.type === 'buy' && isBuiltinStablecoinOption(filled.fund)) filled.fund = EXTERNAL_FUNDS;
  // A stored trade without a payment asset was paid from outside the portfolio.
  filled.fund ||= context.edited ? EXTERNAL_FUNDS : getDefaultPaymentSourceOrDestination(context, filled);
  if (context.catsOn) filled.payCat = getPaymentCategory(context, filled);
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

function findCategoryToAdjust(context: OperationContext, { asset }: OperationDraft): string {
  if (findAsset(context, asset)) return findCategoryToTakeUnitsFrom(context, asset, 0);
  return context.doc.categories.find(({ name }) => name !== context.fund)?.name ?? context.fund;
}

function findLargestAsset(context: OperationContext, cat: string): string | undefined {
  const getValue = (id: string): number => getUnitsInLedger(context.before, id, cat) * (context.price(id) ?? 0);
  const heldAssets = listActiveAssets(context)
    .map(({ id }) => id)
    .filter((id) => getUnitsInLedger(context.before, id, cat) > UNIT_EPSILON);
  return heldAssets.toSorted((a, b) => getValue(b) - getValue(a))[0];
}

function adjust(context: OperationContext, draft: OperationDraft): OperationDraft {
  if (context.edited) return { ...draft, asset: resolveAsset(context, draft) };
  const cat = context.catsOn ? (draft.cat ?? findCategoryToAdjust(context, draft)) : undefined;
  const asset =
    findAsset(context, draft.asset)?.id ?? (cat && findLargestAsset(context, cat)) ?? listActiveAssets(context)[0]?.id;
  const value = draft.value === undefined ? getUnitsInLedger(context.before, asset, cat) : draft.value;
  return { ...draft, cat, asset, value };
}

function valuation(context: OperationContext, draft: OperationDraft): OperationDraft {
  // A stored valuation that doesn't say where the difference comes from took it from the cash fund.
  const income = draft.income ?? !context.edited;
  return { ...draft, cat: draft.cat ?? listManuallyValuedCategories(context, draft)[0], income };
}

function fillInMovement(context: OperationContext, draft: OperationDraft): OperationDraft {
  const filled = { ...draft, asset: resolveAsset(context, draft) };
  if (draft.type === 'transfer') filled.toAsset = resolveReceivedAsset(context, filled.asset, filled.toAsset);
  if (context.catsOn) filled.cat ??= findDefaultCategory(context, filled);
  return filled;
}

function deposit(context: OperationContext, draft: OperationDraft): OperationDraft {
  const filled = fillInMovement(context, draft);
  const isAmountMissing = filled.rubRate == null && filled.qty == null;
  return isAmountMissing && isSameCurrencyDeposit(filled, findAsset(context, filled.asset))
    ? { ...filled, rubRate: 1 }
    : filled;
}

const keepUnchanged = (_: OperationContext, draft: OperationDraft): OperationDraft => draft;

const FILL_IN_BY_TYPE: Record<OperationType, (context: OperationContext, draft: OperationDraft) => OperationDraft> = {
  buy: fillInTrade,
  sell: fillInTrade,
  deposit,
  withdraw: fillInMovement,
  transfer: fillInMovement,
  income: fillInMovement,
  loss: fillInMovement,
  realloc,
  valuation,
  adjust,
  compose: keepUnchanged,
  note: keepUnchanged,
};

function replaceDeletedCategories(context: OperationContext, enteredDraft: OperationDraft): OperationDraft {
  const draft = { ...enteredDraft };
  for (const field of CATEGORY_FIELDS)
    if (draft[field]) draft[field] = resolveRenamedOrDeletedCategory(context, draft[field]);
  return draft;
}

/**
 * Fills in what the user hasn't selected yet, such as the asset, its category and the source of the money. Selections
 * that aren't possible any more, such as a deleted category, are replaced.
 */
export function fillInOperationDefaults(context: OperationContext, enteredDraft: OperationDraft): OperationDraft {
  // While categories are switched off, a new operation has none.
  const draft =
    context.catsOn || context.edited
      ? replaceDeletedCategories(context, enteredDraft)
      : { ...enteredDraft, cat: undefined, payCat: undefined };
  return FILL_IN_BY_TYPE[draft.type](context, draft);
}
