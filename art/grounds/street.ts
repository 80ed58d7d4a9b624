// Winter: a snowed-in street with the great fir of its square.
import { repeat } from '../brush/chance';
import { withAlpha, mixColours } from '../brush/colour';
import { star } from '../brush/outlines';
import { drawAsLight } from '../brush/paper';
import { fillOutline, fillGlow } from '../brush/strokes';
import {
  fillBand,
  fillDisc,
  createGradient,
  addGrain,
  createGround,
  HEIGHT,
  LINE,
  paintLand,
  paintSky,
  fillRectangle,
  fillPolygon,
  fillBlurredOval,
  WIDTH,
  type Ground,
} from './ground';

/**
 * Paints a snowed-in street from back to front: sky, a glow on the horizon, two ridges, small
 * firs, a row of houses, the great fir, then the snow with its lamps and flakes, and the grain.
 * `winter` makes the scene and passes it on, and the painters draw their chances from its one
 * random source. The same fir routine serves the small trees and the great one. The snow comes
 * after the houses to cover their feet, and its flakes fall in front of everything.
 */
function paintFir({ pen, by }: Ground, x: number, foot: number, height: number, colour: string): void {
  for (let whorl = 0; whorl < 5; whorl++) {
    const reach = height * (0.12 + 0.085 * whorl);
    // `across` counts in reaches and `down` in tree heights from the top. The great fir, 188 high
    // with its foot at 566, begins at about 366.7, and its lowest whorl ends at 562.2. The space
    // at the end keeps joined points apart.
    const corner = (across: number, down: number): string =>
      `${x + reach * across},${foot + height * (whorl * 0.185 + down - 1)} `;
    fillPolygon(pen, corner(0, -0.06) + corner(-1, 0.24) + corner(1, 0.24), colour);
    const snow = corner(0, -0.06) + corner(-0.92, 0.2) + corner(-0.2, 0.12) + corner(0.3, 0.16);
    fillPolygon(pen, snow, by('rgba(205,226,250,.5)', 'rgba(255,255,255,.92)'));
  }
}

function paintWindow({ pen, random, by }: Ground, x: number, y: number): void {
  // By day the limit is 0, which no random value lies below, so the windows stay dark.
  const lit = random() < by(0.72, 0);
  const bars = by('rgba(40,26,20,.7)', '#ffffff');
  fillRectangle(pen, x - 1.4, y - 1.4, 11.8, 16.8, by('#131a2a', '#ffffff'));
  if (lit) fillBand(pen, x, y, 9, 14, '0 #ffe0a0, 1 #f2a24c');
  else fillRectangle(pen, x, y, 9, 14, by('#1b2b45', '#8aa4b8'));
  fillRectangle(pen, x + 4, y, 1, 14, bars);
  fillRectangle(pen, x, y + 5, 9, 1, bars);
  fillBlurredOval(pen, [x + 4.5, y + 16], [7, 1.7], by('#d4e4f8', '#ffffff'), 1, 0.5);
  if (lit) drawAsLight(pen, () => fillGlow(pen, [x + 4.5, y + 8], [26, 24], '#ffb860', 0.22));
}

function paintHouse(scene: Ground, x: number, width: number, height: number, colour: string): void {
  const { pen, by } = scene;
  const [top, chimney] = [LINE - height, x + width * 0.66];
  const [ridge, eaves] = [top - 16 - height * 0.22, top + 2];
  fillBand(pen, x, top, width, height, `0 ${colour}, 1 ${mixColours(colour, '#7a5a44', by(0.45, 0))}`);
  // The roof and its shaded left face share this edge, so the two meet exactly.
  const hip = `${x - 6},${eaves} ${x + width * 0.16},${ridge}`;
  fillPolygon(pen, `${hip} ${x + width * 0.84},${ridge} ${x + width + 6},${eaves}`, by('#a9c2e2', '#ffffff'));
  fillPolygon(
    pen,
    `${hip} ${x + width * 0.3},${ridge} ${x + width * 0.12},${eaves}`,
    by('rgba(50,80,122,.55)', 'rgba(170,194,218,.5)'),
  );
  fillBlurredOval(pen, [x + width / 2, eaves], [width / 2 + 6, 3.4], by('#c8dcf4', '#ffffff'), 0.95, 1);
  fillRectangle(pen, chimney, ridge - 13, 8, 18, by('#2a2230', '#b48973'));
  fillBlurredOval(pen, [chimney + 4, ridge - 13], [6.5, 3], by('#cfe1f6', '#ffffff'), 1, 0.6);
  fillBlurredOval(pen, [chimney + 16, ridge - 34], [20, 9], by('#8ea6c6', '#ffffff'), 0.35, 7);
  fillBlurredOval(pen, [chimney + 38, ridge - 50], [28, 11], by('#8ea6c6', '#ffffff'), 0.22, 9);
  const windows = Math.floor(width / 21);
  // The second row sits 25 lower and its panes end 48 below the top of the wall, so it needs the
  // greater height. The widths that `winter` passes, 82 to 148, give three to seven windows, each
  // centred in its share of the wall.
  repeat(height > 54 ? 2 : 1, (floor) =>
    repeat(windows, (at) => paintWindow(scene, x + ((at + 0.5) * width) / windows - 4.5, top + 9 + floor * 25)),
  );
}

function paintGreatFir(scene: Ground): void {
  const { pen, random, night, by } = scene;
  paintFir(scene, 900, 566, 188, by('#16382f', '#5d8a78'));
  const colours = by(['#ffd591', '#ff8c7a', '#8fd0ff', '#ffe9c4'], ['#d9534a', '#e0b23e', '#3f7fbf']);
  repeat(by(74, 60), (at) => {
    const down = random();
    // The spread grows with `down`, so the lights fill a triangle inside the fir: at the top they
    // sit at 900, at the bottom up to 59 to either side at night.
    const [x, y, colour = ''] = [
      900 + (random() - 0.5) * down * by(118, 116),
      388 + down * 168,
      colours[at % colours.length],
    ];
    if (!night) return fillDisc(pen, x, y, 2.3, colour);
    return drawAsLight(pen, () => {
      fillDisc(pen, x, y, 1.7, colour);
      fillGlow(pen, [x, y], [9, 9], colour, 0.45);
    });
  });
  if (night) drawAsLight(pen, () => fillGlow(pen, [900, 372], [46, 46], '#ffe2a0', 0.8));
  // Follows its glow, so that the star keeps its own colour.
  fillOutline(pen, star(900, 370, 10, 4.5), by('#ffe7ae', '#dca429'));
}

function paintLamp({ pen, night, by }: Ground, x: number): void {
  fillRectangle(pen, x - 1.2, LINE - 54, 2.4, 58, by('#0c1424', '#5f7488'));
  fillPolygon(pen, `${x - 5.5},506 ${x + 5.5},506 ${x + 3.6},495 ${x - 3.6},495`, by('#ffe2a6', '#f3f7fa'));
  fillBlurredOval(pen, [x, LINE - 66], [6, 2.4], by('#d9e8fa', '#ffffff'), 1, 0.5);
  if (!night) return;
  drawAsLight(pen, () => {
    fillGlow(pen, [x, LINE - 60], [56, 48], '#ffc878', 0.55);
    fillGlow(pen, [x, LINE + 8], [120, 20], '#ffc27a', 0.5);
  });
}

function paintSnow(scene: Ground): void {
  const { pen, random, by } = scene;
  const stops = by('0 #5d7da6, .05 #3a5881, .25 #1c3357, 1 #0b1730', '0 #ffffff, .2 #eaf2f9, 1 #dbe7f2');
  // Starts 3 above LINE to cover the lower edges of the houses, which end at LINE.
  fillRectangle(pen, 0, LINE - 3, WIDTH, HEIGHT, createGradient(pen, [0, LINE], [0, HEIGHT], stops));
  repeat(70, () => {
    const near = random();
    // Squaring `near` gathers the drifts toward the horizon: 0.5 lies 183 below LINE instead of
    // 358.
    const centre = [random() * WIDTH, LINE + 8 + near * near * 700] as const;
    fillBlurredOval(
      pen,
      centre,
      [60 + near * 190, 2 + near * 12],
      random.pick(by(['#7fa0c8', '#0c1c38'], ['#ffffff', '#c3d6e8'])),
      by(0.13, 0.4),
      6,
    );
  });
  // Leaves room for the great fir at 900: the lamp due at 880 is left out, while those at 684 and
  // 1076 stay.
  for (let x = 96; x < WIDTH; x += 196) if (Math.abs(x - 900) >= 60) paintLamp(scene, x);
  repeat(1500, () => {
    const near = random();
    const flake = by(withAlpha('#e2f0ff', 0.16 + near * 0.42), withAlpha('#ffffff', 0.5 + near * 0.5));
    fillDisc(pen, random() * WIDTH, random() * 1100, 0.5 + near * near * 2.1, flake);
  });
}

/**
 * Adds a long wave and a shorter, weaker one, so the result stays within 1.3 of zero. The far
 * ridge thus keeps between about 485 and 527.
 */
const rolling = (x: number, phase: number): number =>
  Math.sin(x * 0.0031 + phase) + 0.3 * Math.sin(x * 0.0113 + 2 * phase);

export function winter(night: boolean): HTMLCanvasElement {
  const scene = createGround(night, 33);
  const { pen, random, by } = scene;
  paintSky(pen, by('0 #081021, .45 #10203f, .8 #24406a, 1 #4a6a92', '0 #b6cfe6, .5 #d3e3f0, 1 #f3f4f2'));
  if (night) fillGlow(pen, [900, LINE], [1300, 240], '#8fb0d6', 0.34, 0);
  else fillGlow(pen, [700, LINE], [1200, 260], '#ffe7c8', 0.7, 0);
  paintLand(pen, 20, by('#1d3659', '#cfdded'), (x) => 506 + 16 * rolling(x, 1));
  paintLand(pen, 20, by('#274468', '#dfe9f3'), (x) => 530 + 10 * rolling(x, 3));
  repeat(46, () => paintFir(scene, random() * WIDTH, 548 + random() * 6, 24 + random() * 30, by('#142c49', '#8fa9bc')));
  const walls = by(
    ['#2b2436', '#232a40', '#33262c', '#1f2d42', '#2d2a3a'],
    ['#d99a76', '#e6c79a', '#b9c7c9', '#cf8d7c', '#e8d9bd'],
  );
  // Starts left of the canvas, so the first house is cut by its edge. A gap of 9 follows most
  // houses, and in about a third of the cases one of 34 to 64.
  for (let x = -30, house = 0; x < WIDTH; house++) {
    const width = 82 + random() * 66;
    // Between 230 and 700 a house stays below 52, too low for a second row of windows; elsewhere
    // it may reach 72.
    paintHouse(scene, x, width, 38 + random() * (x > 230 && x < 700 ? 14 : 34), walls[house % 5] ?? '');
    x += width + (random() < 0.35 ? 34 + random() * 30 : 9);
  }
  paintGreatFir(scene);
  paintSnow(scene);
  return addGrain(scene);
}
