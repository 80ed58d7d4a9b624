/**
 * Finds the price of an asset on any day: the day's close, or else a price interpolated between the nearest known ones.
 * To value the holdings, the prices that the user paid in operations are used as well. They aren't used to value other
 * operations, because editing one operation would then change how much money another one brought in.
 */
import type { ComputedDiary } from '../document/computed-diary';
import type { DiaryIndex } from '../document/diary-index';
import { countEntriesBefore, findLastIndexUpTo } from '../document/search-by-day';
import type { DayPrice } from '../document/interpolate-price';
import { SPLIT_TOLERANCE_DAYS, MIN_SPLIT_RATIO } from '../document/share-splits';
import { getOrCompute } from '../document/get-or-compute';
import { getPriceInConversion } from '../ledger/operation-rates';
import type { CurrentRateLookup } from '../rates/day-in-currency';
import { hasFinalPrice, getKnownPrice } from './merge-day-records';
import { addDays } from '../../foundation/time/days';
import type { Day, DayRecord, LedgerEntry, OperationType, PriceTable } from '../types';

/** Whether the field `price` of an operation contains the market price of one unit of its asset, by operation type. */
const IS_PRICE_PER_UNIT: Record<OperationType, boolean> = {
  buy: true,
  sell: true,
  deposit: true,
  withdraw: true,
  transfer: false,
  realloc: false,
  income: true,
  loss: true,
  valuation: false,
  compose: false,
  adjust: true,
  note: false,
};

/**
 * The price of one unit in an operation. For a deposit or withdrawal without a price, this is its value in dollars
 * (`flow`) divided by its quantity.
 */
function getEntryPrice({ op, flow }: LedgerEntry): number {
  const counted = op.type === 'deposit' || op.type === 'withdraw' ? Math.abs(flow / Number(op.qty)) : 0;
  return Number(op.price) || counted;
}

/**
 * The asset whose market price follows from an operation, and this price; 0 if it doesn't follow. A conversion from or
 * into money tells what the other asset cost, because the value of money is known.
 */
function getPaidPrice(index: DiaryIndex, entry: LedgerEntry): readonly [id: string, price: number] {
  const { type, asset = '', toAsset = '' } = entry.op;
  if (type !== 'transfer') return [asset, IS_PRICE_PER_UNIT[type] ? getEntryPrice(entry) : 0];
  const isMoney = (id: string): boolean => index.isCash(id) || index.getNonDollarFiatCurrency(id) !== null;
  const [money, id] = isMoney(asset) ? [asset, toAsset] : [toAsset, asset];
  return [id, isMoney(money) ? getPriceInConversion(index, entry, id, money) : 0];
}

function collectPaidPrices({ ledger, index }: ComputedDiary): ReadonlyMap<string, DayPrice[]> {
  const paidPrices = new Map<string, DayPrice[]>();
  for (const { d, entries } of ledger.steps) {
    for (const entry of entries) {
      const [asset, p] = getPaidPrice(index, entry);
      if (!asset || !(p > 0 && p < Infinity)) continue;
      const known = paidPrices.get(asset);
      const last = known?.at(-1);
      if (last?.d === d) last.p = p;
      else if (known) known.push({ d, p });
      else paidPrices.set(asset, [{ d, p }]);
    }
  }
  return paidPrices;
}

const getPaidPrices = (computed: ComputedDiary, assetId: string): readonly DayPrice[] | undefined =>
  getOrCompute(computed, 'paid', () => collectPaidPrices(computed)).get(assetId);

function mergeClosesAndPaidPrices(computed: ComputedDiary, assetId: string): readonly DayPrice[] {
  const closes = computed.index.listCloses(assetId);
  const paid = getPaidPrices(computed, assetId);
  if (!paid) return closes;
  const closed = new Set(closes.map(({ d }) => d));
  return [...closes, ...paid.filter(({ d }) => !closed.has(d))].toSorted((a, b) => (a.d < b.d ? -1 : 1));
}

const getKnownPrices = (computed: ComputedDiary, assetId: string): readonly DayPrice[] =>
  getOrCompute(computed, `prices of ${assetId}`, () => mergeClosesAndPaidPrices(computed, assetId));

/**
 * Returns the dollar price of one unit of an asset on a day, estimated from other days if necessary. Returns 0 if no
 * price was ever known. For today, `getCurrentRate` returns the exchange rates, which the diary doesn't store yet.
 */
export function getPriceInDollarsOnDay(
  computed: ComputedDiary,
  assetId: string,
  day: Day,
  getCurrentRate?: CurrentRateLookup,
): number {
  const { index } = computed;
  if (index.isCash(assetId)) return 1;
  // The live view calls this for every asset without a quote. If the newest close isn't after the day, the full list of
  // closes isn't needed.
  const last = index.findLastClose(assetId);
  const closes = last && last.d <= day ? [last] : index.listCloses(assetId);
  const paid = getPaidPrices(computed, assetId);
  // A share that is quoted in rubles doesn't follow the dollar on days without a price.
  const currency = index.getForeignQuoteCurrency(assetId);
  const rate = (currency && getCurrentRate?.(currency)) || undefined;
  return index.interpolatePriceOn(assetId, closes, day, paid, currency, rate) || index.getLastLivePrice(assetId, day);
}

/**
 * Corrects a share price that was quoted near a split, if it seems to be for the wrong number of shares. The price is
 * converted by `ratio` if that brings it much nearer to `previousPrice`. A price that is already near the previous one
 * stays as it is. Very small splits, such as one additional share for every ten, are therefore not recognized.
 */
function chooseUnitsNearestToPrevious(quotedPrice: number, previousPrice: number, ratio: number): number {
  const distance = (price: number): number => Math.abs(Math.log(price / previousPrice));
  if (distance(quotedPrice) < Math.log(MIN_SPLIT_RATIO)) return quotedPrice;
  // A 3-for-2 split together with a fall by a fifth looks like an old price that has risen. The price is therefore
  // converted only if the other units fit clearly better.
  return (
    [quotedPrice / ratio, quotedPrice * ratio].find((other) => distance(other) < distance(quotedPrice) / 2) ??
    quotedPrice
  );
}

/**
 * The latest price up to `day` that certainly fits the number of shares on its own day: a price that was paid, a market
 * close, or a live price from a day without a share split nearby.
 */
function findCertainPrice(computed: ComputedDiary, assetId: string, day: Day): DayPrice | null {
  const { splits: units } = computed.index;
  const isCertain = (one: DayRecord): boolean =>
    one.d <= day &&
    (hasFinalPrice(one, assetId) ||
      (getKnownPrice(one, assetId) !== null && units.getRatioAround(assetId, one.d) === 1));
  const closed = computed.doc.days.findLast(isCertain);
  const paid = getPaidPrices(computed, assetId) ?? [];
  const bought = paid[findLastIndexUpTo(paid, day)];
  if (!closed || (bought && bought.d > closed.d)) return bought ?? null;
  const { d } = closed;
  const p = getKnownPrice(closed, assetId)?.p ?? 0;
  // The market may have closed in new units a few days before the recorded day of the split.
  const times = units.getRatioBetween(assetId, d, addDays(d, SPLIT_TOLERANCE_DAYS));
  const before = times === 1 ? null : findCertainPrice(computed, assetId, addDays(d, -1));
  return { d, p: before ? chooseUnitsNearestToPrevious(p, units.adjustPrice(assetId, before, d), times) : p };
}

/**
 * Adjusts a price that was quoted near a share split to the number of shares on `targetDay`. No data source says
 * whether it quotes old or new shares, and a market may switch some days before or after the split. The price is
 * therefore converted if that brings it much nearer to the previous price. Without a split near `quoteDay`, or without
 * a previous price, it is returned unchanged.
 */
export function correctQuoteNearSplit(
  computed: ComputedDiary,
  assetId: string,
  quotedPrice: number,
  quoteDay: Day,
  targetDay: Day = quoteDay,
): number {
  const { splits: units } = computed.index;
  const ratio = units.getRatioAround(assetId, quoteDay);
  const known = ratio === 1 ? null : findCertainPrice(computed, assetId, quoteDay);
  return known
    ? chooseUnitsNearestToPrevious(quotedPrice, units.adjustPrice(assetId, known, targetDay), ratio)
    : quotedPrice;
}

/**
 * Whether an asset that is in use has just received its first price, for example a coin that was entered a moment ago.
 * The diary's figures must then be recomputed.
 */
export function hasNewlyPricedAsset(
  { doc, index, ledger, unpricedHoldings: unpriced }: ComputedDiary,
  prices: PriceTable,
): boolean {
  return Object.keys(prices).some((id) => {
    if (!prices[id]?.p || doc.live?.prices[id] || index.listCloses(id).length > 0) return false;
    return ledger.assetsAwaitingClose.has(id) || unpriced.some((one) => one.id === id);
  });
}

/**
 * Returns the first day on which a change of operations may have changed the estimated price of a held asset, or
 * undefined if there is none. `computedBefore` contains the figures from before the change.
 */
export function findFirstRepricedDay(computedBefore: ComputedDiary, computedNow: ComputedDiary): Day | undefined {
  const changed = new Map<string, Day>();
  for (const id of new Set(computedBefore.unpricedHoldings.map((one) => one.id))) {
    const [old, fresh] = [getKnownPrices(computedBefore, id), getKnownPrices(computedNow, id)];
    const same = old.findIndex(({ d, p }, place) => fresh[place]?.d !== d || fresh[place].p !== p);
    if (same < 0 && old.length > 0 && old.length === fresh.length) continue;
    changed.set(id, old[(same < 0 ? old.length : same) - 1]?.d ?? '');
  }
  return computedBefore.unpricedHoldings.find(({ d, id }) => d > (changed.get(id) ?? '~'))?.d;
}

/**
 * Whether the prices of a newly closed day change estimated prices of earlier days, which are interpolated between
 * known ones.
 */
export function canChangeEarlierPriceEstimates(computed: ComputedDiary, closedDay: DayRecord): boolean {
  return computed.unpricedHoldings.some(({ d, id }) => {
    const known = getKnownPrices(computed, id);
    if (known.length === 0 && computed.index.getLastLivePrice(id) > 0) return true;
    return computed.index.hasPriceOn(id, closedDay) && d > (known[countEntriesBefore(known, closedDay.d) - 1]?.d ?? '');
  });
}
