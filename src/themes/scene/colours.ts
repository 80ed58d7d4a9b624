/** Colours as numbers, for scenes that mix their colours from the light of the hour. */

export type Rgb = readonly [red: number, green: number, blue: number];

export const lerp = (from: number, to: number, share: number): number => from + (to - from) * share;

/** Reads a colour written as "#rrggbb". */
export function parseHexColour(text: string): Rgb {
  const value = Number.parseInt(text.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

const channelsOf = (colour: Rgb | string): Rgb => (typeof colour === 'string' ? parseHexColour(colour) : colour);

/** Mixes two colours; each may also be written as "#rrggbb". */
export function mixColours(from: Rgb | string, to: Rgb | string, share: number): Rgb {
  const [a, b] = [channelsOf(from), channelsOf(to)];
  return [lerp(a[0], b[0], share), lerp(a[1], b[1], share), lerp(a[2], b[2], share)];
}

/** Writes a colour in the form that a canvas accepts. */
export const formatColour = (colour: Rgb, alpha = 1): string => `rgba(${colour.map(Math.round).join(', ')}, ${alpha})`;

/** A gradient from `top` down to `bottom`. */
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
