// Buildings and windows in perspective. The fronts are lit, the sides are in shade.
import { noise, times } from '../brush/chance';
import { lerp } from '../brush/colour';
import { fill } from '../brush/strokes';
import { cut, LEVEL, rule, tone, UPRIGHT } from './plate';
import type { View } from './view';

export type Span = readonly [from: number, to: number];
export type Block = readonly [x: Span, y: Span, z: Span];

export const front = ({ lens }: View, [left, right]: Span, [bottom, top]: Span, z: number): string =>
  lens.face([left, bottom, z], [left, top, z], [right, top, z], [right, bottom, z]);

const flank = ({ lens }: View, x: number, [bottom, top]: Span, [back, near]: Span): string =>
  lens.face([x, bottom, back], [x, top, back], [x, top, near], [x, bottom, near]);

const flankInSight = ({ eye }: View, [left, right]: Span): number | undefined =>
  eye[0] < left ? left : eye[0] > right ? right : undefined;

export function block(view: View, [x, y, z]: Block, darkness = 0): void {
  const { pen } = view;
  const side = flankInSight(view, x);
  if (side !== undefined) cut(pen, flank(view, side, y, z), tone(darkness * 0.4 + 0.36, UPRIGHT), 0.6);
  cut(pen, front(view, x, y, z[1]), tone(darkness, LEVEL), 0.7);
}

/** The positions of openings. There is one about every `step` units, and it takes `share` of that width. */
export function bays([from, to]: Span, step: number, share: number): Span[] {
  const count = Math.max(1, Math.round((to - from) / step));
  return times(count, (at) => [
    lerp(from, to, (at + 0.5 - share / 2) / count),
    lerp(from, to, (at + 0.5 + share / 2) / count),
  ]);
}

/** An office building. With `piers` the windows are joined to vertical strips, as in new towers. */
export function offices(view: View, [x, y, z]: Block, step: number, darkness: number, piers = false): void {
  block(view, [x, y, z], darkness);
  const side = flankInSight(view, x);
  const inset = ([from, to]: Span): Span => [from + step * 0.25, to - step * 0.25];
  const glaze = (opening: (across: Span, up: Span) => string, extent: Span): void => {
    for (const across of bays(inset(extent), step, 0.42)) {
      if (piers) fill(view.pen, opening(across, [y[0], y[1] - step * 0.5]), tone(0.45, UPRIGHT));
      for (const up of bays(inset(y), step * (piers ? 0.9 : 1.35), 0.58)) {
        fill(view.pen, opening(across, up), tone(piers ? 0.92 : 0.52 + 0.44 * noise(across[0] * 7 + 900, up[0] * 7)));
        if (!piers) rule(view.pen, opening([across[0] - 0.15, across[1] + 0.15], [up[0] - 0.25, up[0] - 0.25]), 0.6);
      }
    }
  };
  glaze((across, up) => front(view, across, up, z[1]), x);
  if (side !== undefined) glaze((across, up) => flank(view, side, up, across), z);
}

/** A projecting ledge around a building at a certain height, with its shadow. */
export function cornice(view: View, [x, , z]: Block, y: number, height: number, reach: number): void {
  fill(view.pen, front(view, x, [y - reach, y], z[1]), tone(0.6));
  block(view, [
    [x[0] - reach, x[1] + reach],
    [y, y + height],
    [z[0], z[1] + reach],
  ]);
}
