/** Creates an operation from the draft of a form, or returns the first problem that prevents saving. */
import { engine } from '../../diary/engine';
import { FORM_FIELDS } from '../../diary/document/operation-fields';
import { getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import { isIncomingOperationType, isOutgoingOperationType } from '../../diary/ledger/operations';
import type { NewOperation, Operation, OperationType } from '../../diary/types';
import { addDays, getToday } from '../../foundation/time/days';
import { isPriceOfEarlierDay } from './bought-earlier';
import { isBuiltinStablecoinOption } from './built-in-stablecoins';
import { validateDraft, type ValidationProblem } from './validation';
import {
  isPositiveAmount,
  findAsset,
  type OperationDraft,
  type OperationContext,
  getUnitsInLedger,
  isToday,
  isTrade,
  hasOnlyMinorEdits,
} from './operation-draft';
import { fillInOperationDefaults } from './draft-defaults';
import { getKnownPricesByAsset } from './market-price';
import { getFiatDepositCurrency } from './fiat-deposit';
import { getPaymentAssetDollarPrice, EXTERNAL_FUNDS, isPaidWithPortfolioAsset } from './payment';
import { finalizeDraftAmounts } from './final-amounts';

/** The fields that the form writes. All other fields of a stored operation stay unchanged. */
const FORM_FIELD_NAMES: ReadonlySet<string> = new Set(FORM_FIELDS);

type OperationFields = Partial<Record<(typeof FORM_FIELDS)[number], unknown>>;

/**
 * Returns the edited operation as it is stored. Undefined for a new operation, or if the user has changed the day,
 * because stored prices are only valid for their day.
 */
function getStoredOfSameDay({ edited }: OperationContext, { d }: OperationDraft): Operation | undefined {
  return edited?.stored.d === d ? edited.stored : undefined;
}

function isPricedAtOneDollar(context: OperationContext, assetId: string | undefined): boolean {
  return isBuiltinStablecoinOption(assetId) || findAsset(context, assetId)?.kind === 'cash';
}

/**
 * Returns the dollar price to store with the operation. Null means that the operation is stored without a price, and
 * that the diary uses the price of the operation's day.
 */
function findPriceToStore(context: OperationContext, draft: OperationDraft): number | null {
  const { asset, price, asFlow, d } = draft;
  const { edited } = context;
  // A stored price of 0.9985 $ for a stablecoin stays as long as the user doesn't change it.
  if (edited?.stored.price && edited.stored.asset === asset && edited.opened.price === price) return price ?? null;
  if (isPricedAtOneDollar(context, asset)) return 1;
  if (isPositiveAmount(price)) return price;
  // An operation that was stored without a price doesn't get one by an edit. Only a correction that now counts as a
  // deposit or withdrawal gets the current price, if this price is known.
  const stored = getStoredOfSameDay(context, draft);
  if (stored && stored.asset === asset && !stored.price)
    return stored.asFlow !== asFlow && isToday(context, d) ? context.dayPrices(asset ?? '')[0] : null;
  return isToday(context, d) ? context.price(asset ?? '') : null;
}

/**
 * Whether a typed price of deposited units is too far from the market to be a price of that day. A coin can rise or
 * fall by a fifth within a day, so the previous day's price is compared, too. Without a connection it may be the only
 * known one. If neither is known, for example for a coin that is new in the diary, the latest known price is compared,
 * unless the day is long ago.
 */
function isPriceOfEarlierPurchase(context: OperationContext, { asset = '', price, d }: OperationDraft): boolean {
  const ofBothDays = context.dayPrices(asset).filter((one) => one !== null);
  const isLongAgo = d < addDays(getToday(), -1);
  const known = ofBothDays.length > 0 || isLongAgo ? ofBothDays : [context.price(asset)];
  const isFar = known.length > 0 && known.every((one) => isPriceOfEarlierDay(price, one));
  return isFar && !isPricedAtOneDollar(context, asset);
}

/**
 * Returns the prices to store with a deposit. A typed price that is far from that of the day is what the units had cost
 * earlier. The money brought in is their value on the day, whatever they had cost. While the price of the day isn't
 * known, the deposit is stored without one.
 */
function findPriceAndCostToStore(
  context: OperationContext,
  draft: OperationDraft,
): Pick<OperationFields, 'price' | 'cost'> {
  const { asset = '', price, found, d } = draft;
  const { edited } = context;
  const stored = edited?.stored.asset === asset ? edited.stored : undefined;
  const isCost =
    stored && edited?.opened.price === price
      ? stored.cost
      : price !== found && isPriceOfEarlierPurchase(context, draft);
  if (!isCost) return { price: findPriceToStore(context, draft) };
  const hasValue = stored?.d === d && (stored.cost || stored.found);
  return { cost: price, price: hasValue ? stored.price : context.dayPrices(asset)[0] };
}

function createTradeFields(context: OperationContext, draft: OperationDraft): OperationFields {
  const { type, asset, qty, price, fee, feeIn, fund, cat, payCat, d } = draft;
  const { edited, catsOn } = context;
  const isPaidWithCoin = isPaidWithPortfolioAsset(draft);
  const storedOfSameDay = getStoredOfSameDay(context, draft);
  const stored = storedOfSameDay?.fund === fund ? storedOfSameDay : undefined;
  const needsPaymentPrice = isPaidWithCoin && findAsset(context, fund)?.kind === 'market' && isToday(context, d);
  // A purchase without a category may be paid from several categories. This stays so until a significant field is
  // changed.
  const isPaymentUnspecified =
    type === 'buy' &&
    isPaidWithCoin &&
    edited &&
    !edited.stored.cat &&
    !edited.stored.payCat &&
    hasOnlyMinorEdits(context, draft);
  return {
    asset,
    qty,
    price,
    fund,
    cat: isPaymentUnspecified ? null : cat,
    fee: fee || null,
    feeIn: isPositiveAmount(fee) ? feeIn : null,
    fundPrice: needsPaymentPrice && !stored ? getPaymentAssetDollarPrice(context, draft) : stored?.fundPrice,
    payCat: isPaidWithCoin && !isPaymentUnspecified && (!catsOn || payCat !== cat) ? payCat : null,
  };
}

/**
 * Returns the dollar price of the received coin, to be stored with a deposit that was paid in a national currency. Null
 * if the deposit is stored without a price.
 */
export function getFiatDepositCoinDollarPrice(context: OperationContext, draft: OperationDraft): number | null {
  const stored = context.edited?.stored;
  const isPriceOfOtherDay = stored?.price === stored?.found && !getStoredOfSameDay(context, draft);
  if (stored?.asset === draft.asset && isPositiveAmount(stored?.price) && !isPriceOfOtherDay)
    return isPositiveAmount(draft.price) && !stored.cost ? draft.price : stored.price;
  return engine.isStable(findAsset(context, draft.asset)) ? 1 : findPriceToStore(context, { ...draft, price: null });
}

const createMovementFields = ({ asset, qty, cat }: OperationDraft): OperationFields => ({ asset, qty, cat });

function deposit(context: OperationContext, draft: OperationDraft): OperationFields {
  const { cur, rub, rubRate, rubFee } = draft;
  const fields = createMovementFields(draft);
  if (!getFiatDepositCurrency(draft)) return { ...fields, ...findPriceAndCostToStore(context, draft) };
  return {
    ...fields,
    price: getFiatDepositCoinDollarPrice(context, draft),
    cur,
    rub,
    rubRate,
    rubFee: isPositiveAmount(rubFee) ? rubFee : 0,
  };
}

function adjust(context: OperationContext, draft: OperationDraft): OperationFields {
  const { asset, value, cat, asFlow, d } = draft;
  const stored = context.edited?.stored;
  // A difference that counts as a deposit or withdrawal has the price of its day, so its stored price isn't kept when
  // the day changes.
  const price = stored?.asset === asset && (stored?.d === d || !asFlow) ? stored?.price : null;
  // `times` is the factor of a split. It is removed when the user enters another quantity.
  const times = stored?.asset === asset && context.edited?.opened.value === value ? stored?.times : null;
  const fields = { asset, value, times, cat, asFlow: asFlow || null };
  return { ...fields, price: asFlow ? findPriceToStore(context, { ...draft, price }) : price };
}

/**
 * Returns the prices of a category's assets, to be stored with the operation. An edited operation keeps its stored
 * prices while its category and day are unchanged. Otherwise, an operation of today gets the current prices, and one of
 * an earlier day gets none.
 */
function findPricesToStore(context: OperationContext, key: 'cat' | 'fromCat', draft: OperationDraft): unknown {
  const stored = getStoredOfSameDay(context, draft);
  if (stored?.prices && stored[key] === draft[key]) return stored.prices;
  if (!isToday(context, draft.d)) return null;
  const heldAssets = Object.keys(context.before.alloc[draft[key] ?? '']?.a ?? {});
  return getKnownPricesByAsset(
    heldAssets.filter((assetId) => getUnitsInLedger(context.before, assetId, draft[key])),
    context.price,
  );
}

function realloc(context: OperationContext, draft: OperationDraft): OperationFields {
  const { fromCat, toCat, value, asset, qty } = draft;
  const opened = context.edited?.opened.value;
  if (!asset || !isPositiveAmount(qty))
    return { fromCat, toCat, value, prices: findPricesToStore(context, 'fromCat', draft) };
  // A stored reallocation of an asset's units: when the amount in dollars changes, the units change in proportion.
  const share = isPositiveAmount(opened) && isPositiveAmount(value) ? value / opened : 1;
  return {
    fromCat,
    toCat,
    asset,
    qty: qty * share,
    value: context.edited?.stored.value && value,
    prices: getStoredOfSameDay(context, draft)?.prices,
  };
}

const FIELDS_BY_TYPE: Record<OperationType, (context: OperationContext, draft: OperationDraft) => OperationFields> = {
  buy: createTradeFields,
  sell: createTradeFields,
  deposit,
  withdraw: (context, draft) => ({ ...createMovementFields(draft), price: findPriceToStore(context, draft) }),
  loss: (context, draft) => ({ ...createMovementFields(draft), price: findPriceToStore(context, draft) }),
  income: (context, draft) => ({
    ...createMovementFields(draft),
    price: isPricedAtOneDollar(context, draft.asset) ? 1 : draft.price,
  }),
  transfer: (_, draft) => ({ ...createMovementFields(draft), toAsset: draft.toAsset, toQty: draft.toQty }),
  realloc,
  adjust,
  valuation: (context, draft) => ({
    cat: draft.cat,
    value: draft.value,
    income: draft.income,
    stable: 'USDT',
    stablePrice: 1,
    prices: findPricesToStore(context, 'cat', draft),
  }),
  compose: (_, { cat, parts, changed, source }) => ({ cat, parts, changed, source }),
  note: () => ({}),
};

function hasValue(value: unknown): boolean {
  return value != null && value !== '' && !(typeof value === 'object' && Object.keys(value).length === 0);
}

/**
 * Returns the price that the form filled in. The diary stores it as `found`, so that automatic and typed prices can be
 * told apart. Returns null if the user typed the price, or if the asset always counts as one dollar.
 */
function getAutomaticPrice(
  context: OperationContext,
  { asset, price, found }: OperationDraft,
  { price: storedPrice }: OperationFields,
): unknown {
  return isPricedAtOneDollar(context, asset) || (isPositiveAmount(price) && price !== found) ? null : storedPrice;
}

/** Creates the record of the operation from a draft with its final amounts. The draft isn't validated here. */
export function createOperationRecord(context: OperationContext, draft: OperationDraft): NewOperation {
  const { edited, at, now } = context;
  const { type, d, time, note, ex } = draft;
  const stored = Object.entries(edited?.stored ?? {}).filter(([key]) => !FORM_FIELD_NAMES.has(key));
  // The stored prices are kept as long as the asset and the day are the same.
  const storedOfSameDay = getStoredOfSameDay(context, draft);
  const prices = storedOfSameDay?.asset === draft.asset ? storedOfSameDay?.prices : null;
  const typeFields = FIELDS_BY_TYPE[type](context, draft);
  const fields: OperationFields = {
    prices,
    ...typeFields,
    found: getAutomaticPrice(context, draft, typeFields),
    note: note?.trim(),
    // Only operations that change the number of units can belong to an exchange.
    ex: isIncomingOperationType(type) || isOutgoingOperationType(type) ? ex : null,
  };
  return Object.assign(
    Object.fromEntries(stored),
    { type, d, t: at },
    time && { time: at === now ? engine.hhmm(now) : time },
    Object.fromEntries(Object.entries(fields).filter(([, value]) => hasValue(value))),
  );
}

/**
 * Converts a new purchase or sale of a national currency into a deposit or withdrawal if it has no price, because the
 * day's exchange rate is unknown. Deposits and withdrawals can be stored without a price. Trades with a fee, or with
 * money from the portfolio, aren't converted.
 */
function convertTradeWithUnknownRate(context: OperationContext, draft: OperationDraft): OperationDraft {
  const { asset, price, fee, fund } = draft;
  const isOpen = isTrade(draft) && fund === EXTERNAL_FUNDS && price == null && !fee && !context.edited;
  if (!isOpen || !getNonDollarFiatCurrency(findAsset(context, asset))) return draft;
  return { ...draft, type: draft.type === 'buy' ? 'deposit' : 'withdraw' };
}

export type OperationOutcome =
  | { op: NewOperation; problem?: undefined }
  | { op?: undefined; problem: ValidationProblem };

/**
 * Returns the operation to store, or the first problem. Built-in stablecoins and new categories that the operation
 * refers to are created only when the operation is saved.
 */
export function validateAndCreateOperation(enteredDraft: OperationDraft, context: OperationContext): OperationOutcome {
  const draft = finalizeDraftAmounts(
    context,
    convertTradeWithUnknownRate(context, fillInOperationDefaults(context, enteredDraft)),
  );
  const problem = validateDraft(draft, context);
  return problem ? { problem } : { op: createOperationRecord(context, draft) };
}
