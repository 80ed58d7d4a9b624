import { num, getSmallNumberDecimals } from '../../foundation/text/numbers';

/** The scale of values: where its ticks stand and how they are written. */

const ROUND_FACTORS = [1, 2, 2.5, 5];
const MOST_TICKS = 20;
const MOST_DECIMALS = 14;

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

/** The multiples of the step within the range. They are counted, not added up: a step may be too small to change a sum. */
export function getScaleTicks(lo: number, hi: number, step: number): number[] {
  const first = Math.ceil(lo / step);
  const count = Math.min(MOST_TICKS, Math.floor(hi / step + 1e-9) - first + 1);
  return Array.from({ length: count > 0 ? count : 0 }, (_, k) => (first + k) * step);
}

/** How many decimals write every multiple of a round step exactly: 2.5 takes one. */
function stepDecimals(step: number): number {
  if (!(step > 0)) return 0;
  const decimals = Math.max(0, Math.ceil(-Math.log10(step) - 1e-9));
  const units = step * 10 ** decimals;
  return Math.min(MOST_DECIMALS, Math.abs(units - Math.round(units)) < 1e-6 ? decimals : decimals + 1);
}

/** As many decimals as tell one tick from the next; large sums in thousands and millions. */
export function axisLabel(value: number, step: number, mode: ScaleMode): string {
  const inUnits = (unit: number, least = 0): string => num(value / unit, Math.max(least, stepDecimals(step / unit)));
  if (mode === 'pct') return `${num(value * 100, stepDecimals(step * 100))}%`;
  const size = Math.max(Math.abs(value), Math.abs(step));
  if (value === 0 && size >= 100_000) return '0';
  if (size >= 1e6) return `${inUnits(1e6, 1)}M`;
  return size >= 100_000 ? `${inUnits(1000)}K` : inUnits(1);
}

/** The decimals of prices on a chart, where small ones need more than in a list. */
export function priceDec(value: number): number {
  const size = Math.abs(value);
  if (size >= 1 || !Number.isFinite(value)) return 2;
  return size >= 0.1 ? 4 : size >= 0.001 ? 6 : getSmallNumberDecimals(size);
}

/** All labels of one chart take the decimals of the same price, `like`. */
export function priceLabel(value: number, like: number = value): string {
  return num(value, priceDec(like));
}

/** How a scale writes its ticks, and the values in its tags. With `price` it writes whole prices, with the decimals of that one. */
export function getScaleFormatters(
  step: number,
  mode: ScaleMode,
  price: number | null,
): Record<'tick' | 'value', (v: number) => string> {
  if (price === null) {
    // A tag in thousands keeps a decimal: "152K" would hide what a day brings.
    const finer = (v: number): number => (Math.abs(v) < 1e6 ? Math.min(100, step / 10) : step / 10);
    return { tick: (v) => axisLabel(v, step, mode), value: (v) => axisLabel(v, finer(v), mode) };
  }
  const decimals = Math.max(priceDec(price), stepDecimals(step));
  const whole = (v: number): string => num(v, decimals);
  return { tick: whole, value: whole };
}
