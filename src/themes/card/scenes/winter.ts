/**
 * The winter theme's scene on a trade card: a blizzard with icicles if the trade made a loss, and otherwise a New
 * Year's night with a garland of lights.
 */
import type { DrawableImage } from '../../../foundation/pictures/decode-image';
import { addAlpha } from '../../../foundation/pictures/colors';
import {
  drawAsLight,
  fillBand,
  fillDisc,
  createFadeStops,
  fillPath,
  drawSoftGlow,
  createGradientWithStops,
  SCENE_HEIGHT,
  getColorInTurn,
  traceOval,
  type Point,
  type Random,
  strokePath,
  type CardContext,
  tracePolyline,
  CARD_WIDTH,
} from '../canvas';
import { BULB_COLORS, drawDecoratedFir, drawHills, type TreePlace, drawTree } from '../elements/land';
import { drawCloud, drawSnowflakes } from '../elements/sky';
import { drawScaledPicture, type CardScene } from './scene';

/**
 * The width of one arc of the garland. Each arc carries six bulbs, so the 24 bulbs span four arcs,
 * or 720 pixels.
 */
const SWAG = 180;
const FIRS: readonly TreePlace[] = [
  [80, 286, 150],
  [180, 296, 110],
  [540, 290, 160],
  [650, 300, 118],
];
const FROZEN: readonly TreePlace[] = [
  [90, 300, 140, -0.16],
  [210, 306, 110, -0.13],
  [560, 300, 150, -0.17],
  [670, 306, 110, -0.14],
];

/**
 * Draws the wire first and the bulbs over it. The bulbs' places come from a formula of their own,
 * not from the curve, so a change to the arcs must be made in both.
 */
function garland(context: CardContext): void {
  tracePolyline(context, [[0, 8]]);
  // Each arc starts where the last one ended, which is why the path needs the starting point (0,
  // 8). A control point at y = 48 pulls the middle of the arc down to y = 28, halfway.
  for (let x = 0; x < CARD_WIDTH; x += SWAG) context.quadraticCurveTo(x + SWAG / 2, 48, x + SWAG, 8);
  strokePath(context, '#0C1426', 2);
  for (let bulb = 0; bulb < 24; bulb++) {
    // The bulb's position within its arc, from 0 to 1. Bulb 7 is the second of the second arc:
    // `along` is 1.5 / 6 = 0.25, x is 180 × 7.5 / 6 = 225, and y is 16 + 40 × 0.25 × 0.75 = 23.5.
    const along = ((bulb % 6) + 0.5) / 6;
    const [x, y] = [(SWAG * (bulb + 0.5)) / 6, 16 + 40 * along * (1 - along)];
    drawSoftGlow(context, x, y, 16, getColorInTurn(BULB_COLORS, bulb), 0.75);
    traceOval(context, x, y, 4, 6);
    fillPath(context, getColorInTurn(BULB_COLORS, bulb));
  }
}

function icicles(context: CardContext, random: Random): void {
  // The step is at the end of the body, because it depends on the icicle's random width. It is at
  // least 6, so the loop ends.
  for (let x = 4; x < CARD_WIDTH - 4;) {
    const [w, long] = [random(6, 14), random(12, 52)];
    tracePolyline(context, [
      [x, 0],
      [x + w / 2, long],
      [x + w, 0],
    ]);
    // The gradient ends at this icicle's own tip, so short and long ones fade equally.
    fillPath(
      context,
      createGradientWithStops(
        context,
        0,
        0,
        0,
        long,
        createFadeStops('rgba(244,251,255,.95)', 'rgba(140,200,255,.35)'),
      ),
    );
    x += w + random(0, 18);
  }
  // Painted last, to cover the icicles' upper ends with one strip of snow.
  fillBand(context, 'rgba(234,246,255,.9)', 0, 4);
}

/**
 * Draws one wavy curtain of light. `k` shifts the waves, so that the curtains don't run parallel.
 */
function northernLight(context: CardContext, k: number, base: number, color: string, alpha: number): void {
  // One point every 20 pixels, with one more for the right edge. The last point meets that edge if
  // the card's width is a multiple of 20.
  const across = Array.from({ length: CARD_WIDTH / 20 + 1 }, (_, i) => 20 * i);
  const wave = (x: number): number => Math.sin(x / 90 + 2 * k);
  const lower = across.map((x): Point => [x, base + 22 * wave(x) + 8 * Math.sin(x / 37 + k)]);
  const upper = across.map((x): Point => [x, base - 80 + 18 * wave(x)]);
  // The upper edge is added from right to left, so the outline goes round the curtain. In the same
  // direction as the lower edge, it would cross itself.
  tracePolyline(context, [...lower, ...upper.toReversed()]);
  // The light is clear at both ends and strongest at three quarters of the way. For a base of 90
  // it runs from y = 10 to 110, with its peak at 85.
  fillPath(
    context,
    createGradientWithStops(
      context,
      0,
      base - 80,
      0,
      base + 20,
      createFadeStops(addAlpha(color, 0), addAlpha(color, 0), [0.75, addAlpha(color, alpha)]),
    ),
  );
}

/**
 * Paints from far to near. The moon's disc comes after the stars, so none shine through it, and
 * the hills and firs come last.
 */
function newYear(context: CardContext, random: Random): void {
  fillBand(context, createFadeStops('#071027', '#2C4A7A', [0.55, '#14294F']));
  drawAsLight(context, () => {
    northernLight(context, 0, 90, '#5CF0AA', 0.38);
    northernLight(context, 1, 128, '#7CC8FF', 0.22);
    northernLight(context, 2, 70, '#B57CFF', 0.2);
  });
  for (let star = 0; star < 70; star++)
    fillDisc(context, addAlpha('#fff', random(0.4, 1)), random(0, CARD_WIDTH), random(0, 150), random(0.6, 1.8));
  drawSoftGlow(context, 600, 66, 120, '#DDE8FF', 0.45);
  fillDisc(context, '#F4F8FF', 600, 66, 26);
  drawHills(context, random, 250, 40, 1, '#C9DDF2');
  drawHills(context, random, 280, 24, 3, '#EAF3FF');
  for (const spot of FIRS) drawDecoratedFir(context, random, spot);
}

/**
 * The second row of hills is painted after the trees and covers whatever it overlaps of them. The
 * pale haze then dulls everything so far, while the snowflakes on top keep their full brightness.
 */
function blizzard(context: CardContext, random: Random): void {
  fillBand(context, createFadeStops('#3A4458', '#A9B6C8', [0.5, '#6B788E']));
  drawCloud(context, 160, 50, 420, 84, '#5A6578', '#3B4456');
  drawCloud(context, 560, 40, 420, 90, '#606C80', '#414B5E');
  drawHills(context, random, 262, 30, 2, '#C3CEDC');
  for (const spot of FROZEN) drawTree(context, random, spot, '#2B3240');
  drawHills(context, random, 296, 14, 5, '#E4ECF5');
  fillBand(context, 'rgba(235,242,250,.28)');
  drawSnowflakes(context, random, 260, 1.6);
}

/**
 * Takes the larger of the two scales, so the picture fills the scene and the excess is cut equally
 * on both sides. A picture with half the card's width and a quarter of the scene's height is
 * scaled by 4. It becomes twice as wide as the card and starts half a card's width to the left.
 */
function cover(context: CardContext, img: DrawableImage): void {
  const scale = Math.max(CARD_WIDTH / img.width, SCENE_HEIGHT / img.height);
  drawScaledPicture(context, img, (CARD_WIDTH - img.width * scale) / 2, (SCENE_HEIGHT - img.height * scale) / 2, scale);
}

/**
 * A picture replaces the painted background for either result, but the icicles or the garland are
 * still drawn over it. Falling snow is added to the New Year's scene just when there is no
 * picture, while the blizzard brings its own.
 */
export const drawWinterScene: CardScene = (context, { good, img, rnd: random }) => {
  if (img) cover(context, img);
  else (good ? newYear : blizzard)(context, random);
  if (!good) return icicles(context, random);
  garland(context);
  if (!img) drawSnowflakes(context, random, 90);
};
