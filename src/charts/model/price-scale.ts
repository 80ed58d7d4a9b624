/** Chooses the ticks of a chart's price scale, and formats prices and percentages for the chart's labels. */
import { formatNumber, getSmallNumberDecimals } from '../../foundation/text/numbers';

/** The distance between two ticks is one of these factors times a power of ten. */
const ROUND_FACTORS = [1, 2, 2.5, 5];
const MAX_TICKS = 20;
const MAX_DECIMALS = 14;

/** Returns a round step that divides the range into about `count` parts. */
export function chooseRoundStep(range: number, count: number): number {
  if (!(range > 0)) return 1;
  const exact = range / Math.max(1, count);
  const unit = 10 ** Math.floor(Math.log10(exact));
  const factor = ROUND_FACTORS.find((round) => exact / unit <= round) ?? 10;
  return factor * unit;
}

/** Whether a scale shows absolute values, or fractions as percentages. */
export type ScaleMode = 'abs' | 'pct';

/**
 * Returns the multiples of the step within the range, at most `MAX_TICKS`. Each is computed by multiplication, because
 * adding a very small step to a large number wouldn't change that number.
 */
export function getScaleTicks(lowest: number, highest: number, step: number): number[] {
  const first = Math.ceil(lowest / step);
  const count = Math.min(MAX_TICKS, Math.floor(highest / step + 1e-9) - first + 1);
  return Array.from({ length: count > 0 ? count : 0 }, (_, k) => (first + k) * step);
}

/** Returns how many decimals are needed to write the multiples of a step exactly; for 2.5 it is one. */
function getStepDecimals(step: number): number {
  if (!(step > 0)) return 0;
  const decimals = Math.max(0, Math.ceil(-Math.log10(step) - 1e-9));
  const units = step * 10 ** decimals;
  return Math.min(MAX_DECIMALS, Math.abs(units - Math.round(units)) < 1e-6 ? decimals : decimals + 1);
}

/**
 * Formats a tick with as many decimals as distinguish it from the next one. Large numbers are written in thousands and
 * millions.
 */
export function formatAxisLabel(value: number, step: number, mode: ScaleMode): string {
  const inUnits = (unit: number, least = 0): string =>
    formatNumber(value / unit, Math.max(least, getStepDecimals(step / unit)));
  if (mode === 'pct') return `${formatNumber(value * 100, getStepDecimals(step * 100))}%`;
  const size = Math.max(Math.abs(value), Math.abs(step));
  if (value === 0 && size >= 100_000) return '0';
  if (size >= 1e6) return `${inUnits(1e6, 1)}M`;
  return size >= 100_000 ? `${inUnits(1000)}K` : inUnits(1);
}

/** Returns the number of decimals for a price on a chart: two for prices of 1 or more, and more for smaller ones. */
export function getChartPriceDecimals(value: number): number {
  const size = Math.abs(value);
  if (size >= 1 || !Number.isFinite(value)) return 2;
  return size >= 0.1 ? 4 : size >= 0.001 ? 6 : getSmallNumberDecimals(size);
}

/** Formats a price with as many decimals as the price `like` has, so that all labels of a chart look the same. */
export function formatChartPrice(value: number, like: number = value): string {
  return formatNumber(value, getChartPriceDecimals(like));
}

/**
 * Returns the formatters for the ticks of the price scale and for its other labels, such as the crosshair's. If
 * `referencePrice` is set, both write prices without K or M, and with at least as many decimals as that price has.
 */
export function getScaleFormatters(
  step: number,
  mode: ScaleMode,
  referencePrice: number | null,
): Record<'tick' | 'value', (v: number) => string> {
  if (referencePrice === null) {
    // Labels other than the ticks have more decimals. Thousands have at least one, as in "152.3K", because "152K" would
    // hide the change of a day.
    const finer = (v: number): number => (Math.abs(v) < 1e6 ? Math.min(100, step / 10) : step / 10);
    return { tick: (v) => formatAxisLabel(v, step, mode), value: (v) => formatAxisLabel(v, finer(v), mode) };
  }
  const decimals = Math.max(getChartPriceDecimals(referencePrice), getStepDecimals(step));
  const format = (v: number): string => formatNumber(v, decimals);
  return { tick: format, value: format };
}
