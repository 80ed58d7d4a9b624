/** The least difference between the hues of two lines in one chart, in degrees. */
import { hueOf } from '../../../foundation/pictures/colors';

const APART = 40;

function far(color: string, otherColor: string): boolean {
  const [a, b] = [hueOf(color), hueOf(otherColor)];
  return a === null || b === null || Math.min(Math.abs(a - b), 360 - Math.abs(a - b)) >= APART;
}

/** Returns the preferred color, or the first alternative if the hue of `otherColor` is too similar. */
export function distinctFrom(preferred: string, otherColor: string, alternatives: readonly string[]): string {
  return [preferred, ...alternatives].find((color) => far(color, otherColor)) ?? preferred;
}
