import type { Holding } from './types';

/** Each counts as exactly one dollar. */
export const USD_LIKE: ReadonlySet<string> = new Set('USDT USDC USD FDUSD DAI USDE TUSD PYUSD USDG'.split(' '));

/** The diary has assets of its own for these. */
export const STABLE: ReadonlySet<string> = new Set(['USDT', 'USDC']);

/** Money of countries that exchanges keep for people: a unit of it is one unit, whatever its pair costs there. */
export const FIAT_CODES: ReadonlySet<string> = new Set(
  'AED ARS AUD BRL CHF CZK EUR GBP IDR JPY KZT MXN PLN RON RUB TRY UAH ZAR'.split(' '),
);

export const EPS = 1e-9;

/** Less than this, beside so many units, is the rest of a division. */
export function getDustThreshold(units: number): number {
  return EPS * Math.max(1, Math.abs(units));
}

/** So far without a price, unless it is a dollar. */
export function hold(code: string, qty: number, sym: string, src?: string): Holding {
  const cash = USD_LIKE.has(code);
  return { code, qty, avg: null, px: cash ? 1 : null, kind: cash ? 'cash' : 'crypto', sym, ...(src && { src }) };
}

/** The units of each code added up, in the order in which the codes first come. */
export function totals(
  rows: Iterable<readonly [code: string, units: number, ...more: unknown[]]>,
): Map<string, number> {
  const sums = new Map<string, number>();
  for (const [code, units] of rows) sums.set(code, (sums.get(code) ?? 0) + units);
  return sums;
}
