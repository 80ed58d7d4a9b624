/**
 * The shapes of which the drawn landmarks consist. All are in units of the skyline: x runs from 0 to 1000 across the
 * panorama, and heights count upwards from the horizon. An outline is the text of an SVG path.
 */

/**
 * "ink": the colour of silhouettes; "far": of distant things; "gold": of gilded ones. Any other colour is a building's
 * own, which changes with the daylight.
 */
export type Colour = 'ink' | 'far' | 'gold' | `#${string}`;

/** A gradient from side to side. The third value of a stop is how much it is mixed with black. */
export interface Shaded {
  across: readonly [left: number, right: number];
  stops: readonly (readonly [at: number, colour: `#${string}`, darker?: number])[];
}

export type Shape =
  | { fill: readonly string[]; paint: Colour | Shaded }
  | { line: string; paint: Colour; width: number; alpha?: number; within?: string }
  /** The glow of a floodlight in the evening; `least` is how much of it is visible by day. */
  | {
      glow: readonly [x: number, height: number, radius: number];
      strength?: number;
      tint?: `#${string}`;
      least?: number;
    }
  | WindowGrid
  | LitWindows;

export interface WindowGrid {
  windows: readonly [left: number, right: number, low: number, high: number];
  columns: number;
  rows: number;
  glass: Colour;
  frame?: Colour;
  /** The share of the evening's light that these windows get. */
  dim?: number;
}

/** Windows in a silhouette, of which only the lit ones are visible. */
export interface LitWindows {
  lefts: readonly number[];
  tops: readonly number[];
  size: readonly [width: number, height: number];
  chance: number;
}

export const filled = (paint: Colour | Shaded, ...fill: string[]): Shape => ({ fill, paint });

export const box = (left: number, right: number, low: number, high: number): string =>
  `M${left} ${low}H${right}V${high}H${left}Z`;

/** A shape that is broad at its foot and narrower at its top, or pointed, symmetrical about `x`. */
export const taper = (x: number, foot: number, low: number, top: number, high: number): string =>
  `M${x - foot / 2} ${low}H${x + foot / 2}L${x + top / 2} ${high}H${x - top / 2}Z`;

export const oval = (x: number, height: number, across: number, up = across): string =>
  `M${x - across} ${height}a${across} ${up} 0 1 0 ${2 * across} 0a${across} ${up} 0 1 0 ${-2 * across} 0Z`;

/** Straight sides from `low` to `high`, closed by a half circle. If both heights are the same, it is a half disc. */
export const arch = (x: number, radius: number, low: number, high = low): string =>
  `M${x - radius} ${low}H${x + radius}V${high}a${radius} ${radius} 0 0 1 ${-2 * radius} 0Z`;

/** A dome whose highest point is at `top`. */
export function dome(left: number, right: number, low: number, top: number): string {
  const pull = low + (top - low) / 0.75;
  return `M${left} ${low}C${left + 2} ${pull} ${right - 2} ${pull} ${right} ${low}Z`;
}

/** Returns `count` positions at equal distances. */
export const spaceEvenly = (first: number, step: number, count: number): number[] =>
  Array.from({ length: count }, (_, i) => first + i * step);

/** Joins the outlines at several positions into one. */
export const joinOutlines = (at: readonly number[], outline: (x: number, i: number) => string): string =>
  at.map(outline).join('');

/** An onion dome on its cylindrical base, with a cross. */
export function createOnionDome(
  x: number,
  base: number,
  r: number,
  bulb: Colour,
  drum: Colour,
  stripes?: Colour,
): Shape[] {
  const at = (aside: number, up: number): string => `${x + aside * r} ${base + up * r}`;
  const bar = (half: number, top: number, thick: number): string =>
    box(x - half * r, x + half * r, base + (top - thick) * r, base + top * r);
  const outline = `M${at(-0.66, 0)}C${at(-1.32, 0.95)} ${at(-0.42, 1.6)} ${at(0, 2.3)}C${at(0.42, 1.6)} ${at(1.32, 0.95)} ${at(0.66, 0)}Z`;
  const twists = joinOutlines(
    spaceEvenly(-4, 1, 9),
    (i) => `M${at(0.5 * i - 0.6, -0.15)}Q${at(0.5 * i + 0.3, 1.1)} ${at(0.35 * i + 0.9, 2.4)}`,
  );
  return [
    filled(drum, bar(0.62, 0, 0.9)),
    filled(bulb, outline),
    ...(stripes ? [{ line: twists, paint: stripes, width: 0.28 * r, within: outline }] : []),
    filled('gold', bar(0.06, 3.1, 0.85), bar(0.3, 2.88, 0.1), bar(0.2, 2.62, 0.08)),
  ];
}
