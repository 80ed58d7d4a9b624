// Buildings and windows in perspective. The fronts are lit, the sides are in shade.
import { noise, repeat } from '../brush/chance';
import { lerp } from '../brush/colour';
import { fillOutline } from '../brush/strokes';
import { paintOutlinedShape, LEVEL, strokeInk, encodeTone, UPRIGHT } from './plate';
import type { View } from './view';

export type Span = readonly [from: number, to: number];
export type Block = readonly [x: Span, y: Span, z: Span];

export const getFrontOutline = ({ lens }: View, [left, right]: Span, [bottom, top]: Span, z: number): string =>
  lens.face([left, bottom, z], [left, top, z], [right, top, z], [right, bottom, z]);

const flank = ({ lens }: View, x: number, [bottom, top]: Span, [back, near]: Span): string =>
  lens.face([x, bottom, back], [x, top, back], [x, top, near], [x, bottom, near]);

const flankInSight = ({ eye }: View, [left, right]: Span): number | undefined =>
  eye[0] < left ? left : eye[0] > right ? right : undefined;

export function paintBlock(view: View, [x, y, z]: Block, darkness = 0): void {
  const { pen } = view;
  const side = flankInSight(view, x);
  if (side !== undefined)
    paintOutlinedShape(pen, flank(view, side, y, z), encodeTone(darkness * 0.4 + 0.36, UPRIGHT), 0.6);
  paintOutlinedShape(pen, getFrontOutline(view, x, y, z[1]), encodeTone(darkness, LEVEL), 0.7);
}

/** The positions of openings. There is one about every `step` units, and it takes `share` of that width. */
export function spaceBays([from, to]: Span, step: number, share: number): Span[] {
  const count = Math.max(1, Math.round((to - from) / step));
  return repeat(count, (at) => [
    lerp(from, to, (at + 0.5 - share / 2) / count),
    lerp(from, to, (at + 0.5 + share / 2) / count),
  ]);
}

/** An office building. With `piers` the windows are joined to vertical strips, as in new towers. */
export function paintOffices(view: View, [x, y, z]: Block, step: number, darkness: number, piers = false): void {
  paintBlock(view, [x, y, z], darkness);
  const side = flankInSight(view, x);
  const inset = ([from, to]: Span): Span => [from + step * 0.25, to - step * 0.25];
  const glaze = (opening: (across: Span, up: Span) => string, extent: Span): void => {
    for (const across of spaceBays(inset(extent), step, 0.42)) {
      if (piers) fillOutline(view.pen, opening(across, [y[0], y[1] - step * 0.5]), encodeTone(0.45, UPRIGHT));
      for (const up of spaceBays(inset(y), step * (piers ? 0.9 : 1.35), 0.58)) {
        fillOutline(
          view.pen,
          opening(across, up),
          encodeTone(piers ? 0.92 : 0.52 + 0.44 * noise(across[0] * 7 + 900, up[0] * 7)),
        );
        if (!piers)
          strokeInk(view.pen, opening([across[0] - 0.15, across[1] + 0.15], [up[0] - 0.25, up[0] - 0.25]), 0.6);
      }
    }
  };
  glaze((across, up) => getFrontOutline(view, across, up, z[1]), x);
  if (side !== undefined) glaze((across, up) => flank(view, side, up, across), z);
}

/** A projecting ledge around a building at a certain height, with its shadow. */
export function paintCornice(view: View, [x, , z]: Block, y: number, height: number, reach: number): void {
  fillOutline(view.pen, getFrontOutline(view, x, [y - reach, y], z[1]), encodeTone(0.6));
  paintBlock(view, [
    [x[0] - reach, x[1] + reach],
    [y, y + height],
    [z[0], z[1] + reach],
  ]);
}
