/** The three walls of the courtyard, in pixels. */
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
 * Returns the position on a side wall at `u` of the distance from the screen's edge to the back wall. `inward` is 1 or
 * −1, the direction towards the back wall.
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
