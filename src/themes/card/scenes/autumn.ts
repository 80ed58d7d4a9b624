/** Leaves falling under a bright sun, or a storm. */
import { TURN } from '../../stage/chance';
import { addedLight, band, fade, glow, HERO, inTurn, W } from '../brush';
import { hills, leaf, type Spot, tree } from '../elements/land';
import { bolt, cloud, rain, sun } from '../elements/sky';
import type { Scene } from './scene';

const BRIGHT = ['#E8692B', '#F29A33', '#F6C744', '#D9452B', '#E3B23C'];
const DARK = ['#7A3A1E', '#5E3020', '#8A4A22'];
const IN_LEAF: readonly Spot[] = [
  [70, 300, 150],
  [170, 306, 120],
  [520, 300, 160],
  [640, 306, 130],
  [380, 312, 96],
];
const BARE: readonly Spot[] = [
  [80, 304, 140, -0.12],
  [200, 310, 110, -0.1],
  [560, 304, 150, -0.14],
  [660, 310, 110, -0.11],
];

const leafFall: Scene = (context, { rnd: random }) => {
  band(context, fade('#E9853A', '#FCE6B0', [0.45, '#F5B455'], [0.8, '#FBDC98']));
  sun(context, 250, 120, 44, '#FFE27A', '#FFD36A');
  hills(context, random, 246, 46, 1, 'rgba(201,110,52,.55)');
  for (const spot of IN_LEAF) tree(context, random, spot, '#5A2E17', BRIGHT);
  hills(context, random, 292, 22, 4, '#7A3B1C');
  for (let i = 0; i < 30; i++)
    leaf(
      context,
      random(0, W),
      random(0, 1.05 * HERO),
      random(0.8, 2.3),
      random(0, TURN),
      inTurn(BRIGHT, i),
      random(0.85, 1),
    );
};

const storm: Scene = (context, { rnd: random }) => {
  band(context, fade('#14161E', '#474B59', [0.5, '#2C2F3B']));
  addedLight(context, () => glow(context, 470, 70, 230, '#8EA2FF', 0.35));
  cloud(context, 160, 60, 380, 84, '#3B3F4D', '#1E2029');
  cloud(context, 560, 46, 400, 90, '#424656', '#22242E');
  cloud(context, 360, 110, 340, 54, 'rgba(56,60,74,.95)', 'rgba(30,32,42,.95)');
  bolt(context, random, 470, 96, 196);
  hills(context, random, 262, 36, 2, '#23222A');
  for (const spot of BARE) tree(context, random, spot, '#141218');
  hills(context, random, 298, 16, 5, '#121116');
  rain(context, random, { count: 230, length: 34, slant: 0.38, color: 'rgba(196,206,226,.36)', width: 1.5, from: -40 });
  for (let i = 0; i < 7; i++)
    leaf(context, random(0, W), random(40, 310), random(0.8, 1.5), random(0, TURN), inTurn(DARK, i), 0.75);
};

export const autumn: Scene = (context, input) => (input.good ? leafFall : storm)(context, input);
