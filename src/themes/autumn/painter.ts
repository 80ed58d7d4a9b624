/** Plays the autumn: the sky behind the page, and leaves, rain and sunbeams over it. */
import { earliest, stormy } from '../sky/air';
import { rgba } from '../sky/brush';
import { between } from '../stage/chance';
import type { Hours } from '../sky/daytime';
import { blow, type Gusts } from '../sky/gusts';
import { createWeather } from '../sky/weather';
import { clock } from '../stage/clock';
import type { Cue, MoodPainter, Stage } from '../stage/painter';
import { drawLeaves } from './leaf-pictures';
import { addLeaves, kickLeaves, leafFall, leafMoving, stepLeaves, type Leaf } from './leaves';
import { flashLevel, newBolt, stepLightning, type Lightning } from './lightning';
import { drawDroplets, drawRain, stepRain, type Rain } from './rain';
import { AUTUMN, frameRate, skyRate, temper } from './season';
import { drawSky } from './sky';
import { drawBeams, makeMotes, stepMotes } from './sun';

type Box = [x: number, y: number, width: number, height: number];

function boxAround({ x, y, size }: Leaf): Box {
  const reach = 1.2 * size + 4;
  return [x - reach, y - reach, 2 * reach, 2 * reach];
}

export function paint(stage: Stage, cue: Cue<{ leaves: boolean; weather: boolean; sens: string }>, hours: Hours) {
  const weather = createWeather(AUTUMN, stage, cue, hours);
  const air = Object.assign(weather.air, { goldPreview: false });
  const leaves: Leaf[] = [];
  const rain: Rain = { far: [], near: [], droplets: [] };
  const lightning: Lightning = { bolt: null, next: 0 };
  const gusts: Gusts = { blowing: null, next: 0 };
  const motes = makeMotes(air.random);
  const stats = { frames: 0, bolts: 0, kicks: 0, landed: 0 };
  let nextLeaf = 0;
  /** Where the leaves were last drawn, if there was nothing else on the front. */
  let leafBoxes: Box[] | null = null;

  function step(dt: number, now: number): void {
    weather.look(now);
    weather.step(dt);
    if (blow(gusts, air, temper(air), now) && !air.splash) {
      const torn = stormy(air) ? between(air.random, 3, 6) : between(air.random, 2, 4);
      addLeaves(leaves, air, Math.round(torn * Math.sqrt(air.pw)));
    }
    if (stepLightning(lightning, air, now)) stats.bolts++;
    stats.landed += stepLeaves(leaves, air, dt);
    nextLeaf = leafFall(leaves, air, nextLeaf, now);
    stepRain(rain, air, dt);
    stepMotes(motes, air, dt);
    stats.frames++;
  }

  /** Clearing the whole surface is the costly part: leaves alone are wiped where they were, lying ones not at all. */
  function drawFront(now: number, flash: number): void {
    const { front, colours } = weather;
    const beams = air.splash ? 0 : air.cur.sun * (1 - hours.day.night) * (1 - 0.5 * hours.day.dusk);
    const onlyLeaves = beams <= 0.05 && !flash && rain.near.length + rain.droplets.length === 0;
    if (weather.frontIsStale || !leafBoxes) front.clear();
    else if (onlyLeaves && leafBoxes.length === leaves.length && !leaves.some(leafMoving)) return;
    else for (const box of leafBoxes) front.ctx.clearRect(...box);
    weather.frontIsStale = false;
    leafBoxes = onlyLeaves ? leaves.map(boxAround) : null;

    if (beams > 0.05) drawBeams(front.ctx, air, colours.light, beams, now / 1000);
    drawRain(front.ctx, rain.near, air.wind, colours, air.splash ? 1.5 : 1);
    drawDroplets(front.ctx, rain.droplets, colours);
    drawLeaves(front.ctx, leaves, air.splash ? 1 : 0.96);
    if (!flash) return;
    front.ctx.fillStyle = rgba('236, 232, 255', Math.min(0.32, 0.16 * flash * air.pw));
    front.ctx.fillRect(0, 0, air.width, air.height);
  }

  function draw(now: number): void {
    const { bolt } = lightning;
    const often = bolt || weather.hurried() ? 60 : skyRate(air, hours.day.night);
    weather.drawSky(now, often, (pen) => drawSky(pen, weather, hours.day, { motes, bolt }, now));
    weather.drawFar(rain.far.length > 0, (pen) => drawRain(pen, rain.far, air.wind, weather.colours));
    drawFront(now, flashLevel(bolt, now));
  }

  function rate(): number {
    const onScreen = { leaves, bolt: lightning.bolt !== null, droplets: rain.droplets.length > 0 };
    // An empty sky that is clouding over has nothing to show yet, and mustn't fall asleep.
    return frameRate(air, hours.day.night, onScreen) || (weather.settled() ? 0 : 10);
  }

  const painter = {
    step,
    draw,
    rate,
    // Without leaves it still wakes, to see the evening come.
    nextEvent: () => (air.fallOn ? earliest(nextLeaf, gusts.next) : Infinity),
    resize: weather.resize,
    apply: () => weather.apply(cue.cfg().leaves),

    show(): void {
      weather.show();
      air.goldPreview &&= cue.mood === 'gold';
    },

    preview(mood, snap): void {
      if (snap) weather.snap();
      air.goldPreview = mood === 'gold';
      nextLeaf = 0;
      if (mood === 'storm') lightning.next = 0;
    },

    still(now): void {
      weather.snap();
      weather.forget();
      weather.look(now);
      for (const flying of [leaves, rain.far, rain.near, rain.droplets]) flying.length = 0;
      lightning.bolt = null;
      draw(now);
    },

    pointer(x, y): boolean {
      const kicked = kickLeaves(leaves, air, x, y);
      if (kicked) stats.kicks++;
      return kicked;
    },

    splash(): void {
      weather.beginSplash();
      addLeaves(leaves, air, 4, true);
      nextLeaf = clock.now() + 900;
    },

    splashEnd(): void {
      rain.near.splice(20);
      weather.show();
    },

    state: () => ({
      ...weather.state(),
      leaves: leaves.length,
      resting: leaves.filter(({ lying }) => lying).length,
      dropsB: rain.far.length,
      dropsF: rain.near.length,
      bolt: lightning.bolt !== null,
      stats,
    }),
  } satisfies MoodPainter;

  return {
    ...painter,
    ground: weather.ground,
    forget: weather.forget,
    drop: (count: number): void => addLeaves(leaves, air, count),
    leaves: () => leaves.map(({ x, y, lying, rest }) => ({ x, y, state: Number(lying), rest })),
    strike(): void {
      lightning.bolt = newBolt(air, clock.now());
      stats.bolts++;
    },
  };
}
