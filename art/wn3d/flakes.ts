import { repeat } from '../brush/chance';
import { flat, group, line, raised, turned, type Layer } from '../brush/enamel';
import { polygon, star, toward, type Point } from '../brush/outlines';

const hexagon = (centre: Point, radius: number): string =>
  polygon(repeat(6, (at) => toward(centre, 60 * at + 30, radius)));

/** A pair of side branches at a distance from the middle of the flake. */
const branches = (distance: number, length: number): string =>
  `M${toward([50, 50 - distance], -150, length)}L50 ${50 - distance} ${toward([50, 50 - distance], -30, length)}`;

const SPINE = 'M50 50V7';

/** One arm of each kind of flake, pointing up: its lines, and the plates of ice between them. */
const ARMS: { lines: string; plates: string }[] = [
  { lines: SPINE + branches(15, 9) + branches(24, 13) + branches(34, 8), plates: hexagon([50, 50], 8) },
  { lines: SPINE + [8, 11, 11, 8, 5].map((length, at) => branches(13 + 6.2 * at, length)).join(''), plates: '' },
  {
    lines: `M50 50V18${hexagon([50, 50], 24)}${hexagon([50, 50], 12)}`,
    plates: hexagon([50, 50], 24) + hexagon([50, 16], 9),
  },
  { lines: SPINE + branches(31, 9), plates: star(50, 50, 30, 13, 6) },
  { lines: `${SPINE}${branches(27, 7)}`, plates: 'M50 46 59 22 50 9 41 22z' },
  { lines: `M50 36V12${hexagon([50, 50], 13)}${branches(24, 12)}`, plates: 'M50 5l5.5 8L50 21l-5.5-8z' },
];

const sixfold = (arm: Layer): Layer => group(...repeat(6, (at) => turned(60 * at, 50, 50, arm)));

/** A snowflake in a box of 100 units. Its blue edge makes it visible on a light page. */
export function flake(kind: number): Layer {
  const { lines = '', plates = '' } = ARMS[kind] ?? {};
  return group(
    sixfold(group(line(lines, 5.4, '#6fb2f5'), line(plates, 3.6, '#6fb2f5'))),
    sixfold(group(flat(plates, '#b5defc'), line(plates, 1.6, '#ffffff'))),
    raised(sixfold(line(lines, 3.4, '#f6fcff')), 1, 1),
  );
}
