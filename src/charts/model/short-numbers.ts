/** Short number formats for charts, such as 1.23K, and the rounding of prices for input fields and orders. */
import { getBillionSuffix, formatNumber, getSmallNumberDecimals } from '../../foundation/text/numbers';

const getUnits = () =>
  [
    [1e9, getBillionSuffix()],
    [1e6, 'M'],
    [1e3, 'K'],
  ] as const;

/** Formats an amount or a volume in a short form, such as 1.23K, 5.6M or 120. */
export function formatCompactNumber(value: number): string {
  const size = Math.abs(value);
  const unit = Number.isFinite(value) ? getUnits().find(([least]) => size >= least) : undefined;
  return unit
    ? formatNumber(value / unit[0], 2, { trim: true }) + unit[1]
    : formatNumber(value, size >= 10 ? 0 : 2, { trim: true });
}

/**
 * Rounds a price for an input field or an order, with more decimals for smaller prices. Returns 0 if `price` isn't a
 * number.
 */
export function roundPrice(price: unknown): number {
  const value = Number(price);
  if (!Number.isFinite(value)) return 0;
  const size = Math.abs(value);
  return Number(value.toFixed(size >= 1000 ? 2 : size >= 1 ? 4 : size >= 0.01 ? 6 : getSmallNumberDecimals(size)));
}

const DECIMALS = [
  [1000, 0],
  [10, 2],
  [1, 3],
  [0.001, 5],
] as const;

/** Formats a value for the labels of indicators and drawings, with more decimals for smaller values. */
export function formatWithAdaptiveDecimals(value: number): string {
  if (value === 0) return '0';
  return formatNumber(
    value,
    DECIMALS.find(([least]) => Math.abs(value) >= least)?.[1] ?? getSmallNumberDecimals(Math.abs(value)),
  );
}
