/** Draws the panorama across the Neva, from the Peter and Paul Fortress to the Winter Palace. */
import { mixColours, formatColour } from '../../scene/colours';
import type { CanvasContext } from '../../stage/canvas';
import type { DrawnView, Panorama, DrawnCityInput, SkyColours } from '../drawn-city';
import { drawBridgeStatic } from './bridge';
import { drawBankLamps, centrePanorama, drawSky, drawWater, getSkylineScale, PANORAMA_WIDTH } from './frame';
import type { HourLight } from './light';
import { paintLandmarks } from './paint';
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

/**
 * Each glow is a centre x, a height and a radius in skyline units. They sit behind the fortress
 * spire, the Admiralty and St Isaac's, and they fade with `lit`, so there are none by day.
 */
const FLOODLIGHTS: Shape[] = [
  { glow: [200, 230, 96], strength: 0.22 },
  { glow: [845, 170, 80], strength: 0.22 },
  { glow: [765, 160, 74], strength: 0.22 },
];

/**
 * The outline narrows from 18 units at the ground to a tip 1 unit wide at 275. As a `far` shape it
 * takes the hazy colour of distant buildings.
 */
const LAKHTA = createFilledShape('far', 'M70 0H88L84 150Q82 230 79 275H78Q75 230 74 150Z');

/**
 * The gilded dome spans 731 to 799 inside a hazy dome from 728 to 802, so a thin dark rim stays
 * visible around the gold. The gold parts must therefore follow the first shape.
 */
const ST_ISAAC = [
  createFilledShape(
    'far',
    createRectanglePath(705, 825, 0, 70),
    createTrapeziumPath(765, 130, 70, 0, 96),
    createRectanglePath(735, 795, 68, 128),
    createDomePath(728, 802, 128, 172),
  ),
  createFilledShape(
    'far',
    createRectanglePath(760, 770, 168, 190),
    createArchPath(712, 7, 70, 112),
    createArchPath(818, 7, 70, 112),
  ),
  createFilledShape(
    'gold',
    createDomePath(731, 799, 130, 170),
    createRectanglePath(761, 769, 182, 196),
    createEllipsePath(765, 199, 4),
  ),
  createFilledShape('gold', createRectanglePath(764, 766, 202, 214), createRectanglePath(760, 770, 207, 209)),
];

/**
 * The wall is a single outline with two gables that peak at 26. The bell tower is a stack of ever
 * narrower blocks centred on x 200, which ends at 162, exactly where the gilded spire in SPIRES
 * begins.
 */
const FORTRESS = [
  createFilledShape(
    'ink',
    'M0 0V16H40L52 26L64 16H200L212 26L224 16H290L296 0Z',
    createRectanglePath(20, 66, 15, 30),
    createRectanglePath(236, 284, 15, 28),
  ),
  createFilledShape('ink', createRectanglePath(96, 208, 0, 52), createDomePath(120, 146, 51, 67)),
  createFilledShape(
    'ink',
    createRectanglePath(180, 220, 0, 96),
    createRectanglePath(184, 216, 0, 124),
    createRectanglePath(189, 211, 0, 146),
    createRectanglePath(193, 207, 0, 162),
  ),
];

/**
 * Builds a column centred on `x`. The prows are pairs of blocks that stick out 7 units on both
 * sides of the shaft, at four heights.
 */
function rostralColumn(x: number): Shape {
  const prows = joinOutlines(
    [34, 52, 70, 88],
    (top) => createRectanglePath(x - 13, x - 6, top - 6, top) + createRectanglePath(x + 6, x + 13, top - 6, top),
  );
  return createFilledShape(
    'ink',
    createRectanglePath(x - 9, x + 9, 0, 14),
    createRectanglePath(x - 6, x + 6, 12, 105),
    prows,
    createRectanglePath(x - 10, x + 10, 104, 110),
    createTrapeziumPath(x, 18, 110, 10, 118),
  );
}

const EXCHANGE = createFilledShape(
  'ink',
  createRectanglePath(392, 528, 0, 12),
  createRectanglePath(398, 522, 0, 61),
  createTrapeziumPath(460, 132, 60, 0, 84),
);

/**
 * The tower narrows in steps around x 651, from 38 units to 16, and carries a ball at the top. The
 * wide block below has to stay 44 high or more, because the top row of lit windows ends at 38.
 */
const KUNSTKAMERA = createFilledShape(
  'ink',
  createRectanglePath(596, 706, 0, 44),
  createRectanglePath(632, 670, 0, 86),
  createRectanglePath(638, 664, 0, 108),
  createRectanglePath(643, 659, 0, 124),
  createEllipsePath(651, 130, 7),
);

/**
 * The dome ends at 96, where the gilded spire in SPIRES starts. Change the two together, or a gap
 * opens between them.
 */
const ADMIRALTY = createFilledShape(
  'ink',
  createRectanglePath(720, 1000, 0, 32),
  createRectanglePath(820, 870, 0, 62),
  createRectanglePath(826, 864, 0, 84),
  createDomePath(830, 860, 83, 96),
);

/**
 * The 22 figures start at 31, one unit below the roof's edge at 32, so that no seam shows. The
 * last one ends at about 996, just inside the right end of the building.
 */
const PALACE_FIGURES = createFilledShape(
  'ink',
  joinOutlines(spaceEvenly(900, 4.5, 22), (x) => createRectanglePath(x, x + 1.6, 31, 38)),
);

/**
 * Every pair of a left and a top is one window, lit with the given chance: the first table has 36
 * places, of which about 20 light up. The tables share one random sequence, so adding a window
 * changes the choice for those that follow.
 */
const WINDOWS: Shape[] = [
  { lefts: spaceEvenly(600, 9, 12), tops: [38, 27, 16], size: [4, 6], chance: 0.55 },
  { lefts: spaceEvenly(725, 8, 34), tops: [26, 16], size: [3.5, 5], chance: 0.6 },
  { lefts: spaceEvenly(402, 10, 12), tops: [40], size: [4, 18], chance: 0.7 },
];

/**
 * A top width of 0 turns a trapezium into a needle. The gold gradient runs over the whole skyline
 * rather than over each part, so both spires get the same shade at the same height.
 */
const SPIRES = [
  // The spires of the fortress, with the angel, and of the Admiralty, with the ship.
  createFilledShape(
    'gold',
    createTrapeziumPath(200, 12, 162, 0, 310),
    createDomePath(197, 203, 162, 174),
    createRectanglePath(199.2, 200.8, 308, 326),
  ),
  createFilledShape('gold', createRectanglePath(194, 206, 316.4, 318), 'M200 314L193 321L200 318L207 321Z'),
  createFilledShape(
    'gold',
    createTrapeziumPath(845, 8, 96, 0, 250),
    createEllipsePath(845, 252, 2.6),
    createTrapeziumPath(845, 10, 255, 14, 258),
  ),
  createFilledShape('gold', createRectanglePath(844.4, 845.6, 254, 270), 'M845.6 260H851L845.6 269Z'),
];

/**
 * The order is the painting order, from back to front. Glows come first so that buildings cover
 * their centres, and windows come after the walls they belong to.
 */
const SKYLINE = [
  ...FLOODLIGHTS,
  LAKHTA,
  ...ST_ISAAC,
  ...FORTRESS,
  rostralColumn(330),
  rostralColumn(560),
  EXCHANGE,
  KUNSTKAMERA,
  ADMIRALTY,
  PALACE_FIGURES,
  ...WINDOWS,
  ...SPIRES,
];

function skyline(pen: CanvasContext, panorama: Panorama, hour: HourLight, seed: number): void {
  paintLandmarks(pen, panorama, hour, { shapes: SKYLINE, seed, haze: 0.55 });
}

/**
 * Paints the same skyline under a fixed dusk: the sun at -6° gives no daylight, and `lit` 0.6
 * lights windows and floodlights at any hour. Only the sky's colours and the position come from
 * the caller.
 */
export function drawFarBank(pen: CanvasContext, panorama: Panorama, sky: SkyColours): void {
  skyline(pen, panorama, { sky, lit: 0.6, alt: -6 }, 5);
}

/**
 * Serves both the plain river view and the view with the bridge, and returns where everything was
 * placed.
 */
export function drawNeva(pen: CanvasContext, setting: DrawnCityInput): DrawnView {
  const { wall, lines, width, sky } = setting;
  const bridged = wall === 'bridge';
  // Behind the bridge the skyline is drawn at 82% of its usual scale and stands on the bridge's
  // own line, not the river's.
  const view = bridged
    ? centrePanorama(setting, lines.bridge, 0.82 * getSkylineScale(setting))
    : centrePanorama(setting, lines.river);
  // The left edge is not taken out here, because the next step may still shift it. Later code has
  // to read `view.x0`.
  const { horizon, k } = view;
  // On a narrow screen the panorama is moved so that the Admiralty stays visible.
  if (width < PANORAMA_WIDTH * k) view.x0 -= 0.06 * PANORAMA_WIDTH * k;
  // The sky reaches 2 pixels below the horizon, and the water painted after the skyline covers
  // that strip. Stars use the richer setting for open views.
  drawSky(pen, setting, horizon, 3, true);
  skyline(pen, view, setting, 11);
  drawWater(pen, setting, horizon, 0.55);
  pen.fillStyle = formatColour(mixColours(sky[2], '#b8b0a2', 0.3), 0.55);
  pen.fillRect(0, horizon - 1, width, 1.4);
  // Lamps are counted from the panorama's left edge, so they move along with it. An edge at -10
  // puts the first lamp at x 16.
  drawBankLamps(pen, setting, view.x0, { y: horizon - 3, every: 26, radius: 1.3, alpha: 0.8 });
  // The bridge is drawn last because it stands in front of the water and the lamps. Its geometry
  // joins the view only here, and that is how `drawSpans` knows whether there is a bridge.
  return bridged ? { ...view, ...drawBridgeStatic(pen, setting) } : view;
}
