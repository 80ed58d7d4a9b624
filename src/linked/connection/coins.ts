/**
 * Lists the dollar stablecoins and national currencies that linked accounts treat differently from other coins. Also
 * decides which differences between quantities are rounding errors, creates holdings and adds up quantities by coin.
 */
import type { Holding } from './types';

/** Currencies and stablecoins that count as exactly one dollar. */
export const DOLLAR_LIKE_CURRENCIES: ReadonlySet<string> = new Set(
  'USDT USDC USD FDUSD DAI USDE TUSD PYUSD USDG'.split(' '),
);

/** The stablecoins whose assets are predefined in the app. Such an asset is added to a diary when it is needed. */
export const PREDEFINED_STABLECOINS: ReadonlySet<string> = new Set(['USDT', 'USDC']);

/**
 * National currencies that an exchange account can hold. Their prices are exchange rates and not prices of a trading
 * pair.
 */
export const FIAT_CODES: ReadonlySet<string> = new Set(
  'AED ARS AUD BRL CHF CZK EUR GBP IDR JPY KZT MXN PLN RON RUB TRY UAH ZAR'.split(' '),
);

/** Smaller quantities count as zero. */
export const NEGLIGIBLE_QUANTITY = 1e-9;

/**
 * Returns the limit up to which a difference between two quantities counts as a rounding error. For quantities above 1,
 * the limit grows with the quantity.
 */
export function getQuantityRoundingTolerance(quantity: number): number {
  return NEGLIGIBLE_QUANTITY * Math.max(1, Math.abs(quantity));
}

/** Creates a holding whose price isn't known yet. Only dollars and dollar stablecoins get a price, which is 1. */
export function createHolding(
  coinCode: string,
  quantity: number,
  pricePairSymbol: string,
  priceSource?: string,
): Holding {
  const cash = DOLLAR_LIKE_CURRENCIES.has(coinCode);
  return {
    code: coinCode,
    qty: quantity,
    avg: null,
    px: cash ? 1 : null,
    kind: cash ? 'cash' : 'crypto',
    sym: pricePairSymbol,
    ...(priceSource && { src: priceSource }),
  };
}

/** Adds up the units of each code. The codes keep their order of first appearance. */
export function sumUnitsByCoinCode(
  rows: Iterable<readonly [code: string, units: number, ...more: unknown[]]>,
): Map<string, number> {
  const sums = new Map<string, number>();
  for (const [code, units] of rows) sums.set(code, (sums.get(code) ?? 0) + units);
  return sums;
}
