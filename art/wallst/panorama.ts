// The street of the exchange as one wide picture for large windows: on a calm day, in a crash, and in a boom. The
// scene's measures are in metres.
import { createChance, repeat, type Chance } from '../brush/chance';
import { ease } from '../brush/colour';
import { createLens } from '../brush/lens';
import { drawAt, fillOutline } from '../brush/strokes';
import { box } from '../brush/outlines';
import { paintExchange } from './exchange';
import { paintBlock, paintCornice, paintOffices, type Block } from './masonry';
import {
  paintOutlinedShape,
  LEVEL,
  createPlate,
  printPlate,
  strokeInk,
  createToneGradient,
  encodeTone,
  UPRIGHT,
} from './plate';
import { paintCar, paintMan, paintNewspaper, paintStreetLamp } from './street';
import { paintAirship, paintTower } from './tower';
import { drawInScene, type View, createView } from './view';

export type Day = 'calm' | 'crash' | 'golden';

/** The exchange is at the first third of the width, where the overview's first card ends. */
const EXCHANGE_AT = 1 / 3;
/** Pixels per metre at the fronts of the houses. The viewer is so far away that their sides look narrow. */
const SCALE = 4.4;
const EYE = [90, 22, 620] as const;
const HALF_EXCHANGE = 21;

/** A view straight at the fronts, so that the street runs horizontally from edge to edge. */
function frieze(width: number, height: number, gloom: (x: number, y: number) => number): View {
  const pen = createPlate(width, height, gloom);
  const middle = [width * EXCHANGE_AT + EYE[0] * SCALE, height - 24 - EYE[1] * SCALE] as const;
  return { pen, eye: EYE, lens: createLens(EYE, [EYE[0], EYE[1], 0], SCALE * EYE[2], middle) };
}

interface House {
  middle: number;
  draw(): void;
}

/** A water tank on legs, which every roof in the city has. */
function tank({ pen, lens }: View, x: number, roof: number): void {
  const place = [x, roof, -9] as const;
  drawAt(pen, lens.see(place), lens.scaleAt(place), () => {
    strokeInk(pen, 'M-1.3 0V-2M1.3 0V-2M-1.3-.2 1.3-1.8M1.3-.2-1.3-1.8', 0.16);
    paintOutlinedShape(
      pen,
      'M-1.5-2V-4.6H1.5V-2z',
      createToneGradient(pen, [-1.5, 0], [1.5, 0], [0.1, 0.5, 0.9], UPRIGHT),
      0.12,
    );
    paintOutlinedShape(pen, 'M-1.8-4.6 0-6 1.8-4.6z', encodeTone(0.7), 0.12);
  });
}

/** The houses from the exchange to one edge. Near the exchange they are low, so that its gable is visible. */
function row(view: View, side: number, reach: number, random: Chance): House[] {
  const houses: House[] = [];
  for (let from = HALF_EXCHANGE; from < reach;) {
    const wide = random.between(13, 27);
    const [near, far, height] = [from, from + wide, from < 60 ? random.between(13, 19) : random.between(14, 31)];
    const house: Block = [side < 0 ? [-far, -near] : [near, far], [0, height], [-19, -5 + random.between(-2, 1)]];
    const darkness = random.pick([0, 0, 0.1, 0.2]);
    const tankAt = random() < 0.45 && random.between(near + 4, far - 4);
    houses.push({
      middle: (side * (near + far)) / 2,
      draw(): void {
        if (tankAt) tank(view, side * tankAt, height);
        paintOffices(view, house, 3.2, darkness);
        paintCornice(view, house, 5.6, 0.5, 0.3);
        paintCornice(view, house, height, 1, 0.8);
      },
    });
    from = far + random.pick([0, 0, 0, 5]);
  }
  return houses;
}

/** Towers in the haze behind the roofs. */
function paintHaze(view: View, [left, right]: readonly [number, number], random: Chance): void {
  for (let x = left; x < right; x += random.between(34, 80)) {
    const [half, height] = [random.between(6, 10), random.between(29, 37)];
    for (const [share, wide] of [
      [1, 0.45],
      [0.88, 1],
    ] as const)
      paintOffices(
        view,
        [
          [x - half * wide, x + half * wide],
          [0, height * share],
          [-60, -44],
        ],
        3.2,
        0,
        true,
      );
  }
}

const HEADS: Record<Day, { walkers: number; agitation: number; papers: number; cars: number }> = {
  calm: { walkers: 150, agitation: 0, papers: 0, cars: 13 },
  crash: { walkers: 1500, agitation: 0.16, papers: 46, cars: 0 },
  golden: { walkers: 260, agitation: 0.05, papers: 0, cars: 18 },
};

export function panorama(width: number, height: number, day: Day): HTMLCanvasElement {
  const dark = day === 'crash' ? 0.4 : 0.16;
  const view = frieze(width, height, (_x, y) => dark * ease(0, 60, y) * ease(height, 90, y));
  const { pen } = view;
  const random = createChance(1929);
  const [left, right] = [(-width * EXCHANGE_AT) / SCALE - 20, (width * (1 - EXCHANGE_AT)) / SCALE + 20];
  paintHaze(view, [left, right], random);
  const exchange: House = { middle: 0, draw: () => paintExchange(view) };
  const houses = [...row(view, -1, -left, random), exchange, ...row(view, 1, right, random)];
  // Houses near the middle are drawn last, because they cover the sides of those behind.
  for (const house of houses.toSorted((a, b) => Math.abs(b.middle - EYE[0]) - Math.abs(a.middle - EYE[0])))
    house.draw();
  const street = height - 24;
  // The tower is drawn at a seventh of the street's scale, because otherwise only its foot would fit into the picture.
  if (day === 'golden') paintTower(createView(pen, [-330, 14, 520], 386, [width * 0.475, street - 9]));
  fillOutline(
    pen,
    box(0, street, width, 24),
    createToneGradient(pen, [0, street], [0, height], [0.34, 0.16, 0.1], LEVEL),
  );
  paintBlock(view, [
    [left, right],
    [0, 0.3],
    [5, 5.4],
  ]);
  const { walkers, agitation, papers, cars } = HEADS[day];
  for (let x = left + 12; x < right; x += 37) drawInScene(view, [x, 0, 6], 1.5, () => paintStreetLamp(pen));
  const people = repeat(walkers, () => [random.between(left, right), random.between(7, 40)] as const);
  for (const [x, z] of people.toSorted((a, b) => a[1] - b[1]))
    drawInScene(view, [x, 0, z], random.between(1.7, 2), (hair) => paintMan(pen, hair, random, agitation));
  repeat(cars, (each) =>
    drawInScene(view, [left + ((right - left) * (each + random())) / cars, 0, 52], random.pick([-1.7, 1.7]), () =>
      paintCar(pen),
    ),
  );
  if (day === 'golden') drawAt(pen, [width * 0.62, 26], 0.62, () => paintAirship(pen));
  repeat(papers, () =>
    drawAt(pen, [random.between(0, width), random.between(20, height - 40)], random.between(16, 30), () =>
      paintNewspaper(pen, 0, 0, random() * 6, 0.03),
    ),
  );
  return printPlate(pen, 2.9, [0, 14]);
}
