/** Chooses colors whose hues can be told apart in one chart. */
import { getHue } from '../../../foundation/pictures/colors';

/** The least difference between the hues of two lines in one chart, in degrees. */
const MIN_HUE_DISTANCE = 40;

function hasDistinctHue(color: string, otherColor: string): boolean {
  const [a, b] = [getHue(color), getHue(otherColor)];
  return a === null || b === null || Math.min(Math.abs(a - b), 360 - Math.abs(a - b)) >= MIN_HUE_DISTANCE;
}

/**
 * Returns the preferred color. If its hue is too similar to that of `otherColor`, the first alternative with a distinct
 * hue is returned, or the preferred color if there is none.
 */
export function chooseDistinctColor(preferred: string, otherColor: string, alternatives: readonly string[]): string {
  return [preferred, ...alternatives].find((color) => hasDistinctHue(color, otherColor)) ?? preferred;
}
