/** Turns the quotes of markets into prices of assets. */
import { engine } from '../../diary/engine';
import { correctQuoteNearSplit } from '../../diary/days/price-on-day';
import { AFTER_ALL_DAYS } from '../../diary/document/diary-index';
import { getNonDollarFiatCurrency } from '../../diary/document/asset-currency';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { Asset, Diary, PriceEntry } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { getToday, formatIsoDay } from '../../foundation/time/days';
import { HOUR } from '../../foundation/time/durations';
import { ex } from '../../market/ex';
import { series } from '../../market/series';
import { tv } from '../../market/shares/tv';
import { getMarketChangeToday } from '../days/day-change';
import { getStockChangeFractionSinceMidnight } from '../days/midnight-prices';
import { state } from '../state';

/** A price that is older than this is no longer live. */
const STALE_AFTER = 3 * HOUR;

let lastDiary: WeakRef<Diary> | undefined;

function getStockPrice(asset: Asset): PriceEntry | null {
  const money = getNonDollarFiatCurrency(asset);
  const quote = money ? { p: 1, cur: money, ts: Date.now() } : state.tvq[asset.tv ?? ''];
  const p = tv.toUsd(quote);
  if (!quote?.p || !p) return null;
  return {
    p: money ? p : correctQuoteNearSplit(requireComputedDiary(), asset.id, p, getToday(), AFTER_ALL_DAYS),
    ch24: money ? 0 : getStockChangeFractionSinceMidnight(asset),
    ts: quote.ts,
    native: quote.p,
    cur: quote.cur,
    src: 'tv',
  };
}

function getCoinPrice(asset: Asset): PriceEntry | null {
  const key = engine.mk(asset);
  const quote = key ? state.quotes[key] : undefined;
  if (!key || !quote?.p) return null;
  return {
    p: quote.p,
    ch24: getMarketChangeToday(key, quote),
    ts: quote.ts ?? 0,
    src: ex.parse(key).ex,
    venues: quote.venues ?? [],
  };
}

/** The price that the exchange account reported when it was last read. It never replaces a quote. */
function getAccountPrice({ apiPx }: Asset, known: PriceEntry | undefined): PriceEntry | null {
  if (!apiPx || !(apiPx.p > 0) || (known && known.src !== 'api')) return null;
  return { p: apiPx.p, ts: apiPx.ts, src: 'api' };
}

export function createLatestAssetPriceEntry(asset: Asset, previousPrice?: PriceEntry): PriceEntry | null {
  if (engine.isTv(asset)) return getStockPrice(asset);
  return asset.kind === 'market' ? (getCoinPrice(asset) ?? getAccountPrice(asset, previousPrice)) : null;
}

function removePrices(): void {
  for (const id of Object.keys(state.prices)) delete state.prices[id];
}

/**
 * Whether an asset's price is outdated and the diary has a newer closing price. The closing price is used then, because
 * today's change would otherwise include the changes of past days.
 */
function hasNewerClose(id: string, { ts = 0 }: PriceEntry): boolean {
  const close = isOlderThan(ts, STALE_AFTER) ? requireComputedDiary().index.findLastClose(id) : null;
  return close !== null && close.d < getToday() && close.d >= formatIsoDay(new Date(ts));
}

/**
 * Removes all live prices and today's figures. Must be called when another diary replaces the open one, because it may
 * use the same ids for other assets.
 */
export function clearLivePrices(): void {
  removePrices();
  state.live = null;
}

/** Removes the prices when another portfolio has been opened, because it may use the same ids for other assets. */
function removeOtherDiarysPrices(doc: Diary): void {
  if (lastDiary?.deref() === doc) return;
  lastDiary = new WeakRef(doc);
  removePrices();
}

/** Updates `state.prices` from the quotes. An outdated price is removed if the diary has a newer closing price. */
export function updateAssetPrices(): void {
  const doc = engine.get();
  if (!doc) return;
  removeOtherDiarysPrices(doc);
  const bitcoin = state.quotes[series.btcKey()];
  // The price of bitcoin is stored even if the portfolio holds none, because amounts can be displayed in bitcoin.
  if (bitcoin && bitcoin.p > 0) state.prices['__BTC'] = { p: bitcoin.p, ts: bitcoin.ts ?? 0, src: 'ref' };
  for (const asset of doc.assets) {
    const known = state.prices[asset.id];
    const price = createLatestAssetPriceEntry(asset, known);
    if (!price) continue;
    if (hasNewerClose(asset.id, price)) {
      delete state.prices[asset.id];
      continue;
    }
    if (known?.late && known.ts === price.ts) price.late = true;
    state.prices[asset.id] = price;
  }
}

/** Marks prices that are no longer updated. Must be called after all markets had the chance to respond. */
export function markStalePricesInState(): void {
  for (const price of Object.values(state.prices)) if (price && isOlderThan(price.ts, STALE_AFTER)) price.late = true;
}
