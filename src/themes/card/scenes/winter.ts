/** A New Year's night under a garland, or a blizzard under icicles. */
import type { DrawableImage } from '../../../foundation/pictures/decode-image';
import { hexA } from '../../../foundation/pictures/colors';
import {
  addedLight,
  band,
  disc,
  fade,
  fill,
  glow,
  grad,
  HERO,
  inTurn,
  oval,
  type Point,
  type Random,
  stroke,
  type Surface,
  through,
  W,
} from '../brush';
import { BULBS, fir, hills, type Spot, tree } from '../elements/land';
import { cloud, snowFlakes } from '../elements/sky';
import { place, type Scene } from './scene';

const SWAG = 180;
const FIRS: readonly Spot[] = [
  [80, 286, 150],
  [180, 296, 110],
  [540, 290, 160],
  [650, 300, 118],
];
const FROZEN: readonly Spot[] = [
  [90, 300, 140, -0.16],
  [210, 306, 110, -0.13],
  [560, 300, 150, -0.17],
  [670, 306, 110, -0.14],
];

function garland(g: Surface): void {
  through(g, [[0, 8]]);
  for (let x = 0; x < W; x += SWAG) g.quadraticCurveTo(x + SWAG / 2, 48, x + SWAG, 8);
  stroke(g, '#0C1426', 2);
  for (let bulb = 0; bulb < 24; bulb++) {
    const along = ((bulb % 6) + 0.5) / 6;
    const [x, y] = [(SWAG * (bulb + 0.5)) / 6, 16 + 40 * along * (1 - along)];
    glow(g, x, y, 16, inTurn(BULBS, bulb), 0.75);
    oval(g, x, y, 4, 6);
    fill(g, inTurn(BULBS, bulb));
  }
}

function icicles(g: Surface, rnd: Random): void {
  for (let x = 4; x < W - 4;) {
    const [w, long] = [rnd(6, 14), rnd(12, 52)];
    through(g, [
      [x, 0],
      [x + w / 2, long],
      [x + w, 0],
    ]);
    fill(g, grad(g, 0, 0, 0, long, fade('rgba(244,251,255,.95)', 'rgba(140,200,255,.35)')));
    x += w + rnd(0, 18);
  }
  band(g, 'rgba(234,246,255,.9)', 0, 4);
}

function northernLight(g: Surface, k: number, base: number, color: string, alpha: number): void {
  const across = Array.from({ length: W / 20 + 1 }, (_, i) => 20 * i);
  const wave = (x: number): number => Math.sin(x / 90 + 2 * k);
  const lower = across.map((x): Point => [x, base + 22 * wave(x) + 8 * Math.sin(x / 37 + k)]);
  const upper = across.map((x): Point => [x, base - 80 + 18 * wave(x)]);
  through(g, [...lower, ...upper.toReversed()]);
  fill(g, grad(g, 0, base - 80, 0, base + 20, fade(hexA(color, 0), hexA(color, 0), [0.75, hexA(color, alpha)])));
}

function newYear(g: Surface, rnd: Random): void {
  band(g, fade('#071027', '#2C4A7A', [0.55, '#14294F']));
  addedLight(g, () => {
    northernLight(g, 0, 90, '#5CF0AA', 0.38);
    northernLight(g, 1, 128, '#7CC8FF', 0.22);
    northernLight(g, 2, 70, '#B57CFF', 0.2);
  });
  for (let star = 0; star < 70; star++) disc(g, hexA('#fff', rnd(0.4, 1)), rnd(0, W), rnd(0, 150), rnd(0.6, 1.8));
  glow(g, 600, 66, 120, '#DDE8FF', 0.45);
  disc(g, '#F4F8FF', 600, 66, 26);
  hills(g, rnd, 250, 40, 1, '#C9DDF2');
  hills(g, rnd, 280, 24, 3, '#EAF3FF');
  for (const spot of FIRS) fir(g, rnd, spot);
}

function blizzard(g: Surface, rnd: Random): void {
  band(g, fade('#3A4458', '#A9B6C8', [0.5, '#6B788E']));
  cloud(g, 160, 50, 420, 84, '#5A6578', '#3B4456');
  cloud(g, 560, 40, 420, 90, '#606C80', '#414B5E');
  hills(g, rnd, 262, 30, 2, '#C3CEDC');
  for (const spot of FROZEN) tree(g, rnd, spot, '#2B3240');
  hills(g, rnd, 296, 14, 5, '#E4ECF5');
  band(g, 'rgba(235,242,250,.28)');
  snowFlakes(g, rnd, 260, 1.6);
}

function cover(g: Surface, img: DrawableImage): void {
  const scale = Math.max(W / img.width, HERO / img.height);
  place(g, img, (W - img.width * scale) / 2, (HERO - img.height * scale) / 2, scale);
}

export const winter: Scene = (g, { good, img, rnd }) => {
  if (img) cover(g, img);
  else (good ? newYear : blizzard)(g, rnd);
  if (!good) return icicles(g, rnd);
  garland(g);
  if (!img) snowFlakes(g, rnd, 90);
};
