/**
 * The autumn theme's scene on a trade card: a storm if the trade made a loss, and otherwise falling leaves in sunshine.
 */
import { FULL_TURN } from '../../stage/random';
import {
  drawAsLight,
  fillBand,
  createFadeStops,
  drawSoftGlow,
  SCENE_HEIGHT,
  getColorInTurn,
  CARD_WIDTH,
} from '../canvas';
import { drawHills, drawLeaf, type TreePlace, drawTree } from '../elements/land';
import { drawLightning, drawCloud, drawRain, drawSun } from '../elements/sky';
import type { CardScene } from './scene';

const BRIGHT = ['#E8692B', '#F29A33', '#F6C744', '#D9452B', '#E3B23C'];
const DARK = ['#7A3A1E', '#5E3020', '#8A4A22'];
const IN_LEAF: readonly TreePlace[] = [
  [70, 300, 150],
  [170, 306, 120],
  [520, 300, 160],
  [640, 306, 130],
  [380, 312, 96],
];
const BARE: readonly TreePlace[] = [
  [80, 304, 140, -0.12],
  [200, 310, 110, -0.1],
  [560, 304, 150, -0.14],
  [660, 310, 110, -0.11],
];

const leafFall: CardScene = (context, { rnd: random }) => {
  fillBand(context, createFadeStops('#E9853A', '#FCE6B0', [0.45, '#F5B455'], [0.8, '#FBDC98']));
  drawSun(context, 250, 120, 44, '#FFE27A', '#FFD36A');
  drawHills(context, random, 246, 46, 1, 'rgba(201,110,52,.55)');
  for (const spot of IN_LEAF) drawTree(context, random, spot, '#5A2E17', BRIGHT);
  drawHills(context, random, 292, 22, 4, '#7A3B1C');
  for (let i = 0; i < 30; i++)
    drawLeaf(
      context,
      random(0, CARD_WIDTH),
      random(0, 1.05 * SCENE_HEIGHT),
      random(0.8, 2.3),
      random(0, FULL_TURN),
      getColorInTurn(BRIGHT, i),
      random(0.85, 1),
    );
};

const storm: CardScene = (context, { rnd: random }) => {
  fillBand(context, createFadeStops('#14161E', '#474B59', [0.5, '#2C2F3B']));
  drawAsLight(context, () => drawSoftGlow(context, 470, 70, 230, '#8EA2FF', 0.35));
  drawCloud(context, 160, 60, 380, 84, '#3B3F4D', '#1E2029');
  drawCloud(context, 560, 46, 400, 90, '#424656', '#22242E');
  drawCloud(context, 360, 110, 340, 54, 'rgba(56,60,74,.95)', 'rgba(30,32,42,.95)');
  drawLightning(context, random, 470, 96, 196);
  drawHills(context, random, 262, 36, 2, '#23222A');
  for (const spot of BARE) drawTree(context, random, spot, '#141218');
  drawHills(context, random, 298, 16, 5, '#121116');
  drawRain(context, random, {
    count: 230,
    length: 34,
    slant: 0.38,
    color: 'rgba(196,206,226,.36)',
    width: 1.5,
    from: -40,
  });
  for (let i = 0; i < 7; i++)
    drawLeaf(
      context,
      random(0, CARD_WIDTH),
      random(40, 310),
      random(0.8, 1.5),
      random(0, FULL_TURN),
      getColorInTurn(DARK, i),
      0.75,
    );
};

export const drawAutumnScene: CardScene = (context, input) => (input.good ? leafFall : storm)(context, input);
