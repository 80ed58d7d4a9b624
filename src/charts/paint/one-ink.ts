import type { ChartColours } from './colours';

/** Less colour than this is grey. */
const GREY = 0.12;

/** 0 to 1 each. */
function channels(color: string): [red: number, green: number, blue: number] {
  const digits = color.length === 4 ? color.replace(/[0-9a-f]/gi, '$&$&') : color;
  const channel = (at: number): number => parseInt(digits.slice(at, at + 2), 16) / 255;
  return [channel(1), channel(3), channel(5)];
}

/** In degrees: red 0, green 120, blue 240. */
function hueOf(red: number, green: number, blue: number): number {
  const most = Math.max(red, green, blue);
  const spread = most - Math.min(red, green, blue);
  if (most === red) return (((green - blue) / spread + 6) % 6) * 60;
  return (most === green ? (blue - red) / spread + 2 : (red - green) / spread + 4) * 60;
}

/** A lone line's colour where the look prints in one ink; everywhere else the colour itself. */
export function inkOf(color: string, { ink, inkGold, axis, pos, neg }: ChartColours): string {
  if (!ink || !color.startsWith('#')) return color;
  const rgb = channels(color);
  if (Math.max(...rgb) - Math.min(...rgb) < GREY) return axis;
  const hue = hueOf(...rgb);
  if (hue >= 90 && hue < 170) return pos;
  if (hue >= 345 || hue < 15) return neg;
  return hue < 70 ? inkGold || ink : ink;
}
