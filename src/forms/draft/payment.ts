/** Which asset and category pay for a purchase, or receive the money of a sale. */
import { isManualCategory } from '../../diary/document/categories';
import { DiaryIndex } from '../../diary/document/diary-index';
import type { CategoryRoles } from '../../diary/document/category-roles';
import { engine } from '../../diary/engine';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { isBuiltinStablecoinOption } from './built-in-stablecoins';
import {
  findAsset,
  type OperationDraft,
  type OperationContext,
  hasCategory,
  getUnitsBeforeOperation,
  getUnitsInLedger,
  isPositiveAmount,
  isToday,
} from './operation-draft';

/** The value of an operation's `fund` for money that comes from outside the portfolio or leaves it. */
export const EXTERNAL_FUNDS = 'ext';

export function listActiveStablecoinIds({ doc }: Pick<OperationContext, 'doc'>): string[] {
  return doc.assets.filter((asset) => !asset.archived && engine.isStable(asset)).map(({ id }) => id);
}

/** Whether an asset of the portfolio pays for the purchase, or receives the money of the sale. */
export function isPaidWithPortfolioAsset({ fund }: OperationDraft): boolean {
  return Boolean(fund) && fund !== EXTERNAL_FUNDS;
}

/**
 * Returns the category that pays for a purchase or receives the money of a sale. Unless the user has chosen one, this
 * is the category of the operation. If that category has too little money for a purchase, another one may pay.
 */
export function getPaymentCategory(context: OperationContext, draft: OperationDraft): string | undefined {
  const { cat, type } = draft;
  if (context.catsOn && draft.payCat) return draft.payCat;
  if (type !== 'buy') return cat;
  const payer = context.catsOn && isPaidWithPortfolioAsset(draft) ? findPayer(context, draft) : undefined;
  // A new category has no money yet, so the cash fund pays.
  return payer?.cat ?? (cat && !hasCategory(context, cat) ? context.fund : cat);
}

/**
 * Returns the stablecoins that can pay or receive the money of a trade. Those with the most units in the category come
 * first, and then those with the most units in the portfolio. The traded asset is left out.
 */
function listPaymentCoins(context: OperationContext, { asset }: OperationDraft, cat?: string): string[] {
  const inCat = (id: string): number => getUnitsInLedger(context.before, id, cat);
  const inAll = (id: string): number => getUnitsInLedger(context.before, id);
  return listActiveStablecoinIds(context)
    .filter((id) => id !== asset)
    .toSorted((a, b) => inCat(b) - inCat(a) || inAll(b) - inAll(a));
}

/**
 * Returns the asset that pays or receives the money when the user has selected none. If the portfolio has no
 * stablecoins, a purchase is paid from outside.
 */
export function getDefaultPaymentSourceOrDestination(context: OperationContext, draft: OperationDraft): string {
  if (draft.type === 'buy') return findPayer(context, draft)?.coin ?? EXTERNAL_FUNDS;
  return listPaymentCoins(context, draft, draft.cat)[0] ?? context.builtins[0] ?? EXTERNAL_FUNDS;
}

/**
 * Returns the dollar price of the asset that pays for a purchase or receives the money of a sale; null if it is
 * unknown. An edited operation keeps the price that is stored with it, unless the user has selected another asset for
 * the payment.
 */
export function getPaymentAssetDollarPrice(context: OperationContext, { fund, d }: OperationDraft): number | null {
  const asset = findAsset(context, fund);
  const { edited } = context;
  if (!asset || asset.kind === 'cash') return 1;
  const stored = edited?.stored.fund === fund ? edited?.stored : undefined;
  if (stored?.fundPrice) return stored.fundPrice;
  // A stablecoin without a stored price counts as one dollar, as in the rest of the diary.
  return engine.isStable(asset) && (stored || !isToday(context, d)) ? 1 : context.price(asset.id);
}

function getCategoryRolesAtTime({ doc, at }: OperationContext, { d }: OperationDraft): CategoryRoles {
  return new DiaryIndex(doc).getRolesAt({ d, t: at });
}

/** Returns the category that was the cash fund at the time of the operation. It may have been deleted since. */
export function getCashFundCategoryAtTime(context: OperationContext, draft: OperationDraft): string {
  return getCategoryRolesAtTime(context, draft).fund;
}

/** Returns the categories that existed at the time of the operation and are valued by hand, either then or now. */
export function listManuallyValuedCategories(context: OperationContext, draft: OperationDraft): string[] {
  const roles = getCategoryRolesAtTime(context, draft);
  return context.cats.filter((name) => roles.isManual(name) || isManualCategory(context.doc, name));
}

/**
 * Returns how much the cash fund can add if the category that pays has too little money. The amount is in units of the
 * asset that pays.
 */
function getUnitsAvailableFromCashFund(
  context: OperationContext,
  draft: OperationDraft,
  paymentAssetPrice: number,
): number {
  const payer = getPaymentCategory(context, draft);
  const fund = getCashFundCategoryAtTime(context, draft);
  if (!context.catsOn || !payer || payer === fund) return 0;
  const contributions = Object.entries(context.before.alloc[fund]?.a ?? {}).map(([id, units]) => {
    if (units <= 0) return 0;
    if (id === draft.fund) return units;
    return id === 'USDT' || engine.isStable(findAsset(context, id)) ? units / paymentAssetPrice : 0;
  });
  return contributions.reduce((sum, units) => sum + units, 0);
}

/** What a purchase costs and what can pay for it, in units of the asset that pays. */
interface PaymentBalance {
  need: number;
  /** The units in the category that pays, and what the cash fund can add. */
  have: number;
  /** How much of `have` the cash fund would add. */
  fundContribution: number;
  /** By how much `need` may be too large because of rounding. */
  rounding: number;
}

/**
 * The largest rounding of a price that is accepted, as a fraction of the price. Otherwise a price of 1 $ could stand for
 * one of 0.6 $.
 */
export const MAX_PRICE_ROUNDING = 0.001;

/**
 * Returns by how many dollars the total of a purchase may be too large because of rounding. Exchanges show rounded
 * prices, and a typed sum is rounded to cents.
 */
function getLargestRounding(price: number, qty: number): number {
  const [digits = '', exponent = 0] = String(price).split('e');
  const decimals = (digits.split('.')[1]?.length ?? 0) - Number(exponent);
  return Math.min(0.5 * 10 ** -decimals * qty + 0.005, price * qty * MAX_PRICE_ROUNDING);
}

/** Returns null if the purchase isn't paid from the portfolio, or if its quantity or a price is missing. */
export function getPaymentBalance(context: OperationContext, draft: OperationDraft): PaymentBalance | null {
  const coin = findAsset(context, draft.fund);
  const price = getPaymentAssetDollarPrice(context, draft);
  if (!coin || !price || !isPositiveAmount(draft.qty) || !isPositiveAmount(draft.price)) return null;
  const fundContribution = getUnitsAvailableFromCashFund(context, draft, price);
  const have = getUnitsBeforeOperation(context, coin.id, getPaymentCategory(context, draft)) + fundContribution;
  const rounding = getLargestRounding(draft.price, draft.qty) / price;
  return { need: engine.tradeMoney(draft) / price, have, fundContribution, rounding };
}

export function isBalanceTooSmall({ need, have, rounding }: PaymentBalance): boolean {
  return need > have + rounding + 1e-6;
}

export interface PaymentSource {
  /** The category that pays or receives the money; undefined while categories are switched off. */
  cat?: string;
  coin: string;
  units: number;
}

function canPay(context: OperationContext, draft: OperationDraft, { cat, coin }: PaymentSource): boolean {
  const balance = getPaymentBalance(context, { ...draft, fund: coin, payCat: cat });
  return balance === null || !isBalanceTooSmall(balance);
}

/**
 * Selects what pays for a purchase from the money that was there at its time: the purchase's own category, the cash fund,
 * the category to which the money belongs, or the one that has most of it. The first that has enough is preferred. If
 * none of the cash fund's stablecoins is enough, but all together are, the own category pays, even without any money,
 * because the cash fund then adds all of them. A trading bot's account and a category that is valued by hand pay for
 * other categories only if these have no money at all, because their money may stand for something else, for example
 * for a flat. For a purchase of an earlier day, money that is still there today is preferred to money that was spent
 * since. If nothing has enough, the result is what has most, so that the form tells how much there is. Returns undefined
 * if there is no money.
 */
function findPayerAtTime(context: OperationContext, draft: OperationDraft): PaymentSource | undefined {
  const coins = draft.fund ? [draft.fund] : listPaymentCoins(context, draft, draft.cat);
  const valuedByHand = listManuallyValuedCategories(context, draft);
  const rank = ({ cat = '', coin }: PaymentSource): number => {
    const place = [draft.cat ?? '', context.fund, findAsset(context, coin)?.cat].indexOf(cat);
    return place < 0 ? 3 + Number(valuedByHand.includes(cat) || engine.isBotName(cat)) : place;
  };
  const sources = (context.catsOn ? context.cats : [undefined])
    .flatMap((cat) => coins.map((coin) => ({ cat, coin, units: getUnitsBeforeOperation(context, coin, cat) })))
    .filter(({ units }) => units > UNIT_EPSILON)
    .toSorted((a, b) => rank(a) - rank(b) || b.units - a.units);
  const getAvailableUnits = ({ cat, coin }: PaymentSource): number =>
    getPaymentBalance(context, { ...draft, fund: coin, payCat: cat })?.have ?? 0;
  const inFund = hasCategory(context, draft.cat) && sources.find(({ cat }) => cat === context.fund);
  const payers = [
    ...sources.filter((source) => rank(source) <= 1),
    ...(inFund ? [{ ...inFund, cat: draft.cat, units: 0 }] : []),
    ...sources.filter((source) => rank(source) === 2 || rank(source) === 3),
  ];
  const [largest] = payers.toSorted((a, b) => getAvailableUnits(b) - getAvailableUnits(a));
  const ablePayers = payers.filter((source) => canPay(context, draft, source));
  const today = { ...context, before: context.latest };
  return ablePayers.find((source) => canPay(today, draft, source)) ?? ablePayers[0] ?? largest ?? sources[0];
}

/**
 * Returns what pays for a purchase when the user has selected no source. If nothing had enough money at the time of the
 * purchase, money that came later on the same day pays, because a deposit often has the time at which it was entered.
 * Otherwise the same money would count twice: as this deposit and as coins that were paid from outside.
 */
function findPayer(context: OperationContext, draft: OperationDraft): PaymentSource | undefined {
  const payer = findPayerAtTime(context, draft);
  if (payer && canPay(context, draft, payer)) return payer;
  const atDayEnd = { ...context, before: context.atDayEnd() };
  const laterPayer = findPayerAtTime(atDayEnd, draft);
  return laterPayer && canPay(atDayEnd, draft, laterPayer) ? laterPayer : payer;
}

type PaymentPlace = Omit<PaymentSource, 'units'>;

function listPayers(context: OperationContext, draft: OperationDraft): PaymentPlace[] {
  const cats = [draft.cat, context.fund, ...context.cats].filter((cat) => hasCategory(context, cat));
  const placesWithMoney = cats.flatMap((cat) =>
    listPaymentCoins(context, draft, cat)
      .filter((coin) => getUnitsInLedger(context.before, coin, cat) > UNIT_EPSILON)
      .map((coin) => ({ cat, coin })),
  );
  const [coin] = listPaymentCoins(context, draft);
  // If no category has money, the first stablecoin can still be selected.
  return placesWithMoney.length > 0 || !coin ? placesWithMoney : [{ cat: cats[0], coin }];
}

function listReceivers(context: OperationContext, draft: OperationDraft): PaymentPlace[] {
  const stables = listPaymentCoins(context, draft);
  return [
    ...[...stables, ...context.builtins].map((coin) => ({ cat: draft.cat, coin })),
    ...context.cats.flatMap((cat) => stables.map((coin) => ({ cat, coin }))),
  ];
}

/**
 * Returns the combinations of an asset and a category that can pay for a purchase or receive the money of a sale. The
 * selected combination is always included.
 */
export function listPaymentSourcesOrDestinations(context: OperationContext, draft: OperationDraft): PaymentSource[] {
  const { catsOn, builtins } = context;
  const isSale = draft.type === 'sell';
  const anywhere = [...listPaymentCoins(context, draft), ...(isSale ? builtins : [])].map((coin): PaymentPlace => ({
    coin,
  }));
  const places = catsOn ? (isSale ? listReceivers : listPayers)(context, draft) : anywhere;
  if (draft.fund && draft.fund !== EXTERNAL_FUNDS)
    places.push({ cat: catsOn ? getPaymentCategory(context, draft) : undefined, coin: draft.fund });

  const uniquePlaces = new Map(places.map(({ cat, coin }) => [JSON.stringify([cat, coin]), { cat, coin }]));
  return [...uniquePlaces.values()].map(({ cat, coin }) => ({
    cat,
    coin,
    units: isBuiltinStablecoinOption(coin) ? 0 : getUnitsBeforeOperation(context, coin, cat),
  }));
}
