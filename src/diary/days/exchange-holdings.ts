/** Calculates from operations and stakes on which exchanges an asset is held. */
import { UNIT_EPSILON, changeUnits, getNetUnitChange } from '../ledger/allocation';
import type { ComputedDiary } from '../document/computed-diary';
import { isPricedByCryptoExchange } from '../document/price-sources';
import { isCryptoExchange, createMarketKey } from '../rates/market-snapshot';
import { listStakes } from '../staking/stakes';
import { calculateStakePlan } from '../staking/plan';
import type { Asset, Day } from '../types';
import { sum } from '../../foundation/lists';

export interface ExchangeHolding {
  /** The exchange on which the units are held, or null if it isn't known. */
  ex: string | null;
  /** The units of the asset on this exchange. */
  q: number;
}

/**
 * Returns the key under which the market price of an asset is found. The key doesn't depend on where the coins are
 * held. Null if the asset has no trading pair, or while the exchange module isn't loaded.
 */
export function getMarketKeyOfAsset(asset: Asset): string | null {
  return asset.sym ? createMarketKey(asset.source || 'mexc', asset.sym) : null;
}

/**
 * The exchange on which an asset is assumed to be held when its operations name none. Null if there is no such
 * exchange.
 */
export function getDefaultExchangeOfHolding(asset: Asset | null): string | null {
  if (!asset) return null;
  if (asset.ex) return asset.ex;
  if (asset.ex === '' || !isPricedByCryptoExchange(asset)) return null;
  // The coins of a linked account are there, wherever their price comes from. A wallet is no exchange.
  const place = asset.api?.ex ?? (asset.source || 'mexc');
  return isCryptoExchange(place) ? place : null;
}

/**
 * The net units of an asset that its operations brought to each exchange. Operations that name no exchange are left
 * out.
 */
function sumUnitsByExchange({ ledger }: ComputedDiary, assetId: string): Map<string, number> {
  const unitsByExchange = new Map<string, number>();
  for (const { entries } of ledger.steps) {
    for (const { op, moves } of entries) {
      const units = op.ex ? getNetUnitChange(moves, assetId) : 0;
      if (op.ex && units) unitsByExchange.set(op.ex, changeUnits(unitsByExchange.get(op.ex) ?? 0, units));
    }
  }
  return unitsByExchange;
}

/** The staked units of an asset by exchange. */
function sumStakedUnitsByExchange({ index }: ComputedDiary, assetId: string, today: Day): Map<string, number> {
  const stakedUnits = new Map<string, number>();
  for (const stake of listStakes(index, assetId)) {
    const plan = stake.ex ? calculateStakePlan(stake, today) : null;
    if (stake.ex && plan && plan.status !== 'ended')
      stakedUnits.set(stake.ex, (stakedUnits.get(stake.ex) ?? 0) + plan.principal);
  }
  return stakedUnits;
}

/** Returns the units by exchange, reduced in proportion if they are more than `available`. */
function limitUnits(unitsByExchange: ReadonlyMap<string, number>, available: number): ExchangeHolding[] {
  const known = [...unitsByExchange].filter(([, q]) => q >= UNIT_EPSILON);
  const total = sum(known, ([, q]) => q);
  const scale = total > available + 1e-9 ? available / total : 1;
  return known.map(([ex, q]) => ({ ex, q: q * scale }));
}

/**
 * The units of an asset by exchange, largest first. Their sum equals the units held. Staked units are on the exchange
 * of their stake, wherever they were bought. The operations tell where the other units are.
 */
export function listHoldingsByExchange(computed: ComputedDiary, assetId: string, today: Day): ExchangeHolding[] {
  const asset = computed.index.findAsset(assetId);
  if (!asset) return [];
  const home = getDefaultExchangeOfHolding(asset);
  const held = Math.max(0, computed.ledger.finalState.q[assetId] ?? 0);
  const stakedUnits = sumStakedUnitsByExchange(computed, assetId, today);
  const otherUnits = sumUnitsByExchange(computed, assetId);
  for (const [ex, q] of stakedUnits) otherUnits.set(ex, changeUnits(otherUnits.get(ex) ?? 0, -q));
  const staked = limitUnits(stakedUnits, held);
  const unstaked = held - sum(staked, ({ q }) => q);
  const known = [...staked, ...limitUnits(otherUnits, unstaked)];
  const rest = changeUnits(held, -sum(known, ({ q }) => q));
  const unitsByExchange = new Map<string | null, number>();
  for (const { ex, q } of rest > UNIT_EPSILON ? [...known, { ex: home, q: rest }] : known)
    unitsByExchange.set(ex, (unitsByExchange.get(ex) ?? 0) + q);
  // An asset that was sold completely keeps its exchanges, because the forms suggest the first one.
  return [...unitsByExchange]
    .flatMap(([ex, q]) => (q >= UNIT_EPSILON || held === 0 ? { ex, q } : []))
    .toSorted((a, b) => b.q - a.q || Number(b.ex === home) - Number(a.ex === home));
}

/**
 * Returns the exchange that holds the most units of an asset, or else the asset's default exchange. The forms for
 * operations and stakes suggest this exchange. Null if neither is known.
 */
export function getPrimaryExchange(computed: ComputedDiary, assetId: string, today: Day): string | null {
  return (
    listHoldingsByExchange(computed, assetId, today).find(({ ex }) => ex)?.ex ??
    getDefaultExchangeOfHolding(computed.index.findAsset(assetId))
  );
}
