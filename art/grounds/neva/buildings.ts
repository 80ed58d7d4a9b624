// The parts of the city's buildings. Heights are measured upwards from the horizon.
import { times } from '../../brush/chance';
import { faded, mix } from '../../brush/colour';
import { fill } from '../../brush/strokes';
import { band, gradient, LINE, rect, shape, spot } from '../ground';
import { gilding, PALE_WARM, STONE, WARM, type Bank } from './bank';

interface Facade {
  colour: string;
  /** How strongly the front is lit from below at night. */
  flood: number;
  floors?: number;
  bay?: number;
  /** The share of the windows that are lit at night. */
  awake?: number;
  roof?: number;
  roofColour?: string;
}

export function facade(bank: Bank, left: number, width: number, height: number, look: Facade): void {
  const { pen, lights, luck: random, night, by } = bank;
  const { colour, flood, floors = Math.max(2, Math.round(height / 13)), bay = 8, awake = 0.36, roof = 5 } = look;
  const [top, right, storey] = [LINE - height, left + width, height / floors];
  const washed = (share: number): string => mix(colour, WARM, flood * 0.85 * share);
  const byDay = `0 ${mix(colour, '#ffffff', 0.16)}, 1 ${mix(colour, '#8d8a80', 0.12)}`;
  band(pen, left, top, width, height, by(`0 ${washed(0.16)}, .6 ${washed(0.42)}, 1 ${washed(0.8)}`, byDay));
  rect(pen, left - 1, top, width + 2, 1.4, by(faded(PALE_WARM, 0.16 + 0.2 * flood), 'rgba(255,255,255,.5)'));
  const slopes = `${left - 1},${top} ${left + 4},${top - roof} ${right - 4},${top - roof} ${right + 1},${top}`;
  shape(pen, slopes, look.roofColour ?? by('#0d1828', '#8fa19d'));
  for (let floor = 0; floor < floors; floor++)
    for (let x = left + 4; x < right - 5; x += bay) {
      const pane = [x, top + (floor + 0.28) * storey, 2.6, Math.min(storey * 0.56, 7.5)] as const;
      if (night && random() < awake) {
        const brightness = 0.45 + random() * 0.5;
        rect(pen, ...pane, faded(random() < 0.25 ? PALE_WARM : WARM, brightness));
        rect(lights, ...pane, faded(WARM, brightness * 0.9));
      } else rect(pen, ...pane, by('rgba(6,12,22,.62)', 'rgba(70,84,96,.42)'));
    }
}

export function colonnade(
  { pen, by }: Bank,
  left: number,
  width: number,
  top: number,
  height: number,
  count: number,
): void {
  const round = by(`0 ${mix(STONE, PALE_WARM, 0.85)}, 1 ${mix(STONE, WARM, 0.35)}`, '0 #fffaf0, 1 #cdbf9f');
  times(count, (at) => {
    const x = left + (at * (width - 3)) / (count - 1);
    rect(pen, x, LINE - top, 3, height, gradient(pen, [x, 0], [x + 3, 0], round));
  });
}

export function turret(
  { pen, by }: Bank,
  left: number,
  width: number,
  top: number,
  height: number,
  flood = 0.95,
): void {
  const lit = by(mix('#3a2f22', PALE_WARM, 0.62 * flood), mix('#f0d08c', '#ffffff', 0.35));
  const shaded = by(mix('#3a2f22', '#120d08', 0.35), mix('#f0d08c', '#b58a4a', 0.35));
  rect(pen, left, LINE - top, width, height, gradient(pen, [left, 0], [left + width, 0], `0 ${lit}, 1 ${shaded}`));
  rect(pen, left - 1.5, LINE - top, width + 3, 1.4, by('rgba(255,232,190,.7)', 'rgba(255,255,255,.8)'));
}

export function dome({ pen, by }: Bank, x: number, foot: number, radius: number, colour: string, tall = 1): void {
  const [near, far] = [mix(colour, by('#1a1208', '#7a5a1a'), 0.45), mix(colour, by('#0a0804', '#6a4a12'), 0.6)];
  const round = `0 ${near}, .34 ${mix(colour, '#ffffff', 0.28)}, .6 ${colour}, 1 ${far}`;
  const place = (across: number, up: number): string => `${x + radius * across},${LINE - foot - radius * up * tall} `;
  const rising = place(-1.04, 1.1) + place(-0.45, 1.42) + place(0, 1.55);
  const falling = place(0.45, 1.42) + place(1.04, 1.1) + place(1, 0);
  fill(pen, `M${place(-1, 0)}C${rising}${falling}`, gradient(pen, [x - radius, 0], [x + radius, 0], round));
}

export function spire(bank: Bank, x: number, foot: number, half: number, height: number): void {
  const [y, tip, gold] = [LINE - foot, LINE - foot - height, gilding(bank)];
  shape(bank.pen, `${x},${y} ${x + half},${y} ${x + 0.5},${tip}`, mix(gold, bank.by('#241804', '#6a4a12'), 0.5));
  shape(bank.pen, `${x - half},${y} ${x + 0.4},${y} ${x + 0.4},${tip} ${x - 0.5},${tip}`, mix(gold, '#ffffff', 0.22));
}

export function trees({ pen, luck: random, by }: Bank, left: number, width: number, height: number): void {
  times(Math.ceil(width / 6), (at) =>
    spot(pen, [left + at * 6, LINE - height * 0.4], [9, height * (0.45 + random() * 0.4)], by('#0d1a26', '#9fae94')),
  );
}
