/** The markets whose hourly prices the portfolio needs, and the start of its history. */
import { canShowAmountsInBitcoin } from '../../diary/document/currencies';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { DEFAULT_EXCHANGE, getPricingMarketKey } from '../exchanges/exchanges';
import type { MarketKey } from '../types';
import { addDays, formatIsoDay, getToday, getStartOfDay } from '../../foundation/time/days';

let cachedAssets: { rev: number; assets: Asset[] } = { rev: -1, assets: [] };

/**
 * Returns the assets that are held now or were held on any day. Only assets whose price comes from a market are
 * included.
 */
export function listMarketAssetsEverHeld(): Asset[] {
  const rev = engine.rev();
  if (cachedAssets.rev !== rev) cachedAssets = { rev, assets: listAssetsEverHeld() };
  return cachedAssets.assets;
}

function listAssetsEverHeld(): Asset[] {
  const doc = engine.get();
  if (!doc) return [];
  const now = engine.qtyNow();
  const quoted = doc.assets.filter(({ kind, sym }) => kind === 'market' && sym);
  if (quoted.every(({ id }) => now[id])) return quoted;
  const once = engine.heldOnAnyDay();
  return quoted.filter(({ id }) => now[id] || once.has(id));
}

function listMarketKeys(assets: readonly Asset[]): MarketKey[] {
  const keys = assets.map((asset) => engine.mk(asset));
  return [...new Set(keys)].filter((key) => key !== null);
}

export function listMarketsEverHeld(): MarketKey[] {
  return listMarketKeys(listMarketAssetsEverHeld());
}

/**
 * Returns the markets of all assets that were held between two moments, if only for a while. Includes bitcoin if it was
 * ever held, because amounts may be shown in bitcoin. If the holdings of a day are unknown, returns all markets.
 */
export function listMarketsHeldBetween(from: number, to: number): MarketKey[] {
  const held = new Set(['BTC']);
  const last = formatIsoDay(new Date(to));
  for (let day = formatIsoDay(new Date(from)); day <= last; day = addDays(day, 1)) {
    for (const units of engine.intraday(day)?.map(({ q }) => q) ?? [engine.qtyForDay(day)]) {
      if (!units) return listMarketsEverHeld();
      for (const id in units) if (units[id]) held.add(id);
    }
  }
  return listMarketKeys(listMarketAssetsEverHeld().filter(({ id }) => held.has(id)));
}

/**
 * Returns the markets of all assets that were held today, if only for a moment. Includes bitcoin if the user can switch
 * amounts to bitcoin.
 */
export function listMarketsNeededToday(): MarketKey[] {
  const held = engine.idsNow();
  for (const { q } of engine.intraday(getToday()) ?? []) for (const id in q) if (q[id]) held.add(id);
  if (canSwitchAmountsToBitcoin()) held.add('BTC');
  const keys = listMarketKeys(listMarketAssetsEverHeld().filter(({ id }) => held.has(id)));
  return canSwitchAmountsToBitcoin() ? [...keys, getBitcoinMarketKey()] : keys;
}

/**
 * Returns the local midnight at which the portfolio's history begins. Without any history, returns the moment 24 hours
 * ago.
 */
export function getPortfolioHistoryStart(): number {
  const first = engine.firstAssetDay();
  return first ? getStartOfDay(first) : Date.now() - DAY;
}

/** Returns the market key of bitcoin's price, which is the average of all exchanges. */
export function getBitcoinMarketKey(): MarketKey {
  return getPricingMarketKey(DEFAULT_EXCHANGE, 'BTCUSDT');
}

export function canSwitchAmountsToBitcoin(): boolean {
  const doc = engine.get();
  return doc !== null && canShowAmountsInBitcoin(doc.settings);
}
