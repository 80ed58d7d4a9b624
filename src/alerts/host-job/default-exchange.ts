import type { Asset } from '../../diary/types';
import { AVERAGE_EXCHANGE, DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';

const PAIR = /^[A-Z\d]+(?:\([A-Z\d]+\))?[A-Z\d]*$/;

export function isPairSymbol(sym: string): boolean {
  return PAIR.test(sym);
}

/** The asset's symbol at the one exchange that the host's job and the server ask; null when it is priced elsewhere. */
export function getPolledSymbol(asset: Asset | null): string | null {
  const { sym, source } = asset ?? {};
  if (!sym) return null;
  const averaged = source === AVERAGE_EXCHANGE && isPairSymbol(sym) && sym.endsWith('USDT');
  return !source || source === DEFAULT_EXCHANGE || averaged ? sym : null;
}
