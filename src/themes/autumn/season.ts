/** The settings of the autumn theme for the shared sky: its colours and clouds, its wind and its frame rates. */
import { getAutumnWeather, type AutumnWeather } from '../mood/autumn-weather';
import { isStormy, type Air } from '../sky/air';
import type { GustKind } from '../sky/gusts';
import { chooseFrameRate } from '../sky/frame-rate';
import type { SeasonDefinition } from '../sky/season-sky';
import { isLeafMoving, type Leaf } from './leaves';

export const AUTUMN_DEFINITION: SeasonDefinition<AutumnWeather> = {
  skin: 'autumn',
  surfaces: { back: 'fx-back', far: 'fx-rain', front: 'fx-front', sharpest: 1.25 },
  target: getAutumnWeather,
  splash: { begins: { rain: 0.45, wind: 26 }, goal: { rain: 0.55, wind: 26 } },
  rightward: 0.7,
  stars: 70,
  clouds: {
    speed: [5, 13],
    carried: 0.06,
    fair: { top: 1.08, belly: 1, lights: 0.28 },
    dark: { top: 0.66, belly: 0.5, lights: 0.12 },
  },
  fallToken: '--rain',
  colours: { fall: '190, 204, 222', hi: '196, 194, 192', lo: '74, 74, 78' },
};

/** Returns how strong, how long and how frequent gusts of wind are in the current weather. */
export function getGustKind(air: Air<AutumnWeather>): GustKind {
  // Storms are tested first, so a stormy sky gets the shortest pause however little rain falls.
  // Rain of exactly 0.3 without a storm still counts as the quietest case, 24 to 55.
  const pause = isStormy(air) ? ([6, 13] as const) : air.cur.rain > 0.3 ? ([14, 26] as const) : ([24, 55] as const);
  return { lasts: [2.8, 4.5], peak: isStormy(air) ? [160, 300] : [90, 190], pause, swell: 1.2, ebb: 1.5 };
}

/**
 * The things that `getFrameRate` can't learn from the weather values in `air.cur`.
 */
interface OnScreen {
  leaves: readonly Leaf[];
  bolt: boolean;
  droplets: boolean;
}

export function getFrameRate(air: Air<AutumnWeather>, night: number, { leaves, bolt, droplets }: OnScreen): number {
  const { storm, rain, sun, cloud } = air.cur;
  // Droplets keep the 24 row in force after the rain itself has dropped to 0.03 or less. Leaves
  // appear in two rows: a single moving leaf asks for 30, while leaves that all lie still meet
  // only the last row, with 2.
  return chooseFrameRate(air, night, [
    [air.splash, 60],
    [bolt, 45, 60],
    [storm > 0.03, 30, 50],
    [rain > 0.5, 24, 50],
    [rain > 0.03 || droplets, 24, 45],
    [leaves.some(isLeafMoving), 30, 50],
    [sun > 0.03, night > 0.6 ? 6 : 15],
    [cloud > 0.03, 10],
    [leaves.length > 0, 2],
  ]);
}

export function getSkyFrameRate({ cur }: Air, night: number): number {
  // Sun counts only while `night` is below 0.6. With sun 0.5, cloud 0.2 and night 0.7 the result
  // is therefore 12, and without the cloud it is 6.
  return cur.sun > 0.03 && night < 0.6 ? 15 : cur.cloud > 0.03 ? 12 : 6;
}
