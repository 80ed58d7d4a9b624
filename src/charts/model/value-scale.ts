/** The scale of values: where its ticks stand and how they are written. */
import { util } from '../../foundation/util';

const ROUND_FACTORS = [1, 2, 2.5, 5];

/** A round step that parts the range into about so many. */
export function niceStep(range: number, count: number): number {
  if (!(range > 0)) return 1;
  const exact = range / Math.max(1, count);
  const unit = 10 ** Math.floor(Math.log10(exact));
  const factor = ROUND_FACTORS.find((round) => exact / unit <= round) ?? 10;
  return factor * unit;
}

/** Absolute values or fractions shown as per cent. */
export type ScaleMode = 'abs' | 'pct';

/** Decimals for a step of 1, 0.1, 0.01 … */
const STEPS = [1, 0.1, 0.01, 0.001, 0.0001];
const MOST_DECIMALS = 6;

/** As many decimals as tell one tick from the next; large sums in thousands and millions. */
export function axisLabel(value: number, step: number, mode: ScaleMode): string {
  if (mode === 'pct') {
    const percent = step * 100;
    return `${util.num(value * 100, percent >= 1 ? 0 : percent >= 0.1 ? 1 : 2)}%`;
  }
  const size = Math.max(Math.abs(value), Math.abs(step));
  if (size >= 1e6) return `${util.num(value / 1e6, step >= 100_000 ? 1 : 2)}M`;
  if (size >= 100_000) return `${util.num(value / 1000, step >= 1000 ? 0 : 1)}K`;
  const decimals = STEPS.findIndex((least) => step >= least);
  return util.num(value, decimals < 0 ? MOST_DECIMALS : decimals);
}

/** The decimals of prices on a chart, where small ones need more than in a list. */
export function priceDec(value: number): number {
  const size = Math.abs(value);
  if (size >= 1 || !Number.isFinite(value)) return 2;
  return size >= 0.1 ? 4 : size >= 0.001 ? 6 : 8;
}

/** All labels of one chart take the decimals of the same price, `like`. */
export function priceLabel(value: number, like: number = value): string {
  return util.num(value, priceDec(like));
}
