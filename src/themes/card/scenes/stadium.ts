/**
 * The football theme's scene on a trade card: a stadium at night, with a red card in the rain if the trade made a loss,
 * and otherwise with confetti and a goal announced on the big screen.
 */
import { T } from '../../../foundation/i18n';
import { addAlpha } from '../../../foundation/pictures/colors';
import { drawAt } from '../../stage/canvas';
import { FULL_TURN } from '../../stage/random';
import {
  drawAsLight,
  fillBand,
  fillRectangle,
  createFadeStops,
  fillPath,
  drawSoftGlow,
  createGradientWithStops,
  getColorInTurn,
  type Random,
  traceRoundedRectangle,
  drawWithGlow,
  strokePath,
  type CardContext,
  tracePolyline,
  CARD_WIDTH,
} from '../canvas';
import { drawRain } from '../elements/sky';
import { drawText } from '../lettering';
import { drawScaledPicture, type CardScene } from './scene';

/**
 * The picture area inside the frame. The posts, the frame and the dark lines derive their places
 * from it, but the heights of the texts and the small card's position are fixed numbers, so moving
 * the screen means changing those too.
 */
const SCREEN = { x: 351, y: 70, w: 150, h: 72 };
/**
 * 351 + 150 / 2 = 426, the x on which the screen's titles are centred.
 */
const MIDDLE = SCREEN.x + SCREEN.w / 2;
const CONFETTI = ['#FFE15A', '#FF5C6C', '#5BEA9A', '#5AB8FF', '#FFFFFF', '#FF9F43'];

/**
 * Each piece takes its x, y and turn from `random` first, and then its opacity, width and height.
 * With a seeded generator, another order of these calls would give another picture. Colours follow
 * the index instead, so they take nothing from the sequence.
 */
function confetti(context: CardContext, random: Random, count: number, lowest: number): void {
  for (let i = 0; i < count; i++) {
    drawAt(context, random(0, CARD_WIDTH), random(0, lowest), random(0, FULL_TURN), () => {
      const [alpha, w, h] = [random(0.65, 1), random(5, 11), random(4, 7)];
      fillRectangle(context, addAlpha(getColorInTurn(CONFETTI, i), alpha), -w / 2, -h / 2, w, h);
    });
  }
}

/**
 * Draws the card around its centre, so that `turn` rotates it about its middle and (`x`, `y`) is
 * the centre, not a corner.
 */
function redCard(context: CardContext, x: number, y: number, w: number, h: number, turn: number): void {
  const [left, top] = [-w / 2, -h / 2];
  drawAt(context, x, y, turn, () => {
    traceRoundedRectangle(context, left, top, w, h, 8);
    // The gradient runs from corner to corner: for a card of 74 × 104, from (-37, -52) to (37,
    // 52).
    const red = createGradientWithStops(
      context,
      left,
      top,
      -left,
      -top,
      createFadeStops('#FF4A55', '#A80C1C', [0.55, '#E3172A']),
    );
    drawWithGlow(context, 'rgba(255,40,60,.75)', 34, () => fillPath(context, red));
    // The clip takes the rounded outline that was just filled, so no other path may be traced in
    // between. It keeps the highlight's square corner inside the card's round one.
    context.clip();
    tracePolyline(context, [
      [left, top],
      [left + 0.6 * w, top],
      [left, top + 0.65 * h],
    ]);
    fillPath(context, 'rgba(255,255,255,.22)');
    // An inset of 1 needs a radius of 7 instead of 8 to stay parallel to the edge. The line, 1.5
    // wide, then lies between 0.25 and 1.75 inside the edge, so the clip doesn't cut it.
    traceRoundedRectangle(context, left + 1, top + 1, w - 2, h - 2, 7);
    strokePath(context, 'rgba(255,255,255,.35)', 1.5);
  });
}

/**
 * A gain shows the ticker above the announcement and returns early. A loss shows a title above a
 * small red card, with the score to its right.
 */
const onScreen: CardScene = (context, { good, c, score, font }) => {
  const look = { family: font, align: 'center', middle: true } as const;
  if (good) {
    drawText(context, c.ticker, MIDDLE, 85, {
      ...look,
      weight: 700,
      size: 13,
      fit: 120,
      color: 'rgba(200,215,235,.8)',
    });
    const goal = { ...look, weight: 900, size: 38, fit: 129, color: '#FFE15A' };
    return drawWithGlow(context, '#FFD84A', 18, () => drawText(context, T('ГОЛ!'), MIDDLE, 114.64, goal));
  }
  drawText(context, T('КРАСНАЯ КАРТОЧКА'), MIDDLE, 84, {
    ...look,
    weight: 700,
    size: 12,
    fit: 129,
    color: 'rgba(235,200,205,.8)',
  });
  drawAt(context, 381, 114.64, -0.15, () => fillRectangle(context, '#E8202E', -10, -15, 20, 30));
  drawText(context, score, 441, 115.36, { ...look, weight: 800, size: 28, fit: 93, color: '#FF5C6C' });
};

/**
 * Paints from back to front: posts, frame, background, text, and finally the dark lines, which
 * therefore cross the text as well.
 */
const bigScreen: CardScene = (context, input) => {
  const { x, y, w, h } = SCREEN;
  // The posts stand at x = 377 and 475 and reach from y = 30 to 70. The frame starts at y = 64 and
  // is painted later, so it hides their ends.
  for (const post of [x + 26, x + w - 26]) fillRectangle(context, 'rgba(150,160,175,.8)', post - 1, 30, 2, y - 30);
  traceRoundedRectangle(context, x - 6, y - 6, w + 12, h + 12, 6);
  fillPath(context, createGradientWithStops(context, 0, y - 6, 0, y + h + 6, createFadeStops('#C9D0DA', '#7D8794')));
  fillRectangle(
    context,
    createGradientWithStops(
      context,
      0,
      y,
      0,
      y + h,
      input.good ? createFadeStops('#0D1626', '#070C16') : createFadeStops('#2A0A10', '#14050A'),
    ),
    x,
    y,
    w,
    h,
  );
  onScreen(context, input);
  // A height of 72 gives 36 lines, one on every second pixel.
  for (let line = 0; line < h; line += 2) fillRectangle(context, 'rgba(0,0,0,.18)', x, y + line, w, 0.7);
};

/**
 * The order of the layers matters: the red tint of a loss goes over the background and the
 * floodlights but under the big screen, whose colours stay as chosen. The large red card comes
 * after the rain, so no drops cross it.
 */
export const drawStadiumScene: CardScene = (context, input) => {
  const { good, img, rnd: random } = input;
  fillBand(context, createFadeStops('#040914', '#0E2140', [0.5, '#0B1830']));
  if (img) drawScaledPicture(context, img, -70, -24, 0.62);
  else fillBand(context, createFadeStops('#18233A', '#1F7A3C', [0.8, '#1B2B4A']), 60);
  drawAsLight(context, () => {
    drawSoftGlow(context, 158, 10, 120, '#CFE3FF', 0.5);
    drawSoftGlow(context, 668, 6, 120, '#CFE3FF', 0.5);
  });
  if (!good) fillBand(context, 'rgba(60,0,12,.30)');
  bigScreen(context, input);
  if (good) return confetti(context, random, 70, 290);
  drawRain(context, random, {
    count: 120,
    length: 24,
    slant: 0.22,
    color: 'rgba(200,214,232,.28)',
    width: 1.3,
    from: -20,
  });
  redCard(context, 590, 218, 74, 104, 0.24);
};
