/** Plays the winter: the sky and the far snow behind the page; flakes, the garland and Santa over it. */
import { earliest } from '../sky/air';
import { rgba, WHITE, type Picture } from '../sky/brush';
import { between } from '../stage/chance';
import type { Hours } from '../sky/daytime';
import { createWeather } from '../sky/weather';
import { clock } from '../stage/clock';
import type { Cue, MoodPainter, Stage } from '../stage/painter';
import { createDecorations } from './decorations/decorations';
import { frostVars } from './decorations/frost';
import { drawGlints, makeGlints } from './lights';
import { frameRate, skyRate, WINTER } from './season';
import { loadSheet, pieces, sheetLoaded } from './sheet';
import { drawSky } from './sky';
import { drawGifts } from './sleigh/draw';
import type { Gift } from './sleigh/flight';
import { createSanta } from './sleigh/santa';
import { drawnCrystals, softFlake } from './snow/crystals';
import { drawFlakes } from './snow/draw-flakes';
import { drawDots, drawStreaks, streaking } from './snow/far-snow';
import { addFlakes, flakeMoving, meltNearest } from './snow/flakes';
import { newSnow, stepSnow, whiteLevel } from './snow/snowfall';
import { drawParticles, steam } from './snow/sparks';

type Settings = Record<'snow' | 'weather' | 'garland' | 'guests', boolean> & { sens: string };

const STATES = ['falling', 'lying', 'melting'] as const;

export function paint(stage: Stage, cue: Cue<Settings>, hours: Hours) {
  const weather = createWeather(WINTER, stage, cue, hours);
  const { air, front } = weather;
  const stats = { frames: 0, melted: 0, landed: 0, santas: 0, gifts: 0, whiteouts: 0 };
  const snow = newSnow(stats);
  const { flakes, dots, puffs, sparks } = snow;
  const gifts: Gift[] = [];
  const santa = createSanta(air, { gifts, sparks }, stats);
  const decorations = createDecorations(stage, air);
  const glints = makeGlints(air.random);
  let soft: Picture | undefined;
  let crystals: Picture[] | undefined;
  let guests = true;
  loadSheet();

  const lively = (): boolean => santa.flying() || gifts.length + sparks.length + puffs.length > 0;
  const count = (state: (typeof STATES)[number]): number => flakes.filter((flake) => flake.state === state).length;

  function step(dt: number, now: number): void {
    if (weather.look(now)) decorations.place();
    weather.step(dt);
    stepSnow(snow, air, dt, now);
    santa.step(dt, now, guests);
    for (const glint of glints) glint.phase += glint.rate * dt;
    stats.frames++;
  }

  function drawFront(now: number, white: number): void {
    const { colours } = weather;
    const { light } = colours;
    const pen = front.ctx;
    const dust = air.splash ? 0 : air.cur.glint * (1 - 0.8 * air.cur.cloud);
    const moves = air.splash || streaking(air) || dust > 0.05 || white > 0.02 || lively() || flakes.some(flakeMoving);
    // What lies still stays as it is drawn; what moved is wiped by one frame more.
    if (!moves && !weather.frontIsStale) return;
    weather.frontIsStale = moves;
    front.clear();
    if (air.splash) drawDots(pen, dots, air, colours);
    else if (streaking(air)) drawStreaks(pen, dots, air, colours);
    if (dust > 0.05) drawGlints(pen, glints, air, light, dust);
    santa.draw(pen, hours.day.night, now);
    if (flakes.length > 0) {
      soft ??= softFlake(light);
      drawFlakes(pen, flakes, { soft, crystals: pieces('flake') ?? (crystals ??= drawnCrystals(light)) }, light);
    }
    drawParticles(pen, snow, light);
    drawGifts(pen, gifts);
    if (white <= 0.02) return;
    pen.fillStyle = light ? rgba(WHITE, 0.5 * white) : rgba('225, 236, 250', 0.32 * white * Math.min(1.2, air.pw));
    pen.fillRect(0, 0, air.width, air.height);
  }

  function draw(now: number): void {
    const rate = weather.hurried() ? 50 : skyRate(air, hours.day.night);
    weather.drawSky(now, rate, (pen) => drawSky(pen, weather, hours.day, now));
    weather.drawFar(dots.length > 0, (pen) => drawDots(pen, dots, air, weather.colours));
    drawFront(now, whiteLevel(snow, now));
  }

  function show(): void {
    weather.show();
    decorations.show(cue.cfg().garland);
    if (cue.mood !== 'gold') santa.next = 0;
    else santa.next ||= clock.now() + between(air.random, 5000, 9000);
  }

  function meltAt(x: number, y: number): boolean {
    const flake = meltNearest(flakes, x, y);
    if (!flake) return false;
    steam(snow, air.random, flake.x, flake.y);
    stats.melted++;
    return true;
  }

  const painter = {
    step,
    draw,
    show,
    rate: () => frameRate(air, hours.day.night, { flakes, farSnow: dots.length > 0, lively: lively() }),
    nextEvent: () => earliest(snow.nextFall, snow.gusts.next, santa.next),
    resize: weather.resize,
    pointer: (x, y) => santa.tap(x, y, clock.now()) || meltAt(x, y),

    apply(): void {
      weather.apply(cue.cfg().snow);
      guests = cue.cfg().guests;
      soft = crystals = undefined;
    },

    preview(mood, snap): void {
      if (snap) weather.snap();
      snow.nextFall = 0;
      if (mood === 'gold') santa.next = clock.now() + 1200;
    },

    still(now): void {
      weather.snap();
      weather.resize();
      weather.look(now);
      decorations.place();
      for (const flying of [flakes, dots, puffs, sparks, gifts]) flying.length = 0;
      snow.gusts.blowing = null;
      santa.vanish();
      draw(now);
    },

    splash(): void {
      weather.beginSplash();
      show();
      addFlakes(flakes, air, 14, true);
      snow.nextFall = clock.now() + 300;
    },

    splashEnd(): void {
      flakes.splice(10);
      show();
    },

    state: () => ({
      ...weather.state(),
      ...decorations.state(),
      flakes: flakes.length,
      falling: count('falling'),
      resting: count('lying'),
      melting: count('melting'),
      dots: dots.length,
      santa: santa.flying(),
      stats,
    }),
  } satisfies MoodPainter;

  return {
    ...painter,
    ground: weather.ground,
    forget: weather.forget,
    meltAt,
    sheetLoaded,
    frostVars,
    drop: (many: number): void => addFlakes(flakes, air, many, true),
    flakes: () => flakes.map(({ x, y, size, state }) => ({ x, y, size, state: STATES.indexOf(state) })),
    santa(): boolean {
      if (!stage.reduced) santa.setOff(clock.now());
      return !stage.reduced;
    },
  };
}
