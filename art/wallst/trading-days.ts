// The street before the exchange on a calm day, and on the day of the crash.
import { createChance, repeat } from '../brush/chance';
import { ease, lerp } from '../brush/colour';
import { box } from '../brush/outlines';
import { drawAt, fillOutline } from '../brush/strokes';
import { paintExchange, paintNeighbours, paintSkyline } from './exchange';
import { paintBlock } from './masonry';
import { LEVEL, createPlate, printPlate, createToneGradient, encodeTone } from './plate';
import { paintCar, paintMan, paintNewspaper, paintStreetLamp } from './street';
import { drawInScene, createView, type View } from './view';

/**
 * Paints the side farther from the eye first and the nearer one last, so that close buildings
 * overlap the exchange. With the eye at x -24 the order is 1, exchange, -1. The eye must stand off
 * x 0, where the sign names no side.
 */
function paintStreetFront(view: View): void {
  const nearSide = Math.sign(view.eye[0]);
  paintNeighbours(view, -nearSide);
  paintExchange(view);
  paintNeighbours(view, nearSide);
}

export function calm(width: number, height: number): HTMLCanvasElement {
  const pen = createPlate(width, height, (_x, y) => 0.2 * ease(0, 70, y) * ease(300, 100, y));
  const view = createView(pen, [-24, 3.4, 66], 570, [360, 322]);
  // All the men share this one seeded source, so the picture comes out the same each time, and an
  // extra draw anywhere changes every man after it.
  const random = createChance(8);
  fillOutline(pen, box(0, 322, width, 90), createToneGradient(pen, [0, 330], [0, 400], [0.3, 0.14, 0.1], LEVEL));
  paintSkyline(view, [
    [-4, 66],
    [92, 92],
  ]);
  paintStreetFront(view);
  paintBlock(view, [
    [-60, 70],
    [0, 0.2],
    [5, 5.2],
  ]);
  repeat(22, () =>
    drawInScene(view, [random.between(-36, 34), 0, random.between(2, 5)], 1.3, (hair) => paintMan(pen, hair, random)),
  );
  // From here depth grows toward the eye at z 66: lamps at 6, cars at 17 and 25, then two men at
  // 30. Later things cover earlier ones, so a new item belongs at its depth in this order.
  for (const x of [-22, 21]) drawInScene(view, [x, 0, 6], 1.5, () => paintStreetLamp(pen));
  drawInScene(view, [9, 0, 17], -1.35, () => paintCar(pen));
  drawInScene(view, [-17, 0, 25], 1.35, () => paintCar(pen));
  for (const x of [-6, -4.9]) drawInScene(view, [x, 0, 30], 1.25, (hair) => paintMan(pen, hair, random));
  return printPlate(pen, 3.1, [80, 22]);
}

export function crowd(width: number, height: number): HTMLCanvasElement {
  const pen = createPlate(width, height, (_x, y) => 0.42 * ease(0, 90, y));
  const view = createView(pen, [16, 4.6, 66], 580, [500, 322]);
  const random = createChance(29);
  fillOutline(pen, box(0, 340, width, 200), encodeTone(0.8));
  paintSkyline(view, [
    [-128, 76],
    [-88, 86],
    [42, 72],
  ]);
  paintStreetFront(view);
  // Rows run from far to near, so nearer men cover those behind. Shrinking by a tenth gives 21
  // rows, from 62 down to about 7.5 metres.
  for (let distance = 62; distance > 7; distance *= 0.9) {
    const step = lerp(0.86, 1.1, distance / 62);
    // The row widens with distance, so on the plate it always runs from about x -22 to 993, past
    // both edges of a picture 960 wide.
    for (let across = -distance * 0.9; across < distance * 0.85; across += step * random.between(0.8, 1.25)) {
      // The values 500, 322, 580 and 4.6 repeat the horizon, focal length and eye height given to
      // createView and must change with them. The small random factor keeps the rows from looking
      // ruled.
      const [x, z] = view.lens.groundAt(
        500 + (580 * across) / distance,
        322 + (580 * 4.6) / (distance * random.between(0.97, 1.03)),
      );
      drawInScene(view, [x, 0, z], random.between(1.4, 1.56), (hair) => paintMan(pen, hair, random, 0.1));
    }
  }
  // These sheets are in the air, placed in plate pixels and painted over the crowd. At 26 to 52
  // pixels a metre a sheet is roughly 9 to 18 pixels wide.
  repeat(13, () =>
    drawAt(pen, [random.between(120, 860), random.between(130, 330)], random.between(26, 52), () =>
      paintNewspaper(pen, 0, 0, random() * 6, 0.022),
    ),
  );
  return printPlate(pen, 3.5, [90, 30]);
}
