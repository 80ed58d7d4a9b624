/**
 * Blends colours written as "#rrggbb" by splitting them into channels, mixing those and writing
 * them back as hex, so a result can be mixed again. The rgba text with an alpha value is for the
 * canvas and can't be fed back in. The number helpers also serve to bend and turn figures.
 */
export type Rgb = readonly [number, number, number];

export const clamp = (value: number, low = 0, high = 1): number => Math.min(high, Math.max(low, value));
export const lerp = (from: number, to: number, share: number): number => from + (to - from) * share;

/** 0 below `from`, 1 above `to`, with a smooth transition between them. */
export function ease(from: number, to: number, value: number): number {
  // `from` and `to` must differ, or the division can give NaN.
  const share = clamp((value - from) / (to - from));
  return share * share * (3 - 2 * share);
}

export function parseHexColour(hex: string): Rgb {
  const value = parseInt(hex.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

export const formatHexColour = (rgb: readonly number[]): string =>
  `#${rgb
    .map((part) =>
      Math.round(clamp(part, 0, 255))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`;

export const withAlpha = (hex: string, alpha: number): string => `rgba(${parseHexColour(hex).join()},${alpha})`;

export function mixColours(from: string, to: string, share: number): string {
  const target = parseHexColour(to);
  return formatHexColour(parseHexColour(from).map((part, at) => lerp(part, target[at] ?? 0, share)));
}

/** The colour at a position from 0 to 1 in a row of evenly spaced colours. */
export function pickColour(colours: readonly string[], share: number): string {
  const place = clamp(share) * (colours.length - 1);
  // The cap keeps a pair to mix at the very end: for six colours, share 1 is place 5, but the pair
  // starts at 4 and is mixed fully to the last.
  const at = Math.min(colours.length - 2, Math.floor(place));
  return mixColours(colours[at] ?? '#000000', colours[at + 1] ?? '#000000', place - at);
}
