/**
 * The St Petersburg theme's scene on a trade card: the embankment of the Neva, flooded if the trade made a loss, and
 * otherwise in sunshine.
 */
import { addAlpha } from '../../../foundation/pictures/colors';
import type { DrawableImage } from '../../../foundation/pictures/decode-image';
import {
  withSavedState,
  fillBand,
  fillRectangle,
  createFadeStops,
  fillPath,
  createGradientWithStops,
  SCENE_HEIGHT,
  type Random,
  type CardColorStop,
  strokePath,
  type CardContext,
  tracePolyline,
  CARD_WIDTH,
} from '../canvas';
import { drawBirds, drawCloud, drawRain, drawSun } from '../elements/sky';
import { drawScaledPicture, type CardScene } from './scene';

/**
 * `BANK` is the y of the line where the embankment meets the river. `LEVEL` is the y of the water's surface during the
 * flood.
 */
const BANK = 262;
const LEVEL = BANK - 20;
const SUN_X = 282;

function sky(context: CardContext, stops: readonly CardColorStop[]): void {
  fillRectangle(context, createGradientWithStops(context, 0, 0, 0, BANK, stops), 0, 0, CARD_WIDTH, BANK + 2);
}

function city(context: CardContext, img: DrawableImage): void {
  drawScaledPicture(context, img, -360, 17, 0.7);
}

const sunshine: CardScene = (context, { img, rnd: random }) => {
  sky(context, createFadeStops('#3F7FCB', '#FBE6BA', [0.5, '#8FBFEA'], [0.85, '#F4D9A6']));
  drawSun(context, SUN_X, 112, 30, '#FFE08A', '#FFC85A');
  drawBirds(context, random, 4, [430, 70], [140, 50], 'rgba(40,55,80,.55)');
  fillBand(context, createFadeStops('#5D8CC2', '#274B78'), BANK);
  for (let i = 0; i < 16; i++) {
    const long = 34 - 1.2 * i + random(0, 14);
    fillRectangle(
      context,
      addAlpha('#FFE7A8', 0.7 - 0.035 * i),
      SUN_X - long / 2 + random(-5, 5),
      BANK + 6 + 5.2 * i,
      long,
      2,
    );
  }
  if (img) city(context, img);
};

function greyCity(context: CardContext, img: DrawableImage): void {
  const filters = typeof context.filter === 'string';
  withSavedState(context, () => {
    if (filters) context.filter = 'saturate(0.35) brightness(0.74) contrast(0.95)';
    city(context, img);
  });
  if (!filters) fillBand(context, 'rgba(40,48,62,.35)', 0, BANK);
}

function highWater(context: CardContext, random: Random): void {
  tracePolyline(context, [
    [0, SCENE_HEIGHT],
    [0, LEVEL],
  ]);
  for (let x = 12; x < CARD_WIDTH + 24; x += 24) context.quadraticCurveTo(x - 6, LEVEL - random(5, 9), x, LEVEL);
  context.lineTo(CARD_WIDTH, SCENE_HEIGHT);
  fillPath(
    context,
    createGradientWithStops(
      context,
      0,
      LEVEL - 6,
      0,
      SCENE_HEIGHT,
      createFadeStops('rgba(78,96,116,.94)', '#162030', [0.25, 'rgba(52,68,88,.97)']),
    ),
  );

  context.beginPath();
  for (let x = 0; x <= CARD_WIDTH; x += 24) {
    context.moveTo(x, LEVEL + 1);
    context.quadraticCurveTo(x + 6, LEVEL - 4, x + 12, LEVEL + 1);
  }
  strokePath(context, 'rgba(210,222,236,.55)', 1.6);

  context.beginPath();
  for (let ripple = 0; ripple < 34; ripple++) {
    const [x, y, long] = [random(0, CARD_WIDTH), random(LEVEL + 10, SCENE_HEIGHT), random(12, 38)];
    context.moveTo(x, y);
    context.quadraticCurveTo(x + long / 2, y - 3, x + long, y);
  }
  strokePath(context, 'rgba(190,206,224,.28)', 1.4);
}

const flood: CardScene = (context, { img, rnd: random }) => {
  sky(context, createFadeStops('#1D2533', '#5E6979', [0.55, '#3A4556']));
  drawCloud(context, 150, 70, 320, 70, '#4A5466', '#2A3140');
  drawCloud(context, 520, 54, 380, 80, '#4E586A', '#2C3342');
  drawCloud(context, 340, 120, 300, 50, 'rgba(70,80,96,.9)', 'rgba(40,48,62,.9)');
  fillBand(context, createFadeStops('#3D4A5B', '#1C2533'), BANK);
  if (img) greyCity(context, img);
  highWater(context, random);
  drawRain(context, random, {
    count: 150,
    length: 26,
    slant: 0.28,
    color: 'rgba(206,216,230,.34)',
    width: 1.4,
    from: -30,
  });
  fillBand(context, 'rgba(20,28,40,.12)');
};

export const drawNevaScene: CardScene = (context, input) => (input.good ? sunshine : flood)(context, input);
