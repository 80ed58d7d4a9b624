/** Converts and mixes colours, for scenes whose colours change with the time of day. */

export type Rgb = readonly [red: number, green: number, blue: number];

export const lerp = (from: number, to: number, share: number): number => from + (to - from) * share;

/** Reads a colour written as "#rrggbb". */
export function parseHexColour(text: string): Rgb {
  const value = Number.parseInt(text.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

const channelsOf = (colour: Rgb | string): Rgb => (typeof colour === 'string' ? parseHexColour(colour) : colour);

/**
 * Returns a mixture of two colours, each given as numbers or as "#rrggbb". `share` is how much of `to` it contains,
 * from 0 to 1.
 */
export function mixColours(from: Rgb | string, to: Rgb | string, share: number): Rgb {
  const [a, b] = [channelsOf(from), channelsOf(to)];
  return [lerp(a[0], b[0], share), lerp(a[1], b[1], share), lerp(a[2], b[2], share)];
}

/** Writes a colour in the form that a canvas accepts. */
export const formatColour = (colour: Rgb, alpha = 1): string => `rgba(${colour.map(Math.round).join(', ')}, ${alpha})`;

/**
 * Returns a vertical gradient from the y `top` to the y `bottom`. The position `at` of each colour is a number from 0
 * to 1.
 */
export function createDownwardGradient(
  pen: CanvasRenderingContext2D,
  top: number,
  bottom: number,
  ...stops: readonly (readonly [at: number, colour: string])[]
): CanvasGradient {
  const gradient = pen.createLinearGradient(0, top, 0, bottom);
  for (const [at, colour] of stops) gradient.addColorStop(at, colour);
  return gradient;
}
