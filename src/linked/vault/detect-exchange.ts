/** Detects the exchange of a key by the key's format. */
import { getExchangeErrorCode } from '../connection/errors';
import type { KeyedExchangeId } from '../connection/exchanges';
import type { KeyFields } from './keys';

/** OKX's sites for the world, the EEA and the US. A key only works on the site where it was created. */
export const OKX_HOSTS: readonly string[] = (globalThis as { QZ_OKX_HOSTS?: string[] }).QZ_OKX_HOSTS ?? [
  'www.okx.com',
  'eea.okx.com',
  'us.okx.com',
];

export interface DetectedExchange {
  ex: KeyedExchangeId | null;
  sure?: boolean;
  why?: 'empty' | 'form';
}

/**
 * Detects the exchange of a key. `ex` is the most likely exchange, or null if the key is empty or no supported exchange
 * uses such keys. `sure` tells whether no other exchange uses the format.
 */
export function detectExchangeOfKey({ key: typed = '', secret = '', pass = '' }: KeyFields): DetectedExchange {
  const key = typed.trim();
  if (!key) return { ex: null, why: 'empty' };
  if (/^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(key)) return { ex: 'okx', sure: true };
  if (key.includes('-')) return { ex: /^[A-Za-z0-9-]{16,64}$/.test(key) ? 'okx' : null, sure: false, why: 'form' };
  if (/^[A-Za-z0-9]{64}$/.test(key) && !pass) return { ex: 'binance', sure: true };
  if (pass || /^[0-9A-F]{32}$/.test(secret.trim())) return { ex: 'okx', sure: false };
  return /^[A-Za-z0-9]{16,128}$/.test(key) ? { ex: 'binance', sure: false } : { ex: null, why: 'form' };
}

/** Whether the error means that the key may belong to another site of OKX. */
export function isOtherSiteKeyError(error: unknown): boolean {
  return ['okx50119', 'okx50101'].includes(getExchangeErrorCode(error));
}
