/** Draws the autumn theme: the sky behind the page, and leaves, rain and sunbeams in front of it. */
import type { Mood } from '../mood/moods';
import type { AutumnWeather } from '../mood/autumn-weather';
import { findEarliestMoment, isStormy } from '../sky/air';
import { rgba } from '../stage/canvas';
import type { ThemeClock } from '../sky/daytime';
import { stepWind, type Gusts } from '../sky/gusts';
import { SeasonSky } from '../sky/season-sky';
import { randomBetween } from '../stage/random';
import { browserClock } from '../stage/clock';
import type { MoodState, MoodPainter, Stage } from '../stage/painter';
import { drawLeaves } from './leaf-pictures';
import {
  addLeaves,
  type AutumnAir,
  blowLeavesAway,
  addFallingLeaves,
  isLeafMoving,
  stepLeaves,
  type Leaf,
} from './leaves';
import { getFlashBrightness, createBolt, stepLightning, type Lightning } from './lightning';
import { drawDroplets, drawRain, stepRain, type Rain } from './rain';
import { AUTUMN_DEFINITION, getFrameRate, getSkyFrameRate, getGustKind } from './season';
import { drawSky } from './sky';
import { drawBeams, createMotes, type Mote, stepMotes } from './sun';

type Box = [x: number, y: number, width: number, height: number];

function boxAround({ x, y, size }: Leaf): Box {
  const reach = 1.2 * size + 4;
  return [x - reach, y - reach, 2 * reach, 2 * reach];
}

export class AutumnPainter implements MoodPainter {
  private readonly weather: SeasonSky<AutumnWeather>;
  private readonly air: AutumnAir;
  private readonly falling: Leaf[] = [];
  /** The moment at which the next leaves fall; 0 when none is set. */
  private nextLeaf = 0;
  /**
   * The areas that the leaves covered when they were last drawn. Null if the front canvas also shows something else,
   * because then the whole canvas has to be cleared.
   */
  private leafBoxes: Box[] | null = null;
  private readonly rain: Rain = { far: [], near: [], droplets: [] };
  private readonly lightning: Lightning = { bolt: null, next: 0 };
  private readonly gusts: Gusts = { blowing: null, next: 0 };
  private readonly motes: Mote[];
  private readonly stats = { frames: 0, bolts: 0, kicks: 0, landed: 0 };

  constructor(
    stage: Stage,
    private readonly moodState: MoodState<{ leaves: boolean; weather: boolean; sens: string }>,
    private readonly hours: ThemeClock,
  ) {
    this.weather = new SeasonSky(AUTUMN_DEFINITION, stage, moodState, hours);
    this.air = Object.assign(this.weather.air, { goldPreview: false });
    this.motes = createMotes(this.air.random);
  }

  step(dt: number, now: number): void {
    const { air, falling, stats } = this;
    this.weather.look(now);
    this.weather.step(dt);
    if (stepWind(this.gusts, air, getGustKind(air), now) && !air.splash) {
      const torn = isStormy(air) ? randomBetween(air.random, 3, 6) : randomBetween(air.random, 2, 4);
      addLeaves(falling, air, Math.round(torn * Math.sqrt(air.animationFactor)));
    }
    if (stepLightning(this.lightning, air, now)) stats.bolts++;
    stats.landed += stepLeaves(falling, air, dt);
    this.nextLeaf = addFallingLeaves(falling, air, this.nextLeaf, now);
    stepRain(this.rain, air, dt);
    stepMotes(this.motes, air, dt);
    stats.frames++;
  }

  draw(now: number): void {
    const { air, weather, rain, motes } = this;
    const { day } = this.hours;
    const { bolt } = this.lightning;
    const often = bolt || weather.hurried ? 60 : getSkyFrameRate(air, day.night);
    weather.drawSky(now, often, (pen) => drawSky(pen, weather, day, { motes, bolt }, now));
    weather.drawFar(rain.far.length > 0, (pen) => drawRain(pen, rain.far, air.wind, weather.colours));
    this.drawFront(now, getFlashBrightness(bolt, now));
  }

  rate(): number {
    const { falling, lightning, rain } = this;
    const onScreen = { leaves: falling, bolt: lightning.bolt !== null, droplets: rain.droplets.length > 0 };
    // While the weather is still changing, the animation loop must go on even if there is nothing to draw yet.
    return getFrameRate(this.air, this.hours.day.night, onScreen) || (this.weather.settled ? 0 : 10);
  }

  /**
   * Returns when the next leaves or the next gust are due. If leaves are switched off, returns Infinity instead of
   * null, so that the animation loop still runs once a minute and notices that evening comes.
   */
  nextEvent(): number | null {
    return this.air.fallOn ? findEarliestMoment(this.nextLeaf, this.gusts.next) : Infinity;
  }

  resize(): void {
    this.weather.resize();
  }

  apply(): void {
    this.weather.apply(this.moodState.cfg().leaves);
  }

  show(): void {
    this.weather.show();
    this.air.goldPreview &&= this.moodState.mood === 'gold';
  }

  preview(mood: Mood, snap: boolean): void {
    if (snap) this.weather.snap();
    this.air.goldPreview = mood === 'gold';
    this.nextLeaf = 0;
    if (mood === 'storm') this.lightning.next = 0;
  }

  still(now: number): void {
    const { weather, rain } = this;
    weather.snap();
    weather.forget();
    weather.look(now);
    for (const flying of [this.falling, rain.far, rain.near, rain.droplets]) flying.length = 0;
    this.lightning.bolt = null;
    this.draw(now);
  }

  pointer(x: number, y: number): boolean {
    const kicked = blowLeavesAway(this.falling, this.air, x, y);
    if (kicked) this.stats.kicks++;
    return kicked;
  }

  splash(): void {
    this.weather.beginSplash();
    addLeaves(this.falling, this.air, 4, true);
    this.nextLeaf = browserClock.now() + 900;
  }

  splashEnd(): void {
    this.rain.near.splice(20);
    this.weather.show();
  }

  remove(): void {
    this.weather.remove();
  }

  state() {
    return {
      ...this.weather.state(),
      leaves: this.falling.length,
      resting: this.falling.filter(({ lying }) => lying).length,
      dropsB: this.rain.far.length,
      dropsF: this.rain.near.length,
      bolt: this.lightning.bolt !== null,
      stats: this.stats,
    };
  }

  ground() {
    return this.weather.ground();
  }

  forget(): void {
    this.weather.forget();
  }

  drop(count: number): void {
    addLeaves(this.falling, this.air, count);
  }

  leaves() {
    return this.falling.map(({ x, y, lying, rest }) => ({ x, y, state: Number(lying), rest }));
  }

  strike(): void {
    this.lightning.bolt = createBolt(this.air, browserClock.now());
    this.stats.bolts++;
  }

  /**
   * Draws the sunbeams, rain, leaves and flashes in front of the page. Clearing the whole canvas is slow, so if it
   * shows only leaves, only their areas are cleared. If none of these leaves moves, nothing is drawn.
   */
  private drawFront(now: number, flash: number): void {
    const { air, falling, rain, leafBoxes, weather } = this;
    const { front, pageColours: colours } = weather;
    const { day } = this.hours;
    const beams = air.splash ? 0 : air.cur.sun * (1 - day.night) * (1 - 0.5 * day.dusk);
    const onlyLeaves = beams <= 0.05 && !flash && rain.near.length + rain.droplets.length === 0;
    if (weather.frontIsStale || !leafBoxes) front.clear();
    else if (onlyLeaves && leafBoxes.length === falling.length && !falling.some(isLeafMoving)) return;
    else for (const box of leafBoxes) front.ctx.clearRect(...box);
    weather.frontIsStale = false;
    this.leafBoxes = onlyLeaves ? falling.map(boxAround) : null;

    if (beams > 0.05) drawBeams(front.ctx, air, colours.light, beams, now / 1000);
    drawRain(front.ctx, rain.near, air.wind, colours, air.splash ? 1.5 : 1);
    drawDroplets(front.ctx, rain.droplets, colours);
    drawLeaves(front.ctx, falling, air.splash ? 1 : 0.96);
    if (!flash) return;
    front.ctx.fillStyle = rgba('236, 232, 255', Math.min(0.32, 0.16 * flash * air.animationFactor));
    front.ctx.fillRect(0, 0, air.width, air.height);
  }
}
