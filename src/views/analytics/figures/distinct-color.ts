/** The least difference between the hues of two lines in one chart, in degrees. */
import { hueOf } from '../../../foundation/pictures/colors';

const MIN_HUE_DISTANCE = 40;

function hasDistinctHue(color: string, otherColor: string): boolean {
  const [a, b] = [hueOf(color), hueOf(otherColor)];
  return a === null || b === null || Math.min(Math.abs(a - b), 360 - Math.abs(a - b)) >= MIN_HUE_DISTANCE;
}

/** Returns the preferred color, or the first alternative if the hue of `otherColor` is too similar. */
export function chooseDistinctColor(preferred: string, otherColor: string, alternatives: readonly string[]): string {
  return [preferred, ...alternatives].find((color) => hasDistinctHue(color, otherColor)) ?? preferred;
}
