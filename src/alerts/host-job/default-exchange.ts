/**
 * Finds an asset's symbol on the default exchange, the only crypto exchange whose prices are used to check alerts while
 * the app is closed.
 */
import type { Asset } from '../../diary/types';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { getPairSymbolAt } from '../../market/exchanges/renamed-coins';

const PAIR_PATTERN = /^[A-Z\d]+(?:\([A-Z\d]+\))?[A-Z\d]*$/;

export function isTradingPairSymbol(symbol: string): boolean {
  return PAIR_PATTERN.test(symbol);
}

/**
 * Returns the asset's current symbol on the default exchange, or null if the asset has no symbol or its price comes
 * from elsewhere. Of all crypto exchanges, the background job and the server poll only this one. A USDT pair whose
 * price is the average of all exchanges has such a symbol, too.
 */
export function getDefaultExchangeSymbol(asset: Asset | null): string | null {
  const { sym, source } = asset ?? {};
  if (!sym) return null;
  const isAveragedPair = source === AVERAGE_EXCHANGE && isTradingPairSymbol(sym) && sym.endsWith('USDT');
  return !source || source === DEFAULT_EXCHANGE || isAveragedPair ? getPairSymbolAt(DEFAULT_EXCHANGE, sym) : null;
}
