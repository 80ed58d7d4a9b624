/**
 * The shapes of which the drawn landmarks consist, and functions that return outlines as the text of an SVG path.
 * Landmarks are in units of the skyline: x runs from 0 to 1000 across the panorama, and heights count upwards from the
 * horizon.
 */

/**
 * The colour of a shape: "ink" for silhouettes, "far" for distant buildings, "gold" for gilded parts, or a building's
 * own colour. All of them change with the time of day.
 */
export type Colour = 'ink' | 'far' | 'gold' | `#${string}`;

/** A horizontal gradient. `darker` is how much black is mixed into the colour of a stop, from 0 to 1. */
export interface Shaded {
  across: readonly [left: number, right: number];
  stops: readonly (readonly [at: number, colour: `#${string}`, darker?: number])[];
}

export type Shape =
  | { fill: readonly string[]; paint: Colour | Shaded }
  | { line: string; paint: Colour; width: number; alpha?: number; within?: string }
  /**
   * The glow of a floodlight, which gets brighter in the evening. `least` is its lowest brightness, for a glow that is
   * also visible by day.
   */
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
  /** A factor for the brightness of the lit windows, 1 by default. */
  dim?: number;
}

/** Windows in a silhouette, where dark windows are invisible. `chance` is the probability that a window is lit. */
export interface LitWindows {
  lefts: readonly number[];
  tops: readonly number[];
  size: readonly [width: number, height: number];
  chance: number;
}

export const createFilledShape = (paint: Colour | Shaded, ...fill: string[]): Shape => ({ fill, paint });

export const createRectanglePath = (left: number, right: number, low: number, high: number): string =>
  `M${left} ${low}H${right}V${high}H${left}Z`;

/**
 * Returns the outline of a trapezium centred on `x`, or of a triangle if `top` is 0. `foot` and `top` are its widths at
 * the heights `low` and `high`.
 */
export const createTrapeziumPath = (x: number, foot: number, low: number, top: number, high: number): string =>
  `M${x - foot / 2} ${low}H${x + foot / 2}L${x + top / 2} ${high}H${x - top / 2}Z`;

export const createEllipsePath = (x: number, height: number, across: number, up = across): string =>
  `M${x - across} ${height}a${across} ${up} 0 1 0 ${2 * across} 0a${across} ${up} 0 1 0 ${-2 * across} 0Z`;

/**
 * Returns the outline of an arch: straight sides from `low` to `high`, closed by a half circle. Without `high`, the
 * outline is only the half circle.
 */
export const createArchPath = (x: number, radius: number, low: number, high = low): string =>
  `M${x - radius} ${low}H${x + radius}V${high}a${radius} ${radius} 0 0 1 ${-2 * radius} 0Z`;

/** Returns the outline of a dome that begins at the height `low` and ends at `top`. */
export function createDomePath(left: number, right: number, low: number, top: number): string {
  const pull = low + (top - low) / 0.75;
  return `M${left} ${low}C${left + 2} ${pull} ${right - 2} ${pull} ${right} ${low}Z`;
}

/** Returns `count` positions that begin at `first` and are `step` apart. */
export const spaceEvenly = (first: number, step: number, count: number): number[] =>
  Array.from({ length: count }, (_, i) => first + i * step);

/** Calls `outline` for each position in `at`, and joins the results into one outline. */
export const joinOutlines = (at: readonly number[], outline: (x: number, i: number) => string): string =>
  at.map(outline).join('');

/**
 * Returns the shapes of an onion dome with its cylindrical base and its cross. The onion begins at the height `base`,
 * and `r` scales the whole dome.
 */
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
    createRectanglePath(x - half * r, x + half * r, base + (top - thick) * r, base + top * r);
  const outline = `M${at(-0.66, 0)}C${at(-1.32, 0.95)} ${at(-0.42, 1.6)} ${at(0, 2.3)}C${at(0.42, 1.6)} ${at(1.32, 0.95)} ${at(0.66, 0)}Z`;
  const twists = joinOutlines(
    spaceEvenly(-4, 1, 9),
    (i) => `M${at(0.5 * i - 0.6, -0.15)}Q${at(0.5 * i + 0.3, 1.1)} ${at(0.35 * i + 0.9, 2.4)}`,
  );
  return [
    createFilledShape(drum, bar(0.62, 0, 0.9)),
    createFilledShape(bulb, outline),
    ...(stripes ? [{ line: twists, paint: stripes, width: 0.28 * r, within: outline }] : []),
    createFilledShape('gold', bar(0.06, 3.1, 0.85), bar(0.3, 2.88, 0.1), bar(0.2, 2.62, 0.08)),
  ];
}
