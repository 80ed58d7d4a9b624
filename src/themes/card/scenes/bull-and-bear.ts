/** The bull over a rising chart, or the bear over a falling one. */
import { hexA } from '../../../foundation/pictures/colors';
import {
  band,
  box,
  fade,
  fill,
  glow,
  grad,
  HERO,
  oval,
  type Point,
  shining,
  stroke,
  type Surface,
  through,
  W,
} from '../brush';
import type { Scene, SceneInput } from './scene';

const GRID = 'rgba(130,160,220,.07)';
const STEPS = 21;

function candles(context: Surface, points: readonly Point[], { rnd: random, th }: SceneInput): void {
  for (const [i, [right, y]] of points.entries()) {
    const before = points[i - 1]?.[1];
    if (before === undefined) continue;
    const [x, top, height] = [right - W / 44, Math.min(y, before), Math.abs(y - before)];
    const color = hexA(y < before ? th.pos : th.neg, 0.22);
    box(context, color, x - 6, top, 12, Math.max(3, height));
    box(context, color, x - 1, top - random(8, 18), 2, height + 16 + random(0, 10));
  }
}

const market: Scene = (context, input) => {
  const { good, rnd: random, th } = input;
  const tone = good ? th.pos : th.neg;
  const points = Array.from({ length: STEPS + 1 }, (_, i): Point => {
    const moved = (0.62 * i) / STEPS;
    return [(W * i) / STEPS, 40 + 220 * ((good ? 0.85 - moved : 0.18 + moved) + random(-0.05, 0.05))];
  });
  candles(context, points, input);
  through(context, [...points, [W, HERO], [0, HERO]]);
  fill(context, grad(context, 0, 40, 0, HERO, fade(hexA(tone, 0.22), hexA(tone, 0))));
  shining(context, tone, 16, () => {
    context.lineJoin = 'round';
    through(context, points);
    stroke(context, tone, 3);
  });
};

export const bullAndBear: Scene = (context, input) => {
  const { good, img } = input;
  band(context, fade('#040A1C', '#0C1C42', [0.6, '#0A1736']));
  for (let y = 42; y < HERO; y += 42) box(context, GRID, 0, y - 0.5, W, 1);
  for (let x = 64; x < W; x += 64) box(context, GRID, x - 0.5, 0, 1, HERO);
  market(context, input);
  glow(context, 400, 220, 260, good ? '#3D7BFF' : '#FF3B4E', 0.38);
  oval(context, 400, 300, 190, 18);
  fill(context, 'rgba(0,0,0,.35)');
  if (!img) return;
  if (good) context.drawImage(img, 130, 40, 430, 380, 200, 22, 344, 304);
  else context.drawImage(img, 140, 110, 430, 300, 190, 70, 369.8, 258);
};
