// The backdrop of the standard theme: a city whose towers are the candles of a price chart, on a shiny floor.
import { createChance } from '../brush/chance';
import { mixColours } from '../brush/colour';
import { withSettings } from '../brush/paper';
import { fillGlow } from '../brush/strokes';
import {
  fillBand,
  createGradient,
  addGrain,
  createGround,
  HEIGHT,
  LINE,
  paintFloor,
  paintReflection,
  paintSky,
  fillRectangle,
  strokeLine,
  WIDTH,
  type Ground,
} from './ground';

interface Row {
  /**
   * The distance from one candle to the next; `width` is less, which leaves a gap.
   */
  step: number;
  width: number;
  /**
   * The full range of the random change per candle: 34 means up to 17 up or down.
   */
  swing: number;
  alpha: number;
  /**
   * The height at which the row starts. It also sets the lowest close, at 38 % of it.
   */
  level: number;
  seed: number;
}

/** The height of the chart at `x`: flat below the portfolio's total, rising at the landmark, then falling. */
const trendAt = (x: number): number => (x < 740 ? -0.3 : x < 1040 ? 7.4 : x < 1500 ? -3.2 : 0.6);

function paintRow({ pen, by }: Ground, { step, width, swing, alpha, level, seed }: Row): void {
  const random = createChance(seed);
  for (let x = -10, open = level; x < WIDTH; x += step) {
    // The trend is scaled by the step, so both rows climb equally over the same distance. At the
    // landmark a step of 26 adds 7.4 per candle and a step of 15 about 4.3. The lower limit keeps
    // a falling row from sinking into the floor.
    const close = Math.max(level * 0.38, open + (random() - 0.5) * swing + (trendAt(x) * step) / 26);
    const [high, low] = [Math.max(open, close), Math.max(6, Math.min(open, close))];
    const colour = close >= open ? by('#3d8bff', '#5b8fe0') : by('#e04458', '#dd7b88');
    const round = `0 ${mixColours(colour, '#ffffff', 0.25)}, .4 ${colour}, 1 ${mixColours(colour, by('#02060f', '#ffffff'), 0.35)}`;
    withSettings(pen, { globalAlpha: alpha }, () => {
      fillRectangle(pen, x + width / 2 - 0.8, LINE - high - 6 - random() * 16, 1.6, high + 10, colour);
      // The extra 3 units keep a candle visible when it opens and closes at the same height.
      fillRectangle(pen, x, LINE - high, width, high - low + 3, createGradient(pen, [x, 0], [x + width, 0], round));
      pen.globalAlpha = alpha * 0.3;
      fillBand(pen, x, LINE - low, width, low, `0 ${colour}, 1 ${by('#0a1a3c', '#e8eef8')}`);
    });
    // The next candle opens where this one closed, so the row reads as one continuous chart.
    open = close;
  }
}

export function standard(night: boolean): HTMLCanvasElement {
  const scene = createGround(night, 5);
  const { pen, by } = scene;
  paintSky(pen, by('0 #040916, .5 #081330, 1 #12285a', '0 #cfdcf0, .6 #e2eaf6, 1 #f3f6fb'));
  fillGlow(pen, [980, LINE], [1200, 260], by('#3f7fe0', '#ffffff'), by(0.34, 0.9), 0);
  paintRow(scene, { step: 15, width: 9, swing: 26, alpha: by(0.24, 0.26), level: 56, seed: 91 });
  paintRow(scene, { step: 26, width: 17, swing: 34, alpha: by(0.86, 0.8), level: 46, seed: 12 });
  // The floor must follow the towers, because it covers the wicks that reach up to 4 units below
  // the horizon. The reflection must follow the floor, or the floor would hide it.
  paintFloor(pen, by('0 #0f2350, .1 #0a1838, .5 #070f24, 1 #060d1d', '0 #e9eff8, 1 #e6ecf6'));
  paintReflection(pen, 0.8, by(0.42, 0.3), 300);
  fillRectangle(pen, 0, LINE - 0.7, WIDTH, 1.4, by('rgba(150,190,255,.4)', 'rgba(60,100,170,.25)'));
  const joints = by('rgba(90,140,230,.09)', 'rgba(40,80,160,.07)');
  for (let at = -40; at < 60; at++) strokeLine(pen, `M${900 + at * 60} ${LINE}L${900 + at * 420} ${HEIGHT}`, 1, joints);
  // `row` grows before it is used, so the gaps are 9.5, 14, 21.5 and so on. The widening makes the
  // floor seem to come closer.
  for (let row = 0, y = LINE + 8; y < HEIGHT; row++, y += 8 + row * row * 1.5)
    strokeLine(pen, `M0 ${y}H${WIDTH}`, 1, joints);
  return addGrain(scene);
}
