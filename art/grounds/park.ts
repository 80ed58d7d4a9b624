// Autumn: a wet park behind its railings.
import { repeat } from '../brush/chance';
import { withAlpha, mixColours } from '../brush/colour';
import { drawAsLight } from '../brush/paper';
import { fillGlow } from '../brush/strokes';
import {
  fillDisc,
  addGrain,
  createGround,
  LINE,
  paintFloor,
  paintReflection,
  paintSky,
  fillRectangle,
  strokeLine,
  fillPolygon,
  fillOval,
  WIDTH,
  type Ground,
} from './ground';

/**
 * Lamp positions from 148 to 2414, shared by the railings and the wet path so that each trail of
 * light lies right under its lamp.
 */
const LAMPS = repeat(12, (at) => 148 + 206 * at);

const anyLeaf = ({ random, by }: Ground): string =>
  random.pick(
    by(
      ['#c9652a', '#e08a34', '#a8432a', '#d9a13a', '#7c3a24'],
      ['#e58a3e', '#f0b24a', '#cf5f38', '#f2c562', '#b9603a'],
    ),
  );

function paintTree(scene: Ground, x: number, height: number, width: number, distance: number): void {
  const { pen, random, by } = scene;
  const bark = by('#120d0b', '#5b4638');
  // Turns shares of the tree's size into a point: across counts from the trunk in widths, up from
  // the ground in heights. The trailing space separates the points when several are joined into
  // one outline.
  const place = (across: number, up: number): string => `${x + width * across},${LINE - height * up} `;
  fillPolygon(pen, place(-0.035, 0) + place(0.035, 0) + place(0.014, 0.62) + place(-0.014, 0.62), bark);
  repeat(5, (bough) => {
    // Even boughs go left and odd ones right, each starting 0.07 of the height above the one
    // before.
    const [side, up] = [bough % 2 ? 1 : -1, bough * 0.07];
    strokeLine(
      pen,
      `M${place(0, 0.36 + up)}Q${place(side * 0.16, 0.5 + up)}${place(side * 0.34, 0.6 + bough * 0.06)}`,
      1.8,
      bark,
    );
  });
  // Nine clumps at steps of 0.7 radians go about once around the middle of the crown, and the
  // random part keeps the ring uneven. Leaves gather around these centres, which leaves gaps of
  // sky between them.
  const clumps = repeat(9, (at) => {
    const angle = at * 0.7 + random();
    return {
      across: Math.cos(angle) * (0.12 + random() * 0.26),
      up: 0.7 + Math.sin(angle) * 0.19 * (0.6 + random() * 0.6),
      size: 0.16 + random() * 0.13,
    };
  });
  // The number of leaves follows the area, so density stays the same for each size: the big tree
  // of 182 by 222 gets 4041. Doubling both sides therefore costs four times as many ovals.
  repeat(Math.ceil(width * height * 0.1), () => {
    // The square root spreads the leaves evenly over the clump; a plain random radius would pile
    // them up in its centre.
    const [clump, angle, out] = [random.pick(clumps), random() * 6.283, Math.sqrt(random())];
    const across = clump.across + Math.cos(angle) * out * clump.size;
    const up = clump.up - Math.sin(angle) * out * clump.size * 0.72;
    // At night leaves darken towards the right and the top, with a cap of 0.86 that keeps some
    // leaf colour. By day only distance counts and mixes in a pale tone, so far trees look hazy:
    // 0.34 gives about 0.3.
    const shade = by(Math.min(0.86, 0.36 + 0.4 * across + 0.2 * up + distance), 0.06 + distance * 0.7);
    const colour = withAlpha(mixColours(anyLeaf(scene), by('#1a0f0a', '#fff0d8'), shade), 0.9);
    fillOval(
      pen,
      [x + width * across, LINE - height * up],
      [2.6 + random() * 2.4, 1.8 + random() * 1.4],
      colour,
      random() * 3,
    );
  });
}

function paintRailings({ pen, night, by }: Ground): void {
  const iron = by('#0b0807', '#4b4038');
  for (let x = 0; x < WIDTH; x += 7) strokeLine(pen, `M${x} ${LINE}v-21`, 1.6, iron);
  for (const up of [18, 5]) fillRectangle(pen, 0, LINE - up, WIDTH, 1.6, iron);
  for (const x of LAMPS) {
    fillRectangle(pen, x - 1.4, LINE - 60, 2.8, 62, by('#0a0706', '#3f362f'));
    fillDisc(pen, x, LINE - 65, 5.4, by('#ffe0ae', '#f6f1e6'));
    if (night) drawAsLight(pen, () => fillGlow(pen, [x, LINE - 65], [96, 78], '#ffab58', 0.5));
  }
}

function paintWetPath(scene: Ground): void {
  const { pen, random, night, by } = scene;
  paintFloor(pen, by('0 #3a2a20, .12 #241c18, .5 #181412, 1 #131110', '0 #d9cdbd, .3 #dcd4c8, 1 #e6dfd5'));
  // The reflection gets nothing but the canvas, so the trees and railings must already be on it
  // when this runs.
  paintReflection(pen, 0.66, by(0.5, 0.32), 400);
  // By day the list is empty and no trails are drawn.
  for (const x of night ? LAMPS : [])
    for (let y = 3; y < 300; y += 4) {
      const width = 4 + random() * 9 + y * 0.05;
      fillRectangle(
        pen,
        x - width / 2 + Math.sin(y * 0.3 + x) * 2.4,
        LINE + y,
        width,
        1.6,
        withAlpha('#ffbd70', 0.36 * (1 - y / 300) ** 2),
      );
    }
  repeat(900, () => {
    const near = random();
    const colour = withAlpha(
      mixColours(anyLeaf(scene), by('#1a120d', '#fff4e4'), by(0.35 + near * 0.35, 0.15)),
      by(0.75, 0.7),
    );
    // Position and size grow together, which gives the path its perspective: near = 0.5 puts a
    // leaf 224 below LINE with radii of 5.1 and 2.3, while small values gather tiny leaves at the
    // railings.
    fillOval(
      pen,
      [random() * WIDTH, LINE + 4 + near * near * 880],
      [1.6 + near * 7, 0.8 + near * 3],
      colour,
      random() * 3,
    );
  });
}

export function autumn(night: boolean): HTMLCanvasElement {
  const scene = createGround(night, 61);
  const { pen, random, by } = scene;
  paintSky(pen, by('0 #0f0e0f, .5 #1d1a1b, 1 #3f322a', '0 #c9cfd2, .6 #e2dfd8, 1 #f3e6d2'));
  fillGlow(pen, [860, LINE], [1250, 260], by('#b06a34', '#ffdda8'), by(0.34, 0.75), 0);
  // The rows run from far to near, with distance falling from 0.34 to 0 for the big tree, since
  // later trees cover earlier ones.
  for (let x = -20; x < WIDTH; x += 38 + random() * 30)
    paintTree(scene, x, 60 + random() * 34, 50 + random() * 24, 0.34);
  for (let x = 30; x < WIDTH; x += 150 + random() * 120) {
    if (x > 230 && x < 790) paintTree(scene, x, 74 + random() * 18, 70, 0.2);
    else if (Math.abs(x - 905) > 90) paintTree(scene, x, 124 + random() * 50, 112 + random() * 40, 0.1);
  }
  paintTree(scene, 905, 222, 182, 0);
  paintRailings(scene);
  paintWetPath(scene);
  // Rain falls only at night, as the count is 0 by day. It comes after the path so that the
  // streaks cross the whole scene, each leaning left by a fifth of its length.
  repeat(by(700, 0), () => {
    const [x, y, length] = [random() * WIDTH, random() * 900, 9 + random() * 16];
    strokeLine(pen, `M${x} ${y}l${-length * 0.2} ${length}`, 1, 'rgba(190,206,224,.1)');
  });
  return addGrain(scene);
}
