/**
 * The standard theme's scene on a trade card: a bear and a falling chart if the trade made a loss, and otherwise a bull
 * and a rising chart.
 */
import { addAlpha } from '../../../foundation/pictures/colors';
import {
  fillBand,
  fillRectangle,
  createFadeStops,
  fillPath,
  drawSoftGlow,
  createGradientWithStops,
  SCENE_HEIGHT,
  traceOval,
  type Point,
  drawWithGlow,
  strokePath,
  type CardContext,
  tracePolyline,
  CARD_WIDTH,
} from '../canvas';
import type { CardScene, SceneInput } from './scene';

const GRID = 'rgba(130,160,220,.07)';
const STEPS = 21;

function candles(context: CardContext, points: readonly Point[], { rnd: random, th }: SceneInput): void {
  for (const [i, [right, y]] of points.entries()) {
    const before = points[i - 1]?.[1];
    if (before === undefined) continue;
    const [x, top, height] = [right - CARD_WIDTH / 44, Math.min(y, before), Math.abs(y - before)];
    const color = addAlpha(y < before ? th.pos : th.neg, 0.22);
    fillRectangle(context, color, x - 6, top, 12, Math.max(3, height));
    fillRectangle(context, color, x - 1, top - random(8, 18), 2, height + 16 + random(0, 10));
  }
}

const market: CardScene = (context, input) => {
  const { good, rnd: random, th } = input;
  const tone = good ? th.pos : th.neg;
  const points = Array.from({ length: STEPS + 1 }, (_, i): Point => {
    const moved = (0.62 * i) / STEPS;
    return [(CARD_WIDTH * i) / STEPS, 40 + 220 * ((good ? 0.85 - moved : 0.18 + moved) + random(-0.05, 0.05))];
  });
  candles(context, points, input);
  tracePolyline(context, [...points, [CARD_WIDTH, SCENE_HEIGHT], [0, SCENE_HEIGHT]]);
  fillPath(
    context,
    createGradientWithStops(context, 0, 40, 0, SCENE_HEIGHT, createFadeStops(addAlpha(tone, 0.22), addAlpha(tone, 0))),
  );
  drawWithGlow(context, tone, 16, () => {
    context.lineJoin = 'round';
    tracePolyline(context, points);
    strokePath(context, tone, 3);
  });
};

export const bullAndBear: CardScene = (context, input) => {
  const { good, img } = input;
  fillBand(context, createFadeStops('#040A1C', '#0C1C42', [0.6, '#0A1736']));
  for (let y = 42; y < SCENE_HEIGHT; y += 42) fillRectangle(context, GRID, 0, y - 0.5, CARD_WIDTH, 1);
  for (let x = 64; x < CARD_WIDTH; x += 64) fillRectangle(context, GRID, x - 0.5, 0, 1, SCENE_HEIGHT);
  market(context, input);
  drawSoftGlow(context, 400, 220, 260, good ? '#3D7BFF' : '#FF3B4E', 0.38);
  traceOval(context, 400, 300, 190, 18);
  fillPath(context, 'rgba(0,0,0,.35)');
  if (!img) return;
  if (good) context.drawImage(img, 130, 40, 430, 380, 200, 22, 344, 304);
  else context.drawImage(img, 140, 110, 430, 300, 190, 70, 369.8, 258);
};
