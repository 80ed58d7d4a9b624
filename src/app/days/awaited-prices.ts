/**
 * After a start nobody has asked yet what is held costs now. Meanwhile it stands at the price of its last close, and today's change
 * would be none, or that of whatever has answered first.
 */
import { onExchange } from '../../diary/days/exchange-holdings';
import { heldMoney } from '../../diary/document/quote-money';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { SECOND } from '../../foundation/time/durations';
import { isWorthWaiting } from '../rates/awaited-rates';
import { state } from '../state';

const PATIENCE = 15 * SECOND;

function marketOf(asset: Asset): string | null | undefined {
  if (engine.isTv(asset)) return heldMoney(asset) ? null : asset.tv;
  return onExchange(asset) ? engine.mk(asset) : null;
}

function isUnasked(id: string): boolean {
  const asset = state.prices[id] ? null : engine.asset(id);
  const market = asset && marketOf(asset);
  return Boolean(market) && !state.asked.has(market ?? '');
}

/** What has come since is worth what was paid for it until then. */
export function arePricesAwaited(): boolean {
  const closed = engine.lastClosed()?.a ?? {};
  const isMissing = state.online !== false && [...engine.idsNow()].some((id) => id in closed && isUnasked(id));
  return isWorthWaiting('prices', isMissing, () => PATIENCE);
}
