// The backdrop of the summer theme: the sea. The app draws the sun itself; only its light on the water is painted here.
import { repeat } from '../brush/chance';
import { withAlpha } from '../brush/colour';
import { polygon, type Point } from '../brush/outlines';
import type { CanvasContext } from '../brush/paper';
import { drawAt, fillOutline, fillGlow } from '../brush/strokes';
import {
  addGrain,
  createGround,
  HEIGHT,
  LINE,
  paintFloor,
  paintSky,
  fillRectangle,
  fillPolygon,
  fillBlurredOval,
  WIDTH,
  type Ground,
} from './ground';

/**
 * The x of the light, used for both the glow on the horizon and the glitter on the water, so the
 * two stay on one axis.
 */
const LIGHT = 886;
const CLOUDS = [
  [470, 500, 300, 6],
  [1130, 470, 340, 8],
  [700, 455, 260, 5],
  [1600, 490, 420, 8],
  [2200, 460, 380, 8],
  [980, 510, 200, 4],
  [200, 470, 220, 6],
] as const;

function paintIsland(pen: CanvasContext, left: number, width: number, height: number, colour: string): void {
  const crest = repeat(41, (step): Point => {
    const along = step / 40;
    // Two waves roughen the smooth hump by a factor between 0.7 and 1.3, so height is not the
    // exact peak: in the middle the factor is about 1.26, and an island of 58 rises to 73. At the
    // left end the sine is 0 and the crest starts on the waterline.
    const crags = 1 + 0.2 * Math.sin(along * 17) + 0.1 * Math.sin(along * 41);
    return [left + width * along, LINE - height * Math.sin(along * Math.PI) ** 0.8 * crags];
  });
  fillOutline(pen, polygon(crest.slice(0, -1)), colour);
}

function paintWater({ pen, random, night, by }: Ground): void {
  paintFloor(
    pen,
    by('0 #d99a4c, .02 #5f7c6c, .09 #1f5c66, .35 #0c3542, 1 #061e28', '0 #bfe9e4, .1 #86d2d8, .5 #8dd0dc, 1 #a7dce6'),
  );
  for (let y = 2; y < 620; y += 2.6)
    repeat(5, () => {
      // Glitter weakens with the square of the distance from the horizon: 0.6 there, 0.15 at y =
      // 310 and almost nothing near 620. At night 0.02 is added, so the lowest rows stay faintly
      // visible.
      const [width, strength] = [6 + random() * (16 + y * 0.12), 0.6 * (1 - y / 620) ** 2];
      const glitter = night
        ? withAlpha(random.pick(['#ffe0a0', '#ffb84e']), strength + 0.02)
        : withAlpha('#ffffff', strength);
      fillRectangle(
        pen,
        LIGHT + (random() + random() - 1) * (700 + y * 0.42) - width / 2,
        LINE + y,
        width,
        1.5 + y * 0.004,
        glitter,
      );
    });
  repeat(2600, () => {
    const near = random();
    const ripple = random.pick(
      by(['rgba(150,220,220,.1)', 'rgba(2,14,20,.2)'], ['rgba(255,255,255,.34)', 'rgba(20,120,140,.1)']),
    );
    fillRectangle(
      pen,
      random() * WIDTH,
      LINE + 3 + near * near * (HEIGHT - LINE),
      8 + near * 80 * random(),
      1 + near * 1.5,
      ripple,
    );
  });
}

/**
 * Sails and hull are given around an origin at the waterline, with the hull from 3 above to 4
 * below it. The size scales everything, so 1.25 makes the taller sail top out at 57.5.
 */
function paintYacht({ pen, by }: Ground, place: Point, size: number): void {
  drawAt(pen, place, size, () => {
    fillPolygon(pen, '0,-46 0,-5 -22,-5', by('#0a2630', '#ffffff'));
    fillPolygon(pen, '2,-40 2,-5 16,-5', by('#143c46', '#e3eef0'));
    fillPolygon(pen, '-24,-3 20,-3 13,4 -17,4', by('#051820', '#c8633c'));
  });
}

export function summer(night: boolean): HTMLCanvasElement {
  const scene = createGround(night, 88);
  const { pen, by } = scene;
  paintSky(pen, by('0 #04141c, .4 #0a2f3d, .75 #2e6468, .93 #c08a4c, 1 #f2b45a', '0 #8fd0e6, .5 #bfe5ee, 1 #f4f6e4'));
  fillGlow(pen, [LIGHT, LINE], [1200, 280], by('#ffb84e', '#fff4c8'), 0.55, 0);
  for (const [x, y, rx, ry] of CLOUDS)
    fillBlurredOval(pen, [x, y], [rx, ry], by('#e8a35a', '#ffffff'), by(0.45, 0.8), 6);
  // The islands go over the low clouds and before the water, and the yachts follow last so that
  // their hulls lie on it. The yachts set further out, at LINE + 1, are also drawn at about half
  // the size or less.
  paintIsland(pen, -120, 560, 42, by('#12343d', '#9cc3bf'));
  paintIsland(pen, 1080, 460, 58, by('#153c44', '#8ebab4'));
  paintIsland(pen, 1420, 900, 34, by('#1d4a50', '#b2d3cf'));
  paintWater(scene);
  paintYacht(scene, [782, LINE + 8], 1.25);
  paintYacht(scene, [1010, LINE + 1], 0.6);
  paintYacht(scene, [610, LINE + 1], 0.45);
  return addGrain(scene);
}
