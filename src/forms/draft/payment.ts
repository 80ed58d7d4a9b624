/** Which asset and category pay for a purchase, or receive the money of a sale. */
import { isManualCat } from '../../diary/document/categories';
import { DiaryIndex } from '../../diary/document/diary-index';
import type { CategoryRoles } from '../../diary/document/category-roles';
import { engine } from '../../diary/engine';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { isBuiltin } from './built-in';
import { richestCat } from './categories';
import { findAsset, type OperationDraft, type OperationContext, hasCategory, held, heldIn, isToday } from './draft';

/** Stands for money from outside the portfolio, or money taken out of it. */
export const EXTERNAL_FUNDS = 'ext';

export function stableIds({ doc }: Pick<OperationContext, 'doc'>): string[] {
  return doc.assets.filter((asset) => !asset.archived && engine.isStable(asset)).map(({ id }) => id);
}

/** Whether an asset of the portfolio pays, or receives the money. */
export function isPaidFromPortfolio({ fund }: OperationDraft): boolean {
  return Boolean(fund) && fund !== EXTERNAL_FUNDS;
}

export function payCatOf(ground: OperationContext, draft: OperationDraft): string | undefined {
  const { cat, fund, type } = draft;
  if (ground.catsOn && draft.payCat) return draft.payCat;
  if (type !== 'buy') return cat;
  // A new category has no money yet.
  if (cat && !hasCategory(ground, cat)) return ground.fund;
  const lacks = ground.catsOn && fund && fund !== EXTERNAL_FUNDS && heldIn(ground.before, fund, cat) <= UNIT_EPSILON;
  return (lacks && richestCat(ground, fund)) || cat;
}

/**
 * Returns the stablecoins, sorted by their units in the category and then in the portfolio. The traded asset is left
 * out.
 */
function moneyFor(ground: OperationContext, { asset }: OperationDraft, cat?: string): string[] {
  const inCat = (id: string): number => heldIn(ground.before, id, cat);
  const inAll = (id: string): number => heldIn(ground.before, id);
  return stableIds(ground)
    .filter((id) => id !== asset)
    .toSorted((a, b) => inCat(b) - inCat(a) || inAll(b) - inAll(a));
}

/**
 * Returns the asset that pays or receives the money when the user has selected none. If the portfolio has no
 * stablecoins, a purchase is paid from outside.
 */
export function getDefaultPaymentAsset(ground: OperationContext, draft: OperationDraft): string {
  const coins = moneyFor(ground, draft, payCatOf(ground, { ...draft, fund: undefined }));
  if (draft.type === 'sell') return coins[0] ?? ground.builtins[0] ?? EXTERNAL_FUNDS;
  return coins.find((id) => heldIn(ground.before, id) > UNIT_EPSILON) ?? EXTERNAL_FUNDS;
}

/** Returns the dollar price of the asset that pays; null if it is unknown. A stored price stays. */
export function fundPx(ground: OperationContext, { fund, d }: OperationDraft): number | null {
  const asset = findAsset(ground, fund);
  const { edited } = ground;
  if (!asset || asset.kind === 'cash') return 1;
  const stored = edited?.stored.fund === fund ? edited?.stored : undefined;
  if (stored?.fundPrice) return stored.fundPrice;
  // A stablecoin without a stored price counts as one dollar, as in the rest of the diary.
  return engine.isStable(asset) && (stored || !isToday(ground, d)) ? 1 : ground.price(asset.id);
}

function rolesThen({ doc, at }: OperationContext, { d }: OperationDraft): CategoryRoles {
  return new DiaryIndex(doc).getRolesAt({ d, t: at });
}

/** Returns the category that was the cash fund at the time of the operation. It may have been deleted since. */
export function getFundCategoryAtTime(ground: OperationContext, draft: OperationDraft): string {
  return rolesThen(ground, draft).fund;
}

/** Returns the categories that existed at the time of the operation and are valued by hand, either then or now. */
export function getManualCategoriesAtTime(ground: OperationContext, draft: OperationDraft): string[] {
  const then = rolesThen(ground, draft);
  return ground.cats.filter((name) => then.isManual(name) || isManualCat(ground.doc, name));
}

/**
 * Returns what the cash fund's stablecoins can add when the purchase's own category has too little money, in units of
 * the asset that pays.
 */
export function calculateFundContribution(ground: OperationContext, draft: OperationDraft, price: number): number {
  const payer = payCatOf(ground, draft);
  const fund = getFundCategoryAtTime(ground, draft);
  if (!ground.catsOn || !payer || payer === fund) return 0;
  const worth = Object.entries(ground.before.alloc[fund]?.a ?? {}).map(([id, units]) => {
    if (units <= 0) return 0;
    if (id === draft.fund) return units;
    return id === 'USDT' || engine.isStable(findAsset(ground, id)) ? units / price : 0;
  });
  return worth.reduce((sum, units) => sum + units, 0);
}

export interface PaymentSource {
  /** Undefined while categories are switched off. */
  cat?: string;
  coin: string;
  units: number;
}

type Place = Omit<PaymentSource, 'units'>;

function payers(ground: OperationContext, draft: OperationDraft): Place[] {
  const cats = [draft.cat, ground.fund, ...ground.cats].filter((cat) => hasCategory(ground, cat));
  const full = cats.flatMap((cat) =>
    moneyFor(ground, draft, cat)
      .filter((coin) => heldIn(ground.before, coin, cat) > UNIT_EPSILON)
      .map((coin) => ({ cat, coin })),
  );
  const [coin] = moneyFor(ground, draft);
  // If no category has money, the first stablecoin can still be selected.
  return full.length > 0 || !coin ? full : [{ cat: cats[0], coin }];
}

function receivers(ground: OperationContext, draft: OperationDraft): Place[] {
  const stables = moneyFor(ground, draft);
  return [
    ...[...stables, ...ground.builtins].map((coin) => ({ cat: draft.cat, coin })),
    ...ground.cats.flatMap((cat) => stables.map((coin) => ({ cat, coin }))),
  ];
}

/** Returns each asset and category that has money for a purchase, or can receive that of a sale. */
export function payChoices(ground: OperationContext, draft: OperationDraft): PaymentSource[] {
  const { catsOn, builtins } = ground;
  const selling = draft.type === 'sell';
  const anywhere = [...moneyFor(ground, draft), ...(selling ? builtins : [])].map((coin): Place => ({ coin }));
  const places = catsOn ? (selling ? receivers : payers)(ground, draft) : anywhere;
  if (draft.fund && draft.fund !== EXTERNAL_FUNDS)
    places.push({ cat: catsOn ? payCatOf(ground, draft) : undefined, coin: draft.fund });

  const once = new Map(places.map(({ cat, coin }) => [JSON.stringify([cat, coin]), { cat, coin }]));
  return [...once.values()].map(({ cat, coin }) => ({
    cat,
    coin,
    units: isBuiltin(coin) ? 0 : held(ground, coin, cat),
  }));
}

/**
 * Returns the source of money for a purchase: the purchase's own category, the cash fund, any other category, or money
 * from outside.
 */
export function findNearestPaymentSource(
  ground: OperationContext,
  draft: OperationDraft,
): Pick<OperationDraft, 'fund' | 'payCat'> {
  const nearest = payChoices(ground, draft).find(({ units }) => units > UNIT_EPSILON);
  return nearest ? { fund: nearest.coin, payCat: nearest.cat } : { fund: EXTERNAL_FUNDS };
}
