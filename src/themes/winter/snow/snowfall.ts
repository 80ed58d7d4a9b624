/**
 * All the snow in the window: large flakes, distant snow, the steam and sparks of melting flakes, and the gusts of
 * wind.
 */
import { isStormy } from '../../sky/air';
import { randomBetween } from '../../stage/random';
import { stepWind, getGustStrength, type Gusts } from '../../sky/gusts';
import { getGustKind } from '../season';
import { stepDots, type SnowDot } from './far-snow';
import { addFlakes, addFallingFlakes, stepFlakes, type Flake, type WinterAir } from './flakes';
import { stepParticles, type Particles } from './sparks';

export interface Snow extends Particles {
  flakes: Flake[];
  dots: SnowDot[];
  gusts: Gusts;
  /** How white the current gust makes the window at its strongest, from 0 to 1. */
  white: number;
  /** The moment at which the next flakes fall; 0 when none is set. */
  nextFall: number;
  stats: { landed: number; whiteouts: number };
}

export function createSnow(stats: Snow['stats']): Snow {
  return {
    flakes: [],
    dots: [],
    puffs: [],
    sparks: [],
    gusts: { blowing: null, next: 0 },
    white: 0,
    nextFall: 0,
    stats,
  };
}

function gustBegins(snow: Snow, air: WinterAir): void {
  snow.white = isStormy(air) && air.weatherOn ? randomBetween(air.random, 0.55, 1) : 0;
  if (snow.white) snow.stats.whiteouts++;
  const brought = isStormy(air) ? randomBetween(air.random, 5, 9) : randomBetween(air.random, 2, 4);
  if (!air.splash) addFlakes(snow.flakes, air, Math.round(brought * Math.sqrt(air.animationFactor)));
}

export function stepSnow(snow: Snow, air: WinterAir, dt: number, now: number): void {
  if (stepWind(snow.gusts, air, getGustKind(air), now)) gustBegins(snow, air);
  snow.stats.landed += stepFlakes(snow.flakes, air, dt);
  snow.nextFall = addFallingFlakes(snow.flakes, air, snow.nextFall, now);
  stepDots(snow.dots, air, dt);
  stepParticles(snow, dt);
}

export const getWhiteness = ({ gusts, white }: Snow, now: number): number =>
  gusts.blowing ? white * getGustStrength(gusts.blowing, now, 0.8, 1.2) : 0;
