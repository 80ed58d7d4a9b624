/** With which prices a finished day is closed, and whether it can be. */
import { onExchange } from '../../diary/days/exchange-holdings';
import { engine } from '../../diary/engine';
import type { Amounts, Asset } from '../../diary/types';

/** What is known of one day's prices. */
export interface DayPrices {
  /** An exchange's, from the device's hours. */
  close(asset: Asset): number | null;
  /** The last live ones that were seen that day. */
  live: Readonly<Amounts> | undefined;
  /** Whether a share has a price in the days closed already, or its close can be filled in. */
  known(share: Asset): boolean;
}

/**
 * A day closes once an exchange has priced any asset. One on which nothing was held that an exchange
 * prices closes by what else is known; cash alone, and what nobody quotes, needs no price.
 * Null: the day stays open.
 */
export function closesOf(assets: readonly Asset[], held: Readonly<Amounts> | null, prices: DayPrices): Amounts | null {
  const closes: Amounts = Object.create(null);
  let priced = false;
  for (const asset of assets) {
    const exchange = onExchange(asset);
    const close = (exchange && prices.close(asset)) || (asset.kind === 'cash' ? 0 : prices.live?.[asset.id]);
    if (!close) continue;
    closes[asset.id] = close;
    priced ||= exchange;
  }
  if (priced) return closes;
  if (!held) return null;
  const owned = assets.filter(({ id }) => held[id]);
  if (owned.some(onExchange)) return null;
  const shares = owned.filter(engine.isTv);
  return shares.length === 0 || shares.some((share) => closes[share.id] || prices.known(share)) ? closes : null;
}
