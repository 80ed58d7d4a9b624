/**
 * The values that the winter theme gives to the sky code that it shares with the autumn theme: colours, clouds, gusts
 * of wind and frame rates.
 */
import { isStormy } from '../sky/air';
import type { GustKind } from '../sky/gusts';
import { chooseFrameRate } from '../sky/frame-rate';
import type { SeasonDefinition } from '../sky/season-sky';
import { getWinterWeather, type WinterWeather } from './winter-weather';
import { isFlakeMoving, type Flake, type WinterAir } from './snow/flakes';

export const WINTER_DEFINITION: SeasonDefinition<WinterWeather> = {
  skin: 'winter',
  surfaces: { back: 'wn-back', far: 'wn-far', front: 'wn-front', sharpest: 1.5 },
  target: getWinterWeather,
  splash: { begins: { snow: 0.6, wind: 18 }, goal: { snow: 0.7, wind: 18 } },
  rightward: 0.65,
  stars: 80,
  clouds: {
    speed: [4, 10],
    carried: 0.05,
    fair: { top: 1.08, belly: 1, lights: 0 },
    dark: { top: 0.7, belly: 0.55, lights: 0 },
  },
  fallToken: '--snow',
  colours: { fall: '240, 247, 255', hi: '206, 214, 226', lo: '70, 80, 100' },
};

/** Returns how long, how strong and how frequent the gusts of wind are in the current weather. */
export function getGustKind(air: WinterAir): GustKind {
  const shape = { swell: 1, ebb: 1.4 };
  if (isStormy(air)) return { ...shape, lasts: [3.5, 5.5], peak: [220, 380], pause: [5, 10] };
  return { ...shape, lasts: [2.6, 4.2], peak: [80, 170], pause: air.cur.ice > 0.3 ? [12, 22] : [25, 55] };
}

interface OnScreen {
  flakes: readonly Flake[];
  farSnow: boolean;
  /** Whether the sleigh, a gift or sparks are moving. */
  lively: boolean;
}

export function getFrameRate(air: WinterAir, night: number, { flakes, farSnow, lively }: OnScreen): number {
  const { storm, sun, gold, cloud } = air.cur;
  return chooseFrameRate(air, night, [
    [air.splash, 50],
    [storm > 0.03 || lively || flakes.some(({ state }) => state === 'melting'), 30, 50],
    [flakes.some(isFlakeMoving), 30, 45],
    [farSnow, 24, 40],
    [sun > 0.03 || gold > 0.03, 12],
    [cloud > 0.03, 10],
    [flakes.length > 0, 2],
  ]);
}

export function getSkyFrameRate({ cur }: WinterAir, night: number): number {
  if (cur.gold > 0.05 && night > 0.5) return 15;
  return cur.sun > 0.03 && night < 0.6 ? 12 : cur.cloud > 0.03 ? 10 : 6;
}
