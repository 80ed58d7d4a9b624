// The parts of the city's buildings. Heights are measured upwards from the horizon.
import { repeat } from '../../brush/chance';
import { withAlpha, mixColours } from '../../brush/colour';
import { fillOutline } from '../../brush/strokes';
import { fillBand, createGradient, LINE, fillRectangle, fillPolygon, fillOval } from '../ground';
import { getGoldColour, PALE_WARM, STONE, WARM, type Bank } from './bank';

interface Facade {
  colour: string;
  /** How strongly the front is lit from below at night. */
  flood: number;
  /**
   * Without a value, a floor is about 13 units high, with at least two floors: a height of 40
   * gives three.
   */
  floors?: number;
  bay?: number;
  /** The share of the windows that are lit at night. */
  awake?: number;
  roof?: number;
  roofColour?: string;
}

export function paintFacade(bank: Bank, left: number, width: number, height: number, look: Facade): void {
  const { pen, lights, random, night, by } = bank;
  const { colour, flood, floors = Math.max(2, Math.round(height / 13)), bay = 8, awake = 0.36, roof = 5 } = look;
  const [top, right, storey] = [LINE - height, left + width, height / floors];
  // The share of warm light grows towards the foot of the front. At full flood it is 0.136 at the
  // top and 0.68 at the bottom.
  const washed = (share: number): string => mixColours(colour, WARM, flood * 0.85 * share);
  const byDay = `0 ${mixColours(colour, '#ffffff', 0.16)}, 1 ${mixColours(colour, '#8d8a80', 0.12)}`;
  fillBand(pen, left, top, width, height, by(`0 ${washed(0.16)}, .6 ${washed(0.42)}, 1 ${washed(0.8)}`, byDay));
  fillRectangle(
    pen,
    left - 1,
    top,
    width + 2,
    1.4,
    by(withAlpha(PALE_WARM, 0.16 + 0.2 * flood), 'rgba(255,255,255,.5)'),
  );
  const slopes = `${left - 1},${top} ${left + 4},${top - roof} ${right - 4},${top - roof} ${right + 1},${top}`;
  fillPolygon(pen, slopes, look.roofColour ?? by('#0d1828', '#8fa19d'));
  for (let floor = 0; floor < floors; floor++)
    for (let x = left + 4; x < right - 5; x += bay) {
      // A window starts 28 % below the top of its storey and fills 56 % of it, but is never higher
      // than 7.5 units, so tall storeys get more wall instead.
      const pane = [x, top + (floor + 0.28) * storey, 2.6, Math.min(storey * 0.56, 7.5)] as const;
      if (night && random() < awake) {
        const brightness = 0.45 + random() * 0.5;
        fillRectangle(pen, ...pane, withAlpha(random() < 0.25 ? PALE_WARM : WARM, brightness));
        // The same pane goes on the canvas of the lights at the same place, so that the glow fits
        // the window.
        fillRectangle(lights, ...pane, withAlpha(WARM, brightness * 0.9));
      } else fillRectangle(pen, ...pane, by('rgba(6,12,22,.62)', 'rgba(70,84,96,.42)'));
    }
}

export function paintColonnade(
  { pen, by }: Bank,
  left: number,
  width: number,
  top: number,
  height: number,
  count: number,
): void {
  const round = by(
    `0 ${mixColours(STONE, PALE_WARM, 0.85)}, 1 ${mixColours(STONE, WARM, 0.35)}`,
    '0 #fffaf0, 1 #cdbf9f',
  );
  // `count` must be at least 2, because the space is divided by `count - 1`. Subtracting the
  // column's own 3 units makes the last one end at the right edge: a width of 43 with 5 columns
  // puts them 10 apart.
  repeat(count, (at) => {
    const x = left + (at * (width - 3)) / (count - 1);
    fillRectangle(pen, x, LINE - top, 3, height, createGradient(pen, [x, 0], [x + 3, 0], round));
  });
}

export function paintTurret(
  { pen, by }: Bank,
  left: number,
  width: number,
  top: number,
  height: number,
  flood = 0.95,
): void {
  // `flood` changes only the lit side, and only at night. The gradient then runs from this side on
  // the left to the shaded one on the right.
  const lit = by(mixColours('#3a2f22', PALE_WARM, 0.62 * flood), mixColours('#f0d08c', '#ffffff', 0.35));
  const shaded = by(mixColours('#3a2f22', '#120d08', 0.35), mixColours('#f0d08c', '#b58a4a', 0.35));
  fillRectangle(
    pen,
    left,
    LINE - top,
    width,
    height,
    createGradient(pen, [left, 0], [left + width, 0], `0 ${lit}, 1 ${shaded}`),
  );
  fillRectangle(pen, left - 1.5, LINE - top, width + 3, 1.4, by('rgba(255,232,190,.7)', 'rgba(255,255,255,.8)'));
}

export function paintDome({ pen, by }: Bank, x: number, foot: number, radius: number, colour: string, tall = 1): void {
  const [near, far] = [
    mixColours(colour, by('#1a1208', '#7a5a1a'), 0.45),
    mixColours(colour, by('#0a0804', '#6a4a12'), 0.6),
  ];
  const round = `0 ${near}, .34 ${mixColours(colour, '#ffffff', 0.28)}, .6 ${colour}, 1 ${far}`;
  // Turns a position in radii from the middle of the foot into canvas units. `tall` stretches only
  // the height. The space at the end separates the points when they are joined.
  const place = (across: number, up: number): string => `${x + radius * across},${LINE - foot - radius * up * tall} `;
  // Each half is one curve with two control points, and they meet at the top. With a radius of 20
  // and `tall` at 1 the top is 31 units above the foot.
  const rising = place(-1.04, 1.1) + place(-0.45, 1.42) + place(0, 1.55);
  const falling = place(0.45, 1.42) + place(1.04, 1.1) + place(1, 0);
  fillOutline(
    pen,
    `M${place(-1, 0)}C${rising}${falling}`,
    createGradient(pen, [x - radius, 0], [x + radius, 0], round),
  );
}

export function paintSpire(bank: Bank, x: number, foot: number, half: number, height: number): void {
  const [y, tip, gold] = [LINE - foot, LINE - foot - height, getGoldColour(bank)];
  fillPolygon(
    bank.pen,
    `${x},${y} ${x + half},${y} ${x + 0.5},${tip}`,
    mixColours(gold, bank.by('#241804', '#6a4a12'), 0.5),
  );
  // The bright left side is painted second and reaches 0.4 units past the middle, so that no gap
  // shows between the two halves.
  fillPolygon(
    bank.pen,
    `${x - half},${y} ${x + 0.4},${y} ${x + 0.4},${tip} ${x - 0.5},${tip}`,
    mixColours(gold, '#ffffff', 0.22),
  );
}

export function paintTrees({ pen, random, by }: Bank, left: number, width: number, height: number): void {
  // The ovals are 18 units wide but only 6 apart, so they merge into one hedge with an uneven top.
  // Each reaches below the horizon, which leaves no gap under the trees.
  repeat(Math.ceil(width / 6), (at) =>
    fillOval(
      pen,
      [left + at * 6, LINE - height * 0.4],
      [9, height * (0.45 + random() * 0.4)],
      by('#0d1a26', '#9fae94'),
    ),
  );
}
