// Spring: cherry trees in blossom over a river.
import { repeat } from '../brush/chance';
import { clamp, withAlpha, mixColours } from '../brush/colour';
import type { Point } from '../brush/outlines';
import { fillGlow, strokeOutline } from '../brush/strokes';
import {
  fillDisc,
  addGrain,
  createGround,
  LINE,
  paintFloor,
  paintLand,
  paintReflection,
  paintSky,
  fillRectangle,
  strokeLine,
  fillOval,
  WIDTH,
  type Ground,
} from './ground';

const anyPetal = ({ random, by }: Ground): string =>
  random.pick(
    by(
      ['#ffb3cd', '#f58cb2', '#d76d98', '#ffd3e0', '#a9567c'],
      ['#ffc4d8', '#f9a3c2', '#ffe3ec', '#ee86ae', '#ffffff'],
    ),
  );

/**
 * Scatters small discs over an oval with the radii `rx` and `ry`. `flowers` may be a fraction and
 * is rounded up; `distance` adds to the dark tint at night and has no effect by day.
 */
function paintCrown(scene: Ground, [x, y]: Point, [rx, ry]: Point, flowers: number, distance = 0): void {
  const { pen, random, by } = scene;
  repeat(Math.ceil(flowers), () => {
    // The square root spreads the flowers evenly over the area. Without it they would crowd in the
    // middle.
    const [angle, out] = [random() * 6.283, Math.sqrt(random())];
    const down = Math.sin(angle) * out;
    const colour = mixColours(
      anyPetal(scene),
      by('#1c1226', '#ffffff'),
      by(clamp(0.16 + distance + down * 0.26, 0, 0.8), 0.1),
    );
    fillDisc(pen, x + Math.cos(angle) * out * rx, y + down * ry, 1.3 + random() * 2.3, withAlpha(colour, 0.92));
  });
}

function paintBridge({ pen, by }: Ground): void {
  const lacquer = by('#8c2f3e', '#c0483f');
  strokeLine(pen, 'M770 561Q850 510 930 561', 6, lacquer);
  strokeLine(pen, 'M766 545Q850 490 934 545', 2.2, lacquer);
  // The posts stand on the curve of the deck: post 5 starts at 561 - 25 = 536, and the curve's top
  // is at 535.5. If the curve changes, this formula must change too.
  repeat(11, (post) => strokeLine(pen, `M${770 + 16 * post} ${561 - post * (10 - post)}v-17`, 2.2, lacquer));
}

const CHERRY_CROWNS = [
  [942, 392, 70, 40],
  [868, 416, 54, 28],
  [1040, 386, 66, 34],
  [986, 360, 58, 30],
  [910, 372, 44, 24],
  [1090, 410, 40, 20],
] as const;

function paintGreatCherry(scene: Ground): void {
  const bark = scene.by('#1d1220', '#6a4f55');
  strokeOutline(scene.pen, 'M985 564C992 500 950 470 940 420', 13, bark);
  strokeOutline(scene.pen, 'M966 474C940 440 900 440 872 424M950 440C990 410 1030 410 1060 396', 6, bark);
  // The number of flowers follows the size of the crown, so all crowns are equally dense: 70 by 40
  // gives 1736. They come after the branches and hide most of their ends.
  for (const [x, y, rx, ry] of CHERRY_CROWNS) paintCrown(scene, [x, y], [rx, ry], rx * ry * 0.62);
}

function paintRiver({ pen, random, by }: Ground): void {
  paintFloor(pen, by('0 #7a4d64, .1 #452f4a, .4 #231a2e, 1 #17111d', '0 #f3dfe4, .3 #e3dbe8, 1 #e6dfeb'));
  // This copies what is already on the canvas above the horizon, so trees, bridge and hills must
  // be painted before the river.
  paintReflection(pen, 0.7, by(0.5, 0.42), 380);
  repeat(1300, () => {
    const near = random();
    const ripple = withAlpha(random.pick(by(['#ffbed2', '#0e0814'], ['#ffffff', '#a082aa'])), by(0.1, 0.2));
    // Squaring `near` gathers the ripples at the horizon, where they are also shorter and thinner.
    // With `near` at 0.5 a ripple is 229 units below the horizon and 55 wide.
    fillRectangle(pen, random() * WIDTH, LINE + 4 + near * near * 900, 10 + near * 90, 1 + near * 1.5, ripple);
  });
}

/**
 * The sum stays within ±1.34. The second wave is 3.4 times as fast, which makes the hills uneven,
 * and `phase` gives each ridge its own shape.
 */
const rolling = (along: number, phase: number): number =>
  Math.sin(along + phase) + 0.34 * Math.sin(along * 3.4 + 2 * phase);

export function spring(night: boolean): HTMLCanvasElement {
  const scene = createGround(night, 77);
  const { pen, random, by } = scene;
  paintSky(pen, by('0 #0f0c16, .45 #231a30, .8 #513652, 1 #9a5f74', '0 #cfdcec, .5 #ecdfe9, 1 #fdeee9'));
  fillGlow(pen, [880, LINE], [1200, 250], by('#ffb0a0', '#fff0d8'), by(0.36, 0.85), 0);
  if (night) fillDisc(pen, 1010, 372, 17, 'rgba(255,236,224,.85)');
  // The ridges go from the farthest to the nearest, each lower than the one before. Even the
  // lowest dips of the last, at about 554, stay above the horizon at 560.
  paintLand(pen, 12, by('#5c3f5a', '#d5c8dc'), (x) => 496 + 26 * rolling(x * 0.0024, 0.4));
  paintLand(pen, 12, by('#3f2c46', '#c3b7cf'), (x) => 520 + 16 * rolling(x * 0.0034, 2.2));
  paintLand(pen, 12, by('#2b2034', '#b3b9b4'), (x) => 543 + 8 * rolling(x * 0.005, 4));
  for (let x = 10; x < WIDTH; x += 46 + random() * 70) {
    // Trees in this stretch are at most 34 units high instead of 62, which leaves more of the sky
    // free.
    const low = x > 230 && x < 760;
    const height = low ? 24 + random() * 10 : 36 + random() * 26;
    fillRectangle(pen, x - 1.2, LINE - height * 0.7, 2.4, height * 0.7, by('#1a111c', '#7a6068'));
    paintCrown(scene, [x, LINE - height], [height * 0.72, height * 0.5], low ? 190 : 340, 0.16);
  }
  paintBridge(scene);
  paintGreatCherry(scene);
  paintRiver(scene);
  // The loose petals come after the river, so they also lie over the water and are not mirrored in
  // it.
  repeat(420, () => {
    const near = random();
    const petal = withAlpha(anyPetal(scene), by(0.5, 0.85));
    fillOval(pen, [random() * WIDTH, 120 + random() * 1100], [1.5 + near * 2.6, 1 + near * 1.2], petal, random() * 3);
  });
  return addGrain(scene);
}
