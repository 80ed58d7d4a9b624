/** The Neva's embankment: in the sun, or under high water. */
import { hexA } from '../../../foundation/pictures/colors';
import type { DrawableImage } from '../../../foundation/pictures/decode-image';
import {
  apart,
  band,
  box,
  fade,
  fill,
  grad,
  HERO,
  type Random,
  type Stop,
  stroke,
  type Surface,
  through,
  W,
} from '../brush';
import { birds, cloud, rain, sun } from '../elements/sky';
import { place, type Scene } from './scene';

/** The y of the line where the embankment meets the river; `LEVEL` is that of the flood. */
const BANK = 262;
const LEVEL = BANK - 20;
const SUN_X = 282;

function sky(g: Surface, stops: readonly Stop[]): void {
  box(g, grad(g, 0, 0, 0, BANK, stops), 0, 0, W, BANK + 2);
}

function city(g: Surface, img: DrawableImage): void {
  place(g, img, -360, 17, 0.7);
}

const sunshine: Scene = (g, { img, rnd }) => {
  sky(g, fade('#3F7FCB', '#FBE6BA', [0.5, '#8FBFEA'], [0.85, '#F4D9A6']));
  sun(g, SUN_X, 112, 30, '#FFE08A', '#FFC85A');
  birds(g, rnd, 4, [430, 70], [140, 50], 'rgba(40,55,80,.55)');
  band(g, fade('#5D8CC2', '#274B78'), BANK);
  for (let i = 0; i < 16; i++) {
    const long = 34 - 1.2 * i + rnd(0, 14);
    box(g, hexA('#FFE7A8', 0.7 - 0.035 * i), SUN_X - long / 2 + rnd(-5, 5), BANK + 6 + 5.2 * i, long, 2);
  }
  if (img) city(g, img);
};

function greyCity(g: Surface, img: DrawableImage): void {
  const filters = typeof g.filter === 'string';
  apart(g, () => {
    if (filters) g.filter = 'saturate(0.35) brightness(0.74) contrast(0.95)';
    city(g, img);
  });
  if (!filters) band(g, 'rgba(40,48,62,.35)', 0, BANK);
}

function highWater(g: Surface, rnd: Random): void {
  through(g, [
    [0, HERO],
    [0, LEVEL],
  ]);
  for (let x = 12; x < W + 24; x += 24) g.quadraticCurveTo(x - 6, LEVEL - rnd(5, 9), x, LEVEL);
  g.lineTo(W, HERO);
  fill(g, grad(g, 0, LEVEL - 6, 0, HERO, fade('rgba(78,96,116,.94)', '#162030', [0.25, 'rgba(52,68,88,.97)'])));

  g.beginPath();
  for (let x = 0; x <= W; x += 24) {
    g.moveTo(x, LEVEL + 1);
    g.quadraticCurveTo(x + 6, LEVEL - 4, x + 12, LEVEL + 1);
  }
  stroke(g, 'rgba(210,222,236,.55)', 1.6);

  g.beginPath();
  for (let ripple = 0; ripple < 34; ripple++) {
    const [x, y, long] = [rnd(0, W), rnd(LEVEL + 10, HERO), rnd(12, 38)];
    g.moveTo(x, y);
    g.quadraticCurveTo(x + long / 2, y - 3, x + long, y);
  }
  stroke(g, 'rgba(190,206,224,.28)', 1.4);
}

const flood: Scene = (g, { img, rnd }) => {
  sky(g, fade('#1D2533', '#5E6979', [0.55, '#3A4556']));
  cloud(g, 150, 70, 320, 70, '#4A5466', '#2A3140');
  cloud(g, 520, 54, 380, 80, '#4E586A', '#2C3342');
  cloud(g, 340, 120, 300, 50, 'rgba(70,80,96,.9)', 'rgba(40,48,62,.9)');
  band(g, fade('#3D4A5B', '#1C2533'), BANK);
  if (img) greyCity(g, img);
  highWater(g, rnd);
  rain(g, rnd, { count: 150, length: 26, slant: 0.28, color: 'rgba(206,216,230,.34)', width: 1.4, from: -30 });
  band(g, 'rgba(20,28,40,.12)');
};

export const neva: Scene = (g, input) => (input.good ? sunshine : flood)(g, input);
