/**
 * All the snow in the window: large flakes, distant snow, the steam and sparks of melting flakes, and the gusts of
 * wind.
 */
import { stormy } from '../../sky/air';
import { between } from '../../stage/chance';
import { blow, envelope, type Gusts } from '../../sky/gusts';
import { temper } from '../season';
import { stepDots, type Dot } from './far-snow';
import { addFlakes, snowfall, stepFlakes, type Flake, type WinterAir } from './flakes';
import { stepParticles, type Particles } from './sparks';

export interface Snow extends Particles {
  flakes: Flake[];
  dots: Dot[];
  gusts: Gusts;
  /** How white the current gust makes the window, from 0 to 1. */
  white: number;
  /** The moment at which the next flakes fall; 0 when none is set. */
  nextFall: number;
  stats: { landed: number; whiteouts: number };
}

export function newSnow(stats: Snow['stats']): Snow {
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
  snow.white = stormy(air) && air.weatherOn ? between(air.random, 0.55, 1) : 0;
  if (snow.white) snow.stats.whiteouts++;
  const brought = stormy(air) ? between(air.random, 5, 9) : between(air.random, 2, 4);
  if (!air.splash) addFlakes(snow.flakes, air, Math.round(brought * Math.sqrt(air.pw)));
}

export function stepSnow(snow: Snow, air: WinterAir, dt: number, now: number): void {
  if (blow(snow.gusts, air, temper(air), now)) gustBegins(snow, air);
  snow.stats.landed += stepFlakes(snow.flakes, air, dt);
  snow.nextFall = snowfall(snow.flakes, air, snow.nextFall, now);
  stepDots(snow.dots, air, dt);
  stepParticles(snow, dt);
}

export const whiteLevel = ({ gusts, white }: Snow, now: number): number =>
  gusts.blowing ? white * envelope(gusts.blowing, now, 0.8, 1.2) : 0;
