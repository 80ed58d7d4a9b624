/** Draws Nevsky Avenue between the Singer house and the Kazan Cathedral, with the Admiralty's spire at its far end. */
import { mixColours, formatColour } from '../../scene/colours';
import type { CanvasContext } from '../../stage/canvas';
import type { DrawnView, DrawnCityInput } from '../drawn-city';
import { centrePanorama, drawSky, drawLantern, getStreetHorizon } from './frame';
import { getDaylight } from './light';
import { fillPath, paintLandmarks, strokePath } from './paint';
import {
  createArchPath,
  createRectanglePath,
  createDomePath,
  createFilledShape,
  createEllipsePath,
  spaceEvenly,
  joinOutlines,
  type Shape,
  createTrapeziumPath,
} from './shapes';

const [GRANITE, GLASS, RIBS] = ['#9A978E', '#7FB8B0', '#2c3a38'] as const;
const [SHADE, STONE, COLUMNS] = ['#5a4e38', '#BCA982', '#D9CDB0'] as const;
/**
 * The avenue vanishes at this x in skyline units. The spire and the road both depend on it, so
 * they stay aligned when it changes.
 */
const END_X = 500;

/**
 * The glow lies between the low block and the spire, so it brightens the air behind the needle
 * without washing out the gold.
 */
const ADMIRALTY: Shape[] = [
  createFilledShape('far', createRectanglePath(484, 516, 0, 36)),
  { glow: [END_X, 66, 30] },
  createFilledShape('gold', createTrapeziumPath(END_X, 4.4, 36, 0, 114)),
];

/**
 * The façade starts at -420, far left of the panorama's own 1000 units, to fill the sides of wide
 * windows. Its window grid stops at 270, where the taller corner tower covers the wall and has a
 * grid of its own. The dome's gradient is darker at both ends, which makes it look round.
 */
const SINGER_HOUSE: Shape[] = [
  createFilledShape(GRANITE, createRectanglePath(-420, 400, 0, 96)),
  createFilledShape('#C9C4B8', createRectanglePath(-420, 400, 95, 98)),
  { windows: [-420, 270, 6, 92], columns: 40, rows: 6, glass: '#33342f' },
  createFilledShape(GRANITE, createRectanglePath(270, 360, 0, 150)),
  { windows: [276, 356, 6, 146], columns: 4, rows: 8, glass: '#33342f' },
  createFilledShape(
    {
      across: [278, 352],
      stops: [
        [0, GLASS, 0.4],
        [0.5, GLASS],
        [1, GLASS, 0.5],
      ],
    },
    createDomePath(278, 352, 150, 180),
  ),
  { line: joinOutlines(spaceEvenly(290, 12.5, 5), (x) => `M${x} 152L315 180`), paint: RIBS, width: 1, alpha: 0.8 },
  // The globe, and the two figures that hold it.
  { glow: [315, 200, 34], tint: '#82dcd2', least: 0.25 },
  createFilledShape(GLASS, createEllipsePath(315, 199, 13)),
  { line: `${createEllipsePath(315, 199, 5.5, 13)}M302 199H328`, paint: RIBS, width: 0.9 },
  createFilledShape('ink', 'M305 178H313L304 196Z', 'M317 178H325L326 196Z'),
];

/**
 * The dark wall comes first, and the pale columns over it leave gaps that look like deep shade.
 * Columns and capitals share a step of 9. The capitals start 0.8 units further left because they
 * are 5 wide and the columns 3.4, which keeps them centred.
 */
const KAZAN_CATHEDRAL: Shape[] = [
  createFilledShape(SHADE, createRectanglePath(570, 1400, 0, 70), createRectanglePath(663, 717, 95, 140)),
  createFilledShape(
    COLUMNS,
    joinOutlines(spaceEvenly(574, 9, 92), (x) => createRectanglePath(x, x + 3.4, 10, 68)),
    joinOutlines(spaceEvenly(666, 7.6, 7), (x) => createRectanglePath(x, x + 2.4, 112, 138)),
  ),
  createFilledShape(
    STONE,
    createRectanglePath(566, 1404, 68, 76),
    createRectanglePath(566, 1404, 0, 10),
    joinOutlines(spaceEvenly(573.2, 9, 92), (x) => createRectanglePath(x, x + 5, 67.6, 70)),
  ),
  createFilledShape(STONE, createRectanglePath(635, 745, 70, 97), createTrapeziumPath(690, 122, 96, 0, 118)),
  createFilledShape(
    {
      across: [661, 719],
      stops: [
        [0, '#4b5a64'],
        [0.5, '#8796a0'],
        [1, '#3f4c55'],
      ],
    },
    createArchPath(690, 29, 140),
  ),
  createFilledShape(STONE, createRectanglePath(684, 696, 167, 176)),
  { glow: [690, 160, 50] },
  createFilledShape(
    'gold',
    createEllipsePath(690, 179, 3.4),
    createRectanglePath(689.3, 690.7, 180, 198),
    createRectanglePath(685, 695, 190.6, 192),
  ),
];

const AVENUE = [...ADMIRALTY, ...SINGER_HOUSE, ...KAZAN_CATHEDRAL];

/**
 * Draws the ground in window pixels. `half` is half the road's width at the horizon. At the bottom
 * the road runs from -0.25 to 1.25 of the window's width, so its edges leave through the sides.
 */
function roadway(pen: CanvasContext, setting: DrawnCityInput, vx: number, horizon: number, half: number): void {
  const { width, height } = setting;
  const day = getDaylight(setting);
  fillPath(pen, formatColour(mixColours('#24262b', '#8e8a82', day)), createRectanglePath(0, width, horizon, height));
  fillPath(
    pen,
    formatColour(mixColours('#15171b', '#5b5d62', day)),
    `M${vx - half} ${horizon}H${vx + half}L${1.25 * width} ${height}H${-0.25 * width}Z`,
  );
  // The dash pattern belongs to the canvas and not to the path, so it has to be cleared after this
  // line. Otherwise the ribs of the dome and other strokes would come out dashed.
  pen.setLineDash([14, 16]);
  strokePath(pen, formatColour([235, 235, 225], 0.25 + 0.35 * day), 2, `M${vx} ${horizon}L${width / 2} ${height}`);
  pen.setLineDash([]);
}

export function drawNevsky(pen: CanvasContext, setting: DrawnCityInput): DrawnView {
  const { width, height } = setting;
  // The street starts 26 pixels below the river's line. With the river at 400 in a window 800
  // pixels high, the horizon is 426, well under the limit of 496.
  const view = centrePanorama(setting, getStreetHorizon(setting, 26, 0.62));
  const { horizon, k, x0 } = view;
  // Converts the vanishing point to pixels. END_X is half the panorama's width, so this equals the
  // middle of the window: a width of 1000 at scale 0.8 gives 100 + 400 = 500.
  const vx = x0 + END_X * k;
  const ground = height - horizon;
  drawSky(pen, setting, horizon, 4);
  // The road goes under the landmarks, which stand on the horizon and cover its far edge.
  roadway(pen, setting, vx, horizon, 30 * k);
  paintLandmarks(pen, view, setting, { shapes: AVENUE, seed: 55 });
  // Goes from the farthest pair of lamps to the nearest, so that nearer ones overlap those behind.
  for (const near of [0.06, 0.2, 0.34]) {
    for (const side of [-1, 1]) {
      // Pairs spread outwards as they come nearer: about 0.31 and 0.69 of the width for the first,
      // 0.15 and 0.85 for the second, and just past both edges for the last. Their feet move down
      // and their height grows along with it.
      const x = width * (0.5 + side * (0.12 + 1.15 * near));
      drawLantern(pen, setting, x, horizon + ground * (0.15 + 1.6 * near), ground * (0.12 + 0.9 * near), 1);
    }
  }
  return { ...view, road: { vx, hy: horizon } };
}
