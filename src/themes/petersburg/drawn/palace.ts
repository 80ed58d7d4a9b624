/** Draws Palace Square as seen from its middle, with the General Staff, the Alexander Column and the Winter Palace. */
import { clamp } from '../../../foundation/helpers';
import { createDownwardGradient, parseHexColour, mixColours, formatColour } from '../../scene/colours';
import type { CanvasContext } from '../../stage/canvas';
import type { DrawnView, Panorama, DrawnCityInput } from '../drawn-city';
import { centrePanorama, drawSky, createFarRoofs, drawLantern, getStreetHorizon } from './frame';
import { getDaylight, isLampTime } from './light';
import { fillPath, runInSkylineUnits, paintLandmarks, strokePath } from './paint';
import {
  createArchPath,
  createRectanglePath,
  createFilledShape,
  createEllipsePath,
  spaceEvenly,
  joinOutlines,
  type Shape,
  createTrapeziumPath,
} from './shapes';

const [YELLOW, TRIM] = ['#D9B56E', '#EEE6D2'] as const;
const [GRANITE, SHADE] = ['#9C6A62', '#6E4640'] as const;
/**
 * The column's shapes and the joints of the paving both use this x, so the joints always meet at
 * its foot.
 */
const COLUMN_X = 560;

/**
 * The two window grids leave out 190 to 340 for the taller block with the arch. Both have about 18
 * units per column, so the rhythm matches on either side. The opening of the arch is not in this
 * table; `archway` paints it afterwards.
 */
const GENERAL_STAFF: Shape[] = [
  createFilledShape(YELLOW, createRectanglePath(-420, 520, 0, 62)),
  createFilledShape(TRIM, createRectanglePath(-420, 520, 61, 64), createRectanglePath(-420, 520, 22.4, 24)),
  { windows: [-420, 190, 4, 58], columns: 34, rows: 3, glass: '#8a6c3a' },
  { windows: [340, 520, 4, 58], columns: 10, rows: 3, glass: '#8a6c3a' },
  createFilledShape(YELLOW, createRectanglePath(190, 340, 0, 112)),
  createFilledShape(
    TRIM,
    createRectanglePath(186, 344, 111, 116),
    createRectanglePath(186, 344, 94, 96),
    joinOutlines([200, 222, 310, 332], (x) => createRectanglePath(x - 2.5, x + 2.5, 0, 94)),
  ),
];

/**
 * Builds one horse facing left, as a filled body with neck and head and as strokes for the legs.
 * Heights count upwards, so the legs run from 128 down to 122, the top of the base in
 * CHARIOT_OF_GLORY.
 */
function horse(x: number): Shape[] {
  return [
    createFilledShape('ink', createEllipsePath(x, 130, 9, 4.2), `M${x - 8} 130l-2 8l-4 -1.5l-1 2l5 3.5l3 -1l4 -8Z`),
    { line: `M${x - 4} 128V122M${x + 6} 128V122M${x - 7} 129l-5 -1l1 -3`, paint: 'ink', width: 1.4 },
  ];
}

/**
 * The base starts at 116, on top of the cornice of the arch, and is centred on the same x of 265.
 * The horses stand 9 units apart but are 18 long, so their silhouettes merge into one team.
 */
const CHARIOT_OF_GLORY: Shape[] = [
  { glow: [265, 140, 46] },
  createFilledShape(
    'ink',
    createRectanglePath(228, 302, 116, 122),
    'M266 122H288V130Q276 131 268 135Z',
    createTrapeziumPath(278, 8, 130, 4, 160),
    createEllipsePath(278, 163, 2.6),
  ),
  ...[244, 253, 262].flatMap(horse),
  createFilledShape('ink', createRectanglePath(282.3, 283.7, 138, 178), 'M283 178L294 174L283 170Z'),
  { line: `M277 157L273 166${createEllipsePath(272, 169, 3.2)}`, paint: 'ink', width: 1.2 },
];

/**
 * The shaft tapers from 20 units to 13. Its gradient is lightest a little left of the middle, at
 * about x 559, which makes the flat shape look round.
 */
const ALEXANDER_COLUMN: Shape[] = [
  { glow: [COLUMN_X, 260, 70] },
  createFilledShape(SHADE, createRectanglePath(536, 584, 0, 30)),
  createFilledShape(GRANITE, createRectanglePath(532, 588, 29, 33), createRectanglePath(546, 574, 33, 40)),
  createFilledShape(
    {
      across: [551, 569],
      stops: [
        [0, SHADE],
        [0.45, GRANITE],
        [1, SHADE],
      ],
    },
    createTrapeziumPath(COLUMN_X, 20, 40, 13, 236),
  ),
  createFilledShape('ink', createRectanglePath(548, 572, 236, 243), createArchPath(COLUMN_X, 8, 242, 256)),
  // The angel with his cross.
  createFilledShape(
    'ink',
    createTrapeziumPath(COLUMN_X, 12, 262, 5, 285),
    createEllipsePath(COLUMN_X, 287, 2.8),
    'M560 282Q552 292 546 290Q550 278 560 272Q570 278 574 290Q568 292 560 282Z',
  ),
  createFilledShape('gold', createRectanglePath(564.3, 565.7, 276, 306), createRectanglePath(560.5, 569.5, 298.6, 300)),
];

/**
 * Along the roof, figures with an even index are squat ovals and those with an odd index are posts
 * with a ball, so the two kinds alternate every 9 units.
 */
const WINTER_PALACE: Shape[] = [
  createFilledShape('#78B39B', createRectanglePath(650, 1410, 0, 58)),
  createFilledShape(
    '#F1ECDF',
    createRectanglePath(650, 1410, 57, 60),
    createRectanglePath(650, 1410, 28, 30),
    joinOutlines(
      spaceEvenly(654, 9, 84),
      (x) => createRectanglePath(x, x + 1.6, 31, 57) + createRectanglePath(x, x + 1.6, 6, 28),
    ),
  ),
  { windows: [656, 1406, 5, 55], columns: 84, rows: 2, glass: '#2c4a40' },
  createFilledShape(
    'ink',
    joinOutlines(spaceEvenly(652, 9, 84), (x, i) =>
      i % 2
        ? createRectanglePath(x - 1, x + 1, 60, 67.6) + createEllipsePath(x, 69, 1.5)
        : createEllipsePath(x, 62.6, 1.8, 2.6),
    ),
  ),
];

/**
 * Painted from back to front. The distant roofs are 60 to 78 high, so some rise above the 64 of
 * the General Staff, and they also fill the gap between it and the palace. They are built once
 * with a fixed seed and do not change between paintings.
 */
const SQUARE = [
  createFarRoofs(9, 60, 78),
  ...GENERAL_STAFF,
  ...CHARIOT_OF_GLORY,
  ...ALEXANDER_COLUMN,
  ...WINTER_PALACE,
];

/** Draws the square's paving, with joints that run towards the column and others across the square. */
function paving(pen: CanvasContext, setting: DrawnCityInput, { horizon, k, x0 }: Panorama): void {
  const { width, height, sky } = setting;
  // Daylight moves the stone from nearly black to pale, and a tenth of the horizon's colour ties
  // it to the sky.
  const stone = mixColours(mixColours('#2a2c31', '#a39a8c', getDaylight(setting)), sky[2], 0.1);
  pen.fillStyle = createDownwardGradient(
    pen,
    horizon,
    height,
    [0, formatColour(mixColours(stone, sky[2], 0.25))],
    [1, formatColour(mixColours(stone, '#000000', 0.35))],
  );
  pen.fillRect(0, horizon, width, height - horizon);
  const joint = mixColours(stone, '#000000', 0.25);
  // Paving is drawn in pixels, so the column's x has to be converted. At a width of 1000 and a
  // scale of 0.8 it is 100 + 448 = 548.
  const foot = x0 + COLUMN_X * k;
  // The 29 rays spread from the column's foot and land 0.16 of the width apart at the bottom. The
  // outer ones end far outside the window, which also covers the corners near the horizon.
  strokePath(
    pen,
    formatColour(joint, 0.5),
    1,
    joinOutlines(spaceEvenly(-14, 1, 29), (ray) => `M${foot} ${horizon}L${foot + ray * 0.16 * width} ${height}`),
  );
  strokePath(
    pen,
    formatColour(joint, 0.25),
    1,
    joinOutlines(spaceEvenly(1, 1, 13), (line) => `M0 ${horizon + (height - horizon) * (line / 14) ** 1.8}H${width}`),
  );
}

/**
 * Works in skyline units, so it must be called within `runInSkylineUnits`.
 */
function archway(pen: CanvasContext, { sky, lit }: DrawnCityInput): void {
  const warm = parseHexColour('#ffd28c');
  fillPath(pen, formatColour(mixColours(sky[2], '#3a3326', 0.55)), createArchPath(265, 33, 0, 50));
  // At lamp time a warm light fills a slightly narrower arch, which leaves a dark rim of 4 units
  // at the sides. It is three times as strong at the ground as at the top.
  if (isLampTime(lit))
    fillPath(
      pen,
      createDownwardGradient(pen, 80, 0, [0, formatColour(warm, 0.15 * lit)], [1, formatColour(warm, 0.45 * lit)]),
      createArchPath(265, 29, 0, 50),
    );
}

export function drawPalace(pen: CanvasContext, setting: DrawnCityInput): DrawnView {
  const { width, height } = setting;
  const view = centrePanorama(setting, getStreetHorizon(setting, 34, 0.64));
  const ground = height - view.horizon;
  drawSky(pen, setting, view.horizon, 5);
  paving(pen, setting, view);
  paintLandmarks(pen, view, setting, { shapes: SQUARE, seed: 41 });
  // This has to follow the landmarks, because the yellow block of the General Staff would
  // otherwise cover the opening.
  runInSkylineUnits(pen, view, () => archway(pen, setting));
  // The lamps scale with the ground but stay between 60 and 200 pixels: 300 pixels of ground give
  // 126, and 600 give the full 200.
  const tall = clamp(0.42 * ground, 60, 200);
  for (const x of [0.1, 0.9]) drawLantern(pen, setting, x * width, view.horizon + 0.62 * ground, tall, 5);
  // This pair stands closer to the horizon and to the middle, at 45% of the height and with fewer
  // lights, so it looks farther away.
  for (const x of [0.3, 0.7]) drawLantern(pen, setting, x * width, view.horizon + 0.2 * ground, 0.45 * tall, 3);
  return view;
}
