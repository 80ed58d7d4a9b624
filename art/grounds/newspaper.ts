// The backdrop of the newspaper theme: columns of unreadable text below a small engraving of the exchange.
import { repeat } from '../brush/chance';
import { withAlpha } from '../brush/colour';
import { drawAt } from '../brush/strokes';
import {
  fillDisc,
  addGrain,
  createGround,
  HEIGHT,
  LINE,
  fillRectangle,
  strokeLine,
  fillPolygon,
  fillBlurredOval,
  WIDTH,
  type Ground,
} from './ground';

const paperOf = ({ by }: Ground): string => by('#16120d', '#ede3cc');
const ink = ({ by }: Ground, alpha: number): string => withAlpha(by('#eadfc4', '#1e1812'), alpha);

/**
 * The given alpha is scaled once more for the theme, so the default of 0.8 ends up near 0.5 at
 * night and 0.58 by day. Values passed in are relative strengths, not final opacities.
 */
function engrave(scene: Ground, line: string, width: number, alpha = 0.8): void {
  strokeLine(scene.pen, line, width, ink(scene, alpha * scene.by(0.62, 0.72)));
}

function paintColumn(scene: Ground, left: number): void {
  const { pen, random, by } = scene;
  fillRectangle(pen, left - 11, LINE + 8, 1, HEIGHT, ink(scene, 0.16));
  for (let y = LINE + 18; y < HEIGHT; y += 7.2) {
    // About one line in twenty-two becomes a headline of two bars, the second one shorter. The
    // bars end 30 below y, so moving y on by 39 lets the body text resume 9 beneath them.
    if (random() < 0.045) {
      fillRectangle(pen, left, y + 9, 170, 8, ink(scene, by(0.13, 0.15)));
      fillRectangle(pen, left, y + 22, 170 * (0.5 + random() * 0.3), 8, ink(scene, by(0.13, 0.15)));
      y += 39;
    }
    // Words of 5 to 31 follow each other until the next would pass left + 176. Breaking off there,
    // instead of cutting the word, gives the ragged right edge, and it stays clear of the next
    // column 196 further on.
    for (let x = left; x < left + 172;) {
      const word = 5 + random() * 26;
      if (x + word > left + 176) break;
      fillRectangle(pen, x, y, word, 2.6, ink(scene, by(0.1, 0.12)));
      x += word + 3.6;
    }
  }
}

/** Horizontal lines of short strokes, as if cut by hand. */
function hatch(
  scene: Ground,
  [left, top, width, height]: [number, number, number, number],
  step: number,
  weight: number,
  alpha: number,
): void {
  // Shifts a stroke end by at most 0.15 up or down. It is called separately for both ends, so
  // strokes also tilt slightly.
  const tremble = (): number => (scene.random() - 0.5) * 0.3;
  for (let y = top; y < top + height; y += step)
    for (let x = left; x < left + width; x += 14) {
      // Strokes are 14.4 long at a step of 14, which joins them without gaps; the minimum cuts the
      // last one at the right edge of the area.
      const line = `M${x} ${y + tremble()}L${Math.min(left + width, x + 14.4)} ${y + tremble()}`;
      engrave(scene, line, weight * (0.75 + scene.random() * 0.4), alpha);
    }
}

function paintRuledSky(scene: Ground): void {
  for (let y = 330; y < 552; y += 4.4)
    for (let x = 660; x < 1130; x += 18) {
      // Fades the ruling at both sides: it rises from 0 at x = 660 to 1 at 860, holds until 1010
      // and falls off again towards 1130. At x = 760 it is 0.5.
      const inside = Math.min(1, (x - 660) / 200, (1130 - x) / 120);
      // Lines get thinner towards the horizon, from about 1.02 at the top to 0.44 halfway down at
      // y = 441. Roughly three strokes in a hundred are left out, like flaws in a plate.
      if (scene.random() < 0.97)
        engrave(scene, `M${x} ${y}h18.2`, 0.9 * ((552 - y) / 222) ** 1.5 * inside + 0.12, 0.42 * inside);
    }
}

function paintOffices(scene: Ground, left: number, width: number, height: number, weight: number): void {
  const top = LINE - height;
  // The paper colour goes down first to blot out the ruled sky and any house behind; without it
  // the hatching of overlapping buildings would show through.
  fillRectangle(scene.pen, left, top, width, height, paperOf(scene));
  hatch(scene, [left, top, width, height], 3.2, weight, 0.62);
  engrave(scene, `M${left} ${top}V${LINE}M${left + width} ${top}V${LINE}`, 1.3);
  engrave(scene, `M${left - 2} ${top}h${width + 4}`, 1.8);
  // The limits apply to where a window starts. One that starts just above LINE - 12 still ends 4.6
  // above the ground, and the last in a row ends at least 2.4 before the wall.
  for (let y = top + 9; y < LINE - 12; y += 13)
    for (let x = left + 7; x < left + width - 7; x += 11)
      fillRectangle(scene.pen, x, y, 4.6, 7.4, ink(scene, scene.by(0.5, 0.74)));
}

function paintExchange(scene: Ground): void {
  const { pen, by } = scene;
  fillPolygon(pen, '768,560 768,456 756,456 883,410 1010,456 998,456 998,560', paperOf(scene));
  engrave(scene, 'M756 456 883 410M883 410 1010 456', 2);
  repeat(10, (line) => {
    const share = (line + 1) / 11;
    engrave(
      scene,
      `M${764 + share * 115} ${454 - share}l${225.4 * (1 - share)} ${share}`,
      0.8,
      0.6 * (1 - share * 0.4),
    );
  });
  fillRectangle(pen, 756, 456, 254, 5, ink(scene, by(0.6, 0.78)));
  fillRectangle(pen, 758, 464, 250, 2, ink(scene, 0.6));
  repeat(7, (column) => {
    // Seven columns share a span of 200, so the last one starts at 976 and ends at 990. The row
    // from 776 to 990 is centred on 883, the tip of the gable.
    const x = 776 + (column * 200) / 6;
    fillRectangle(pen, x, 468, 14, 80, paperOf(scene));
    // The flutes are counted from the right edge inwards, and each is thinner and fainter than the
    // one before, from 1.5 down to 0.5 wide. This shades the right side and makes the shaft look
    // round.
    repeat(6, (flute) => engrave(scene, `M${x + 14 - flute * 1.7} 469V548`, 1.5 - flute * 0.2, 0.85 - flute * 0.1));
    engrave(scene, `M${x} 468V548`, 1);
    for (const y of [467, 546]) fillRectangle(pen, x - 2, y, 18, 3, ink(scene, 0.66));
    // There are only six gaps between seven columns. The return leaves this callback alone, so the
    // last column is still drawn in full.
    if (column === 6) return;
    fillRectangle(pen, x + 16, 470, 200 / 6 - 18, 78, ink(scene, by(0.26, 0.5)));
    hatch(scene, [x + 16, 470, 200 / 6 - 18, 78], 2.4, 1, 0.55);
  });
  // Each step starts 5 further left and is 10 wider than the one above, which keeps all of them
  // centred on 883.
  repeat(4, (step) => fillRectangle(pen, 754 - step * 5, 549 + step * 3.6, 258 + step * 10, 1.4, ink(scene, 0.75)));
  engrave(scene, 'M883 410V372', 1.5);
  fillPolygon(pen, '884,372 913,376 909,382 913,389 884,386', ink(scene, 0.72));
}

function paintPassersBy(scene: Ground): void {
  const { pen, random } = scene;
  repeat(88, () => {
    const [x, size] = [650 + random() * 520, 0.8 + random() * 0.5];
    // Drops about six in ten figures in front of the entrance, so the crowd does not hide the
    // columns.
    if (x > 790 && x < 980 && random() < 0.6) return;
    drawAt(pen, [x, LINE], size, () => {
      fillRectangle(pen, 0, -9, 3.4, 10, ink(scene, 0.86));
      fillDisc(pen, 1.7, -11, 1.8, ink(scene, 0.86));
      fillRectangle(pen, -1.1, -12.6, 5.6, 1.1, ink(scene, 0.86));
    });
  });
}

export function wallst(night: boolean): HTMLCanvasElement {
  const scene = createGround(night, 19);
  const { pen, random, by } = scene;
  fillRectangle(pen, 0, 0, WIDTH, HEIGHT, paperOf(scene));
  repeat(9, () =>
    fillBlurredOval(
      pen,
      [random() * WIDTH, random() * HEIGHT],
      [300 + random() * 300, 160 + random() * 200],
      by('#2a2216', '#c9b488'),
      0.16,
      60,
    ),
  );
  for (let x = 262; x < WIDTH; x += 196) paintColumn(scene, x);
  // The engraving is small and moved to the right, so that no pane of the app covers it.
  drawAt(pen, [1133 - 883 * 0.6, LINE * 0.4], 0.6, () => {
    paintRuledSky(scene);
    // The order sets the depth: the narrow tower at 716 covers the office at 690, and the exchange
    // covers the offices beside it.
    paintOffices(scene, 690, 62, 96, 0.9);
    paintOffices(scene, 1004, 74, 132, 1.1);
    paintOffices(scene, 1074, 60, 88, 0.8);
    paintOffices(scene, 640, 52, 58, 0.7);
    paintOffices(scene, 1130, 70, 64, 0.7);
    paintOffices(scene, 716, 34, 128, 1.2);
    paintExchange(scene);
    paintPassersBy(scene);
  });
  fillRectangle(pen, 0, LINE + 2, WIDTH, 1, ink(scene, 0.8));
  fillRectangle(pen, 0, LINE + 5, WIDTH, 2.6, ink(scene, 0.8));
  return addGrain(scene, by(5, 7));
}
