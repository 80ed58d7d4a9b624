/**
 * What the painters of autumn and winter do alike: three surfaces, the air with its levels on their way to the mood's,
 * the page's outlines, the time of day, the clouds and the stars.
 */
import { QZ } from '../../foundation/qz';
import { arrived, blend } from '../stage/blend';
import type { Cue, Stage } from '../stage/painter';
import type { Air, Levels } from './air';
import { placed, type Pen } from './brush';
import type { Range } from '../stage/chance';
import { cloudPictures, drawClouds, type CloudPictures, type Tint } from './cloud-pictures';
import { driftClouds, makeClouds, type Cloud } from './clouds';
import { readColours, type Colours } from './colours';
import type { Hours } from './daytime';
import { makeStars } from './night';
import { measure } from './outlines';

export interface Season<Own extends Levels> {
  /** The names of the surfaces, and the most device pixels for a pixel of the front one. */
  surfaces: { back: string; far: string; front: string; sharpest: number };
  target(mood: string, change?: number | null, sens?: string): Own;
  /** The levels with which the splash begins, and those to which it goes on. */
  splash: { begins: Partial<Own>; goal: Partial<Own> };
  /** The chance that the wind blows to the right. */
  rightward: number;
  stars: number;
  clouds: { speed: Range; carried: number; fair: Tint; dark: Tint };
  /** The token of what falls, and the colours for a sheet that names none. */
  fallToken: string;
  colours: Omit<Colours, 'light'>;
}

const MEASURE_MS = 1000;
const LOOK_AT_CLOCK_MS = 60_000;
/** A redraw of the sky that comes so little before its time is done. */
const TOLERANCE_MS = 4;

export function createWeather<Own extends Levels>(
  season: Season<Own>,
  stage: Stage,
  cue: Cue<{ weather: boolean; sens: string }>,
  hours: Hours,
) {
  const { surfaces } = season;
  const back = stage.surface(surfaces.back, 1.25);
  const far = stage.surface(surfaces.far, 1);
  const front = stage.surface(surfaces.front, surfaces.sharpest, 'front');
  const air: Air<Own> = {
    ...measure(),
    random: Math.random,
    cur: season.target('clouds'),
    mood: cue.mood,
    pw: cue.power,
    splash: false,
    weatherOn: true,
    fallOn: true,
    dir: Math.random() < season.rightward ? 1 : -1,
    wind: 0,
    gust: 0,
  };
  let goal = season.target('clouds');
  let clouds: Cloud[] = [];
  let cloudsFor = 0;
  let pictures: CloudPictures | undefined;
  let [measuredAt, timedAt, skyDrawnAt] = [-Infinity, -Infinity, -Infinity];
  let farIsEmpty = true;

  function readDaytime(): void {
    const before = hours.day.name;
    hours.day = hours.at();
    stage.mark({ 'data-daytime': hours.day.name, '--night': hours.day.night.toFixed(2) });
    if (hours.day.name !== before) QZ.emit('weather');
  }

  const weather = {
    air,
    front,
    stars: makeStars(air.random, season.stars),
    colours: readColours(season.fallToken, season.colours),
    /** The front surface must be drawn whole, though nothing on it moves. */
    frontIsStale: true,
    /** The levels are on their way in a hurry. */
    hurried: (): boolean => air.splash || cue.fast,

    /** The page, the clock and the sky are looked at anew in the next frame. */
    forget(): void {
      measuredAt = timedAt = skyDrawnAt = -Infinity;
    },

    resize(): void {
      if (stage.width !== cloudsFor) clouds = makeClouds(air.random, (cloudsFor = stage.width), season.clouds.speed);
      weather.frontIsStale = true;
      weather.forget();
    },

    apply(fallOn: boolean): void {
      Object.assign(air, { fallOn, pw: cue.power, weatherOn: cue.cfg().weather });
      const colours = readColours(season.fallToken, season.colours);
      if (JSON.stringify(colours) !== JSON.stringify(weather.colours)) pictures = undefined;
      weather.colours = colours;
      weather.resize();
    },

    /** Takes the mood's levels as the goal. */
    show(): void {
      const splash = stage.splash !== null;
      if (splash !== air.splash) weather.resize();
      Object.assign(air, { splash, mood: cue.mood });
      front.canvas.classList.toggle('over-splash', splash);
      goal = season.target(air.weatherOn && !splash ? cue.mood : 'none', cue.change, cue.cfg().sens);
      if (splash) Object.assign(goal, season.splash.goal);
    },

    beginSplash(): void {
      weather.show();
      Object.assign(air.cur, { cloud: 0, sun: 0, storm: 0 }, season.splash.begins);
    },

    settled: (): boolean => arrived(air.cur, goal),

    /** The levels take their goal at once. */
    snap: (): void => void Object.assign(air.cur, goal),

    /** Answers whether the page was measured. */
    look(now: number): boolean {
      if (now - timedAt >= LOOK_AT_CLOCK_MS) {
        timedAt = now;
        readDaytime();
      }
      if (now - measuredAt < MEASURE_MS) return false;
      measuredAt = now;
      Object.assign(air, measure());
      return true;
    },

    step(dt: number): void {
      blend(air.cur, goal, dt * (weather.hurried() ? 2.2 : 0.7));
      driftClouds(clouds, air, season.clouds.carried, dt);
    },

    /** The sky is soft and slow, so it has a `rate` of its own. The splash hides it. */
    drawSky(now: number, rate: number, paint: (pen: Pen) => void): void {
      if (now - skyDrawnAt < 1000 / rate - TOLERANCE_MS) return;
      skyDrawnAt = air.splash ? Infinity : now;
      back.clear();
      if (!air.splash) placed(back.ctx, 0, air.top, 0, () => paint(back.ctx));
    },

    drawClouds(pen: Pen, flash = 0): void {
      if (air.cur.cloud <= 0.02) return;
      pictures ??= cloudPictures(air.random, weather.colours, season.clouds.fair, season.clouds.dark);
      drawClouds(pen, clouds, pictures, air, weather.colours.light, flash);
    },

    /** An empty surface is left alone. */
    drawFar(any: boolean, paint: (pen: Pen) => void): void {
      if (!farIsEmpty) far.clear();
      farIsEmpty = !any || air.splash;
      if (!farIsEmpty) paint(far.ctx);
    },

    ground: () => ({ y: air.ground, x0: air.gx0, x1: air.gx1 }),
    state: () => ({ cur: air.cur, clouds: clouds.length, splash: air.splash, day: hours.day }),
  };
  return weather;
}

export type Weather<Own extends Levels> = ReturnType<typeof createWeather<Own>>;
