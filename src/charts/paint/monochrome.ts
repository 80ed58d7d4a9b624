/** Adapts the colour of a chart's only line to themes that look like printed paper. */
import { getHue } from '../../foundation/pictures/colors';
import type { ChartColours } from './theme-colours';

/** A colour whose channels differ by less than this counts as grey. */
const GREY_THRESHOLD = 0.12;

/** Returns the red, green and blue parts of a colour such as "#1a2b3c" as numbers from 0 to 1. */
function parseColourChannels(digits: string): [red: number, green: number, blue: number] {
  const channel = (at: number): number => parseInt(digits.slice(at, at + 2), 16) / 255;
  return [channel(1), channel(3), channel(5)];
}

/**
 * Returns the colour for the line of a chart that has only one line. Themes that look like printed paper replace
 * `color` by one of their own colours; other themes keep it.
 */
export function adaptLineColorToTheme(color: string, { ink, inkGold, axis, pos, neg }: ChartColours): string {
  if (!ink || !color.startsWith('#')) return color;
  const digits = color.length === 4 ? color.replace(/[0-9a-f]/gi, '$&$&') : color.slice(0, 7);
  const rgb = parseColourChannels(digits);
  if (Math.max(...rgb) - Math.min(...rgb) < GREY_THRESHOLD) return axis;
  const hue = getHue(digits) ?? 0;
  if (hue >= 90 && hue < 170) return pos;
  if (hue >= 345 || hue < 15) return neg;
  return hue < 70 ? inkGold || ink : ink;
}
