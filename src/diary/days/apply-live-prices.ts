/**
 * Copies the live prices that this device received on a day into the record of that day once the day is closed. They
 * replace only less reliable prices. This is also done if another device has closed the day, because that device may
 * have been offline during the day.
 */
import { BITCOIN_PRICE_KEY } from '../document/assets';
import type { ComputedDiary } from '../document/computed-diary';
import { updateDayRecords } from '../document/update-day-records';
import { getUnitsHeldOnDayIfKnown } from '../ledger/ledger';
import type { Amounts, Day, DayRecord, LiveRecord } from '../types';
import { listUnclosedDays } from './close-day';
import { applyExchangerQuotesToClosedDays } from './apply-exchanger-quotes';
import {
  type KnownPrice,
  getKnownPrice,
  type AssetsByCurrencyLookup,
  withSplitAdjustedAssetPrice,
  withMoreReliablePrices,
} from './merge-day-records';
import {
  createAssetsByCurrencyLookup,
  getUnitsPerDollarOrZero,
  type DayExchangeRates,
} from '../document/asset-currency';
import { correctQuoteNearSplit } from './price-on-day';

/**
 * Returns the key of a currency's exchange rate in a record of live prices. The rate is the number of the currency's
 * units for one dollar. Live prices in this currency were converted to dollars at this rate.
 */
export const getLiveRateKey = (currency: string): string => `__${currency}`;
/** Matches the keys of exchange rates. The key of bitcoin's price has the same form and must be excluded separately. */
const LIVE_RATE_KEY = /^__([A-Z]{3})$/;

/**
 * Recalculates live prices in dollars with the day's own exchange rates, so that a share keeps its price in its own
 * currency. A price whose currency has no rate on that day is left out.
 */
export function recalculateLivePricesAtDayRates(
  livePricesAndRates: Readonly<Amounts>,
  listAssetIdsInCurrency: AssetsByCurrencyLookup,
  dayRates: DayExchangeRates,
): Amounts {
  const prices: Amounts = Object.assign(Object.create(null), livePricesAndRates);
  for (const [key, liveRate] of Object.entries(livePricesAndRates)) {
    const currency = LIVE_RATE_KEY.exec(key)?.[1];
    if (!currency || key === BITCOIN_PRICE_KEY) continue;
    const rate = getUnitsPerDollarOrZero(dayRates, currency);
    for (const id of listAssetIdsInCurrency(currency)) {
      if (!rate) delete prices[id];
      else if (prices[id]) prices[id] *= liveRate / rate;
    }
  }
  return prices;
}

/**
 * Returns a live price as a `KnownPrice`, so that it can be compared with other prices of the same day. A price that
 * was quoted near a share split is adjusted to the number of shares on that day. `livePrice` is in dollars, converted
 * at the day's own exchange rate if that is known.
 */
export function createLivePriceCorrectedForSplits(
  computed: ComputedDiary,
  { heardAt }: Pick<LiveRecord, 'heardAt'>,
  day: Day,
  assetId: string,
  livePrice: number,
): KnownPrice {
  return { p: correctQuoteNearSplit(computed, assetId, livePrice, day), final: false, at: heardAt?.[day]?.[assetId] };
}

/**
 * Corrects prices in closed days if they were quoted near a share split that the user has entered. Such a quote may be
 * the price of a share before the split or after it. Only live prices and prices marked for a recheck are corrected.
 * Returns how many days changed.
 */
function adjustSeenPricesForSplits(computed: ComputedDiary): number {
  const withAdjustedUnits = (day: DayRecord, id: string): DayRecord => {
    const known = getKnownPrice(day, id);
    return known && !known.final
      ? withSplitAdjustedAssetPrice(day, id, correctQuoteNearSplit(computed, id, known.p, day.d))
      : day;
  };
  return updateDayRecords(computed.doc.days, (day) => (day.awaits ?? []).reduce(withAdjustedUnits, day));
}

/**
 * Updates closed days with exchanger quotes and with the live prices that this device has received. Returns whether any
 * day changed. If so, the caller must recompute the diary's figures.
 */
export function applyLivePricesToClosedDays(computed: ComputedDiary, today: Day): boolean {
  const { doc, viewByDate } = computed;
  const { live } = doc;
  const listAssetIdsInCurrency = createAssetsByCurrencyLookup(doc);
  const changedCount =
    applyExchangerQuotesToClosedDays(doc, listAssetIdsInCurrency) + adjustSeenPricesForSplits(computed);
  if (!live?.ended) return changedCount > 0;
  const open = new Set(listUnclosedDays(computed, today));
  const closed = new Map(doc.days.map((day) => [day.d, day]));
  const improvedDays = new Map<DayRecord, DayRecord>();
  const remaining = Object.entries(live.ended).filter(([d, ended]) => {
    const day = viewByDate.has(d) ? closed.get(d) : null;
    if (!day) return d >= today || open.has(d);
    const prices = recalculateLivePricesAtDayRates(ended, listAssetIdsInCurrency, day);
    const held = Object.entries(getUnitsHeldOnDayIfKnown(computed, d) ?? {}).filter(
      ([id, q]) => q && !computed.index.isCash(id),
    );
    const known = held.map(([id]) => ({
      id,
      ...createLivePriceCorrectedForSplits(computed, live, d, id, prices[id] ?? 0),
    }));
    improvedDays.set(day, withMoreReliablePrices(day, known, listAssetIdsInCurrency));
    return Object.keys(ended).some((id) => !id.startsWith('__') && !prices[id]);
  });
  const improved = updateDayRecords(doc.days, (day) => improvedDays.get(day) ?? day);
  delete live.ended;
  if (remaining.length > 0) live.ended = Object.fromEntries(remaining);
  return changedCount + improved > 0;
}
