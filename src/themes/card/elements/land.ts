/** Draws the hills, trees and leaves in the scenes of the trade card. */
import { MAPLE_LEAF_PATH } from '../../../app/appearance/maple-leaf-path';
import { addAlpha } from '../../../foundation/pictures/colors';
import { drawAt } from '../../stage/canvas';
import { FULL_TURN } from '../../stage/random';
import {
  fillRectangle,
  fillDisc,
  fillPath,
  drawSoftGlow,
  SCENE_HEIGHT,
  getColorInTurn,
  type Point,
  type Random,
  strokePath,
  type CardContext,
  tracePolyline,
  CARD_WIDTH,
} from '../canvas';

export const BULB_COLORS = ['#FF5C6C', '#FFD166', '#5CE1A8', '#62B6FF', '#C38BFF'];

/** The position of a tree's foot, the tree's height, and the angle in radians by which the wind bends it. */
export type TreePlace = readonly [x: number, base: number, height: number, lean?: number];

/**
 * Created with the first leaf and then shared by all leaves, so the path is parsed only once.
 */
let maple: Path2D | undefined;

export function drawLeaf(
  context: CardContext,
  x: number,
  y: number,
  scale: number,
  turn: number,
  color: string,
  alpha: number,
): void {
  drawAt(context, x, y, turn, () => {
    context.scale(scale, scale);
    // Runs after the scaling, so the path's point (12, 12) lands on `x`, `y` at any size, and the
    // leaf turns and grows around that point.
    context.translate(-12, -12);
    context.globalAlpha = alpha;
    context.fillStyle = color;
    context.fill((maple ??= new Path2D(MAPLE_LEAF_PATH)));
    // The vein gets half the leaf's opacity. Its width of 0.6 is scaled too, so it is 1.2 units at
    // a scale of 2.
    context.globalAlpha = alpha / 2;
    tracePolyline(context, [
      [12, 21],
      [12, 6],
    ]);
    strokePath(context, 'rgba(80,30,10,.6)', 0.6);
  });
}

/**
 * Draws one range of hills around the height `y`. It takes a single random number; `seed` gives
 * ranges of the same scene different shapes.
 */
export function drawHills(
  context: CardContext,
  random: Random,
  y: number,
  amplitude: number,
  seed: number,
  color: string,
): void {
  const phase = random(0, 3);
  // The outline starts and ends 2 units below the scene, so no gap shows at the lower edge.
  tracePolyline(context, [
    [0, SCENE_HEIGHT + 2],
    [0, y],
  ]);
  // Five curves, each 144 units wide, share their end points, so the line has no gaps. The control
  // point lies up to `amplitude` above `y`, but a curve rises only about half the way to it.
  for (let i = 1; i <= 5; i++) {
    const crest = y - amplitude * (0.5 + 0.5 * Math.sin(1.7 * i + phase + seed));
    context.quadraticCurveTo(
      (CARD_WIDTH * (i - 0.5)) / 5,
      crest,
      (CARD_WIDTH * i) / 5,
      y + 0.15 * amplitude * Math.cos(2.3 * i + seed),
    );
  }
  context.lineTo(CARD_WIDTH, SCENE_HEIGHT + 2);
  fillPath(context, color);
}

/**
 * The branches alternate between left and right and get shorter and thinner towards the top. For a
 * height of 100 the widths are 2.2, 1.8, 1.4, 1 and 1, since 1 is the minimum.
 */
function branches(context: CardContext, h: number, color: string): void {
  context.lineCap = 'round';
  for (let b = 0; b < 5; b++) {
    const from = -h * (0.32 + 0.09 * b);
    const side = b % 2 ? 1 : -1;
    // On an empty path, `lineTo` only sets the starting point, so a polyline with one point gives
    // the curve its beginning.
    tracePolyline(context, [[0, from]]);
    context.quadraticCurveTo(side * 0.12 * h, from - 0.08 * h, side * h * (0.2 - 0.02 * b), from - 0.2 * h);
    strokePath(context, color, Math.max(1, 0.022 * h - 0.4 * b));
  }
}

/**
 * Places 34 tufts in an oval around the point 0.7 `h` above the foot. The random numbers come from
 * the scene's one sequence, so an extra call here would change everything drawn later.
 */
function crown(context: CardContext, random: Random, h: number, colors: readonly string[]): void {
  for (let tuft = 0; tuft < 34; tuft++) {
    const angle = random(0, FULL_TURN);
    // The square root spreads the tufts evenly over the area. Without it, they would crowd in the
    // middle: now a quarter of them lie within half the radius, which is a quarter of the area.
    const out = Math.sqrt(random());
    const depth = out * Math.sin(angle);
    const [x, y] = [0.24 * h * out * Math.cos(angle), h * (0.2 * depth - 0.7)];
    fillDisc(
      context,
      addAlpha(getColorInTurn(colors, Math.floor(random(0, colors.length))), 0.92),
      x,
      y,
      h * random(0.05, 0.1),
    );
    // A positive `depth` is below the crown's centre, so only lower tufts get a shadow, which
    // grows darker downwards: 0.09 at a depth of 0.5.
    if (depth > 0.2) fillDisc(context, addAlpha('#5A1E0C', 0.18 * depth), x, y, 0.06 * h);
  }
}

/** Draws a tree. Without `colors` for its leaves, the tree is bare. */
export function drawTree(
  context: CardContext,
  random: Random,
  [x, base, h, lean = 0]: TreePlace,
  trunk: string,
  colors?: readonly string[],
): void {
  // The origin is the foot of the tree, and heights are negative. The tree therefore leans around
  // its foot, not its middle.
  drawAt(context, x, base, lean, () => {
    tracePolyline(context, [
      [-0.04 * h, 0],
      [-0.02 * h, -0.62 * h],
      [0.02 * h, -0.62 * h],
      [0.04 * h, 0],
    ]);
    fillPath(context, trunk);
    if (colors) crown(context, random, h, colors);
    else branches(context, h, trunk);
  });
}

/**
 * Draws one layer of the fir, counted from the bottom. Layers start 0.2 `h` apart but are 0.3 `h`
 * high, so each covers the tip of the one below. The lowest spans 0.12 to 0.42 `h`, the next 0.32
 * to 0.62 `h`.
 */
function tier(context: CardContext, h: number, i: number): void {
  const [line, half] = [-h * (0.12 + 0.2 * i), h * (0.36 - 0.07 * i)];
  const tip = line - 0.3 * h;
  tracePolyline(context, [
    [-half, line],
    [0, tip],
    [half, line],
  ]);
  context.quadraticCurveTo(0, line - 0.05 * h, -half, line);
  fillPath(context, i % 2 ? '#1D5A44' : '#174B39');
  // The snow on the branches.
  const rim = line - 0.012 * h;
  tracePolyline(context, [[-0.92 * half, rim]]);
  context.quadraticCurveTo(-0.5 * half, line - 0.06 * h, -0.05 * half, tip + 0.06 * h);
  context.quadraticCurveTo(0.5 * half, line - 0.06 * h, 0.92 * half, rim);
  context.quadraticCurveTo(0, line - 0.045 * h, -0.92 * half, rim);
  fillPath(context, '#F2F8FF');
}

function star(context: CardContext, h: number): void {
  // Even corners lie on the outer radius and odd ones on the inner, which gives five points.
  // Corner 0 has the angle 0 and points straight up, to 0.98 `h`.
  const corner = (_: unknown, i: number): Point => {
    const r = h * (i % 2 ? 0.025 : 0.06);
    const angle = (i * FULL_TURN) / 10;
    return [r * Math.sin(angle), -0.92 * h - r * Math.cos(angle)];
  };
  drawSoftGlow(context, 0, -0.92 * h, 26, '#FFD166', 0.6);
  tracePolyline(context, Array.from({ length: 10 }, corner));
  fillPath(context, '#FFD166');
}

/** Draws a snowy fir tree with coloured lights and a star for the New Year. */
export function drawDecoratedFir(context: CardContext, random: Random, [x, base, h]: TreePlace): void {
  drawAt(context, x, base, 0, () => {
    fillRectangle(context, '#3B2A1E', -0.035 * h, -0.12 * h, 0.07 * h, 0.12 * h);
    // The order matters: the layers go from bottom to top, and the lights and the star must come
    // after them to stay visible.
    for (let i = 0; i < 4; i++) tier(context, h, i);
    for (let bulb = 0; bulb < 14; bulb++) {
      const up = random(0.16, 0.86);
      // The range narrows with the height, like the tree: at most 0.12 `h` to each side halfway
      // up.
      const aside = random(-0.24, 0.24) * h * (1 - up);
      drawSoftGlow(context, aside, -up * h, 9, getColorInTurn(BULB_COLORS, bulb), 0.7);
      fillDisc(context, getColorInTurn(BULB_COLORS, bulb), aside, -up * h, 2.4);
    }
    star(context, h);
  });
}
