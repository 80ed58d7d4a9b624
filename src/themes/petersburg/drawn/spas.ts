/** Draws the Church of the Saviour on the Blood, with the canal in front of it. */
import { mixColours, formatColour } from '../../scene/colours';
import type { CanvasContext } from '../../stage/canvas';
import type { DrawnView, DrawnCityInput } from '../drawn-city';
import { drawBankLamps, centrePanorama, drawSky, drawWater, createFarRoofs } from './frame';
import { getSilhouetteColour } from './light';
import { fillPath, paintLandmarks } from './paint';
import {
  createArchPath,
  createRectanglePath,
  type Colour,
  createFilledShape,
  createOnionDome,
  createEllipsePath,
  spaceEvenly,
  joinOutlines,
  type Shape,
  createTrapeziumPath,
} from './shapes';

const [BRICK, TRIM, GREEN] = ['#B5583F', '#F0E6D6', '#5E8C6B'] as const;

/**
 * Builds a row of houses as a wall, a pale strip that overlaps the wall's top by 0.5 so that no
 * gap shows, and a grid of windows. The width decides the number of columns, about one per 16
 * units: from −420 to 330 that is 750 / 16 = 46.9, so 47.
 */
function houses(colour: Colour, left: number, right: number, high: number): Shape[] {
  return [
    createFilledShape(colour, createRectanglePath(left, right, 0, high)),
    createFilledShape('#F2EBDD', createRectanglePath(left, right, high - 0.5, high + 2)),
    { windows: [left, right, 4, high - 4], columns: Math.round((right - left) / 16), rows: 4, glass: '#3a3428' },
  ];
}

/**
 * Half circles with centres from 418 to 603. A radius of 18 at a step of 37 leaves a gap of 1
 * between neighbours.
 */
const KOKOSHNIKS = joinOutlines(spaceEvenly(418, 37, 6), (x) => createArchPath(x, 18, 88));

/**
 * The wall ends at 86 and the half circles begin at 88, so the trim band from 85 to 88 has to
 * cover the gap.
 */
const CHURCH: Shape[] = [
  { glow: [520, 160, 140] },
  createFilledShape(BRICK, createRectanglePath(400, 620, 0, 86), KOKOSHNIKS),
  createFilledShape(TRIM, createRectanglePath(400, 620, 85, 88), createRectanglePath(400, 620, 44, 46)),
  { line: KOKOSHNIKS, paint: TRIM, width: 1.5 },
  { windows: [410, 610, 50, 80], columns: 8, rows: 1, glass: '#3a1d16', frame: TRIM, dim: 0.6 },
];

/**
 * Returns a level line across the tent, `up` units above its foot. It is slightly wider than the
 * tent: at 20 it runs from 534.7 to 585.3, while the tent is there from 535.1 to 581.6. The caller
 * therefore clips it with `within`.
 */
function tentBand(up: number): string {
  const half = 28 * (1 - up / 118);
  return `M${558 - half} ${118 + up}H${562 + half}`;
}

const TENT_OUTLINE = 'M530 118H586L560 236Z';

const TENT: Shape[] = [
  createFilledShape(BRICK, createRectanglePath(530, 586, 86, 118)),
  createFilledShape(
    {
      across: [532, 584],
      stops: [
        [0, GREEN, 0.35],
        [0.5, GREEN],
        [1, GREEN, 0.4],
      ],
    },
    TENT_OUTLINE,
  ),
  {
    line: joinOutlines(spaceEvenly(20, 20, 5), tentBand),
    paint: '#E8D27A',
    width: 1,
    alpha: 0.7,
    within: TENT_OUTLINE,
  },
  ...createOnionDome(560, 236, 7, 'gold', 'ink'),
];

/**
 * The two walls are as wide as the drums above them, 0.62 of the dome's `r` to each side (468 ±
 * 7.4 and 648 ± 6.8), so they must move together with their domes.
 */
const DOMES: Shape[] = [
  // These walls support two of the domes, which would otherwise float in the air.
  createFilledShape(BRICK, createRectanglePath(460.6, 475.4, 88, 120), createRectanglePath(641.2, 654.8, 0, 88)),
  ...createOnionDome(438, 108, 15, '#2F6FB5', BRICK, '#F2F2EE'),
  ...createOnionDome(606, 104, 13, '#2E8B57', BRICK, '#E3C35A'),
  ...createOnionDome(468, 128, 12, '#D8B437', BRICK, '#3A8F4E'),
  ...createOnionDome(648, 96, 11, '#4A9BD0', BRICK, '#E9E4D6'),
];

/**
 * The roof is a triangle whose tip at 184 is also the base of the onion dome. The dome's drum
 * reaches 11.7 units below that, into the roof.
 */
const BELL_TOWER: Shape[] = [
  createFilledShape(BRICK, createRectanglePath(486, 526, 0, 168)),
  createFilledShape(
    TRIM,
    joinOutlines([168, 120, 70], (top) => createRectanglePath(484, 528, top - 2.4, top)),
    createTrapeziumPath(506, 44, 168, 0, 184),
  ),
  createFilledShape('#2a1612', createArchPath(506, 9, 128, 146)),
  createFilledShape('#5A86B8', createEllipsePath(506, 100, 9)),
  ...createOnionDome(506, 184, 13, 'gold', BRICK),
];

/**
 * Listed from back to front. The houses leave the middle free for the church and continue beyond 0
 * and 1000.
 */
const CANAL_SIDE = [
  createFarRoofs(13, 48, 66),
  ...houses('#D8C48E', -420, 330, 70),
  ...houses('#C99A8E', 650, 1420, 66),
  ...CHURCH,
  ...TENT,
  ...DOMES,
  ...BELL_TOWER,
];

export function drawSpas(pen: CanvasContext, setting: DrawnCityInput): DrawnView {
  const { width, sky, lines } = setting;
  const view = centrePanorama(setting, lines.river);
  const { horizon } = view;
  drawSky(pen, setting, horizon, 8);
  paintLandmarks(pen, view, setting, { shapes: CANAL_SIDE, seed: 77 });
  fillPath(
    pen,
    formatColour(mixColours(sky[2], '#3a3d44', 0.6)),
    createRectanglePath(0, width, horizon - 3, horizon + 1),
  );
  // From here on the outlines are in pixels of the window, where y runs downwards, and not in
  // units of the skyline.
  const balusters = joinOutlines(spaceEvenly(0, 5, Math.ceil(width / 5)), (x) =>
    createRectanglePath(x, x + 1, horizon - 9, horizon - 3),
  );
  fillPath(
    pen,
    formatColour(getSilhouetteColour(setting)),
    balusters + createRectanglePath(0, width, horizon - 10, horizon - 8.6),
  );
  drawBankLamps(pen, setting, view.x0, { y: horizon - 16, every: 38, radius: 1.6, alpha: 0.85 });
  drawWater(pen, setting, horizon + 1, 0.6);
  return view;
}
