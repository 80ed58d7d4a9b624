/** Computes where the three walls of the drawn courtyard are in the window, in pixels. */
import { lerp } from '../../scene/colours';
import type { DrawnView, DrawnCityInput } from '../drawn-city';

export type YardWalls = NonNullable<DrawnView['yard']> & Pick<DrawnCityInput, 'width' | 'height'>;
export type Side = 'left' | 'right';

export function getYardWalls({ width, height }: Pick<DrawnCityInput, 'width' | 'height'>): YardWalls {
  return {
    width,
    height,
    vx: 0.5 * width,
    top: 0.17 * height,
    ground: 0.8 * height,
    bl: 0.23 * width,
    br: 0.77 * width,
  };
}

/**
 * Returns the measures of a side wall at `u`, which runs from 0 at the window's edge to 1 at the back wall. `head` and
 * `foot` are the wall's upper and lower end there. `inward` is the direction towards the back wall: 1 or −1.
 */
export function getSideWallPoint({ width, height, top, ground, bl, br }: YardWalls, side: Side, u: number) {
  const [edge, corner] = side === 'left' ? [0, bl] : [width, br];
  const [head, foot] = [lerp(0, top, u), lerp(height, ground, u)];
  return {
    x: lerp(edge, corner, u),
    head,
    foot,
    tall: foot - head,
    wide: Math.abs(corner - edge),
    inward: Math.sign(corner - edge),
  };
}
