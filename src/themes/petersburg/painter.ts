/** Draws the Petersburg theme: the prepared picture of the city, and what moves in it at this hour and mood. */
import { T } from '../../foundation/i18n';
import { toast, showStatusToast } from '../../foundation/ui/toasts';
import type { Mood } from '../mood/moods';
import { followHero } from '../scene/hero';
import { createOpenText } from '../scene/open-text';
import { arrived, blend } from '../stage/blend';
import { clock } from '../stage/clock';
import type { Cue, MoodPainter, Stage } from '../stage/painter';
import type { Surface } from '../stage/surfaces';
import { createComposer, viewsOf } from './frame';
import { type Levels, target } from './levels';
import { type Custom, customsDue } from './life/customs';
import { cityFrameRate } from './life/frame-rate';
import { stepWorld } from './life/step';
import { calm, createWorld, fireGun, launchShip, type Place, salvo, sendGull, type World } from './life/world';
import { linesOf, type Order, orderOf } from './order';
import type { Camera } from './pictured/fit';
import type { Wall } from './pictures';
import { createSplash } from './splash/splash';
import { preload } from './supply';
import type { CityTime } from './time';
import { avenueReport } from './traffic/report';
import { clearForeground, createRoads, type Roads, stepAvenue, stepStreet } from './traffic/roads';
import { createWallpaper, SHARPEST } from './wallpaper';

/** What the painter needs to know from the theme's module. */
export interface Outlook {
  /** The wallpaper of the current page. */
  wall(): Wall;
  time(): CityTime;
  /** Whether the page leaves a large part of the window to the city. */
  openSky(): boolean;
  /** Whether the time of day follows the clock instead of being fixed by the user. */
  byTheClock(): boolean;
}

/** From this window width on, the panes of a page stand side by side below its title. */
const WIDE = 980;
const PRELOAD_AFTER_MS = 2500;
const READ_TEXT_MS = 1500;
/**
 * The longest time without a new frame, after which the sun has moved visibly; `STILL_MS` is the same with animation
 * off.
 */
const NAP_MS = 30_000;
const STILL_MS = 120_000;

/**
 * When each tradition was last kept. The map is outside the class, so that the gun doesn't fire again when the user
 * switches themes.
 */
const customsKept = new Map<Custom, number>();

export class PetersburgPainter implements MoodPainter {
  readonly longestStep = 0.1;
  private readonly world: World = createWorld(Math.random);
  private readonly roads: Roads = createRoads(Math.random);
  private readonly screen: Surface;
  private readonly wallpaper: ReturnType<typeof createWallpaper>;
  private readonly compose: ReturnType<typeof createComposer>;
  private readonly openText: ReturnType<typeof createOpenText>;
  private readonly hero: ReturnType<typeof followHero>;
  private targets: Levels = target('clouds');
  private bakes = 0;
  /** When the background of the page's text is measured next. */
  private readAt = 0;
  private header = { top: 0, head: 0 };
  private opening: ReturnType<typeof createSplash> | undefined;
  /** The progress of the splash screen, from 0 to 1. */
  private progress = 0;
  private gone = false;
  private cancelPreload: (() => void) | undefined;
  private cancelStill: (() => void) | undefined;

  constructor(
    private readonly stage: Stage,
    private readonly cue: Cue<{ mood: boolean; graffiti: boolean; sens: string }>,
    private readonly outlook: Outlook,
  ) {
    this.screen = stage.surface('spb-back', SHARPEST);
    this.screen.canvas.id = 'spb-back';
    this.wallpaper = createWallpaper(stage, this.screen);
    this.compose = createComposer(this.world, this.roads, stage.kick);
    this.openText = createOpenText(stage);
    this.hero = followHero(() => {
      this.hurry();
      stage.kick();
    });
    stage.loop(
      {
        rate: () => (this.opening ? 60 : 0),
        step() {},
        draw: (now) => this.opening?.draw(this.progress, now),
      },
      { key: 'spb-splash', scrollCap: 60 },
    );
  }

  step(dt: number, now: number): void {
    const { world, roads, outlook } = this;
    blend(world.cur, this.targets, dt * (this.cue.fast ? 2.2 : 0.6));
    const time = outlook.time();
    if (this.wallpaper.check(this.order(time), now)) {
      this.bakes++;
      this.readAt = 0;
    }
    for (const custom of customsDue(customsKept, time, outlook.byTheClock())) this.keepCustom(custom);
    const here = this.place();
    stepWorld(world, here, time, dt, now);
    const { cam } = this;
    if (cam && here.wall === 'nevsky') stepAvenue(roads, { cam, height: here.height }, here.power, dt);
    if (cam && here.wall === 'yard') stepStreet(roads, here.power, dt);
  }

  draw(now: number): void {
    const { wallpaper, world } = this;
    const scene = wallpaper.scene();
    if (!scene) return;
    this.compose({ pen: this.screen.ctx, scene, cur: world.cur, t: now / 1000 }, this.power > 0);
    wallpaper.drawFade(now);
    if (now < this.readAt) return;
    this.readAt = now + READ_TEXT_MS;
    this.openText.read(String(this.bakes), viewsOf(scene));
  }

  rate(): number {
    const { world, wallpaper } = this;
    const { pictured, lit = 0 } = wallpaper.scene() ?? {};
    const stirring = {
      fading: wallpaper.fading(),
      turning: !arrived(world.cur, this.targets),
      canal: Boolean(pictured?.canal),
      lit,
    };
    return this.opening ? 0 : cityFrameRate(world, this.place(), stirring);
  }

  nextEvent(): number {
    return Math.min(clock.now() + NAP_MS, this.world.next.gull ?? Infinity, this.wallpaper.oven.dueAt() ?? Infinity);
  }

  still(now: number): void {
    const { world, stage, roads } = this;
    Object.assign(world.cur, this.targets);
    world.bridge = null;
    this.hurry();
    this.step(0, now);
    calm(world);
    const { cam } = this;
    if (cam) clearForeground(roads, { cam, height: stage.height });
    this.draw(now);
    this.opening?.draw(1);
    this.cancelStill?.();
    this.cancelStill = stage.later(stage.kick, STILL_MS);
  }

  resize(): void {
    this.world.clouds = [];
    this.hurry();
  }

  apply(): void {
    this.hurry();
    this.cancelPreload?.();
    this.cancelPreload = this.stage.later(() => void preload(this.order(), () => !this.gone), PRELOAD_AFTER_MS);
  }

  show(): void {
    const { cue: moodState, world } = this;
    const { mood, sens } = moodState.cfg();
    this.targets = target(mood ? moodState.mood : null, moodState.change, sens);
    // The first scene already has the mood's weather, so that only the pictures of that weather are loaded.
    if (!this.wallpaper.scene() || this.opening) Object.assign(world.cur, this.targets);
    if (this.targets.gold && clock.now() >= world.next.ship) launchShip(world, this.place());
  }

  preview(mood: Mood, snap: boolean): void {
    const { world } = this;
    if (mood === 'gold') Object.assign(world, { ship: null, next: { ...world.next, salvo: null, ship: 0 } });
    if (snap) Object.assign(world.cur, this.targets);
    this.hurry();
  }

  splash(host: HTMLElement): void {
    if (!host.classList.contains('hide')) this.opening ??= createSplash(host, this.stage.kick);
  }

  splashProgress(share: number): void {
    this.progress = share;
  }

  splashEnd(): void {
    this.opening?.remove();
    this.opening = undefined;
  }

  remove(): void {
    this.gone = true;
    this.wallpaper.remove();
    this.opening?.remove();
    this.hero.stop();
  }

  state() {
    const { cur, gulls, drops, sparks, ship, stats, bridge } = this.world;
    const { pictured, drawn } = this.wallpaper.scene() ?? {};
    return {
      cur,
      bridge,
      stats: { ...stats, bakes: this.bakes },
      sceneKey: this.wallpaper.oven.key(),
      ship: ship !== null,
      gulls: gulls.length,
      drops: drops.length,
      sparks: sparks.length,
      d3: Boolean(pictured),
      drawn: Boolean(drawn),
      leaves: Boolean(pictured?.leaves),
      cars: this.roads.avenue.length,
      yardCars: this.roads.street.length,
    };
  }

  /** Has a change that the user has just made shown at once. */
  hurry(): void {
    this.wallpaper.oven.hurry();
    this.readAt = 0;
    const { top = 0, bottom = 0 } = document.querySelector('.topbar')?.getBoundingClientRect() ?? {};
    // Without a height the header is hidden by a tab with a chart.
    if (bottom > top) this.header = { top: Math.round(top), head: Math.round(bottom) };
  }

  gull(): void {
    sendGull(this.world, this.place());
  }

  burst(): void {
    salvo(this.world, this.place());
  }

  cannon(): void {
    fireGun(this.world, this.place());
  }

  ready(): boolean {
    return this.wallpaper.ready(this.order());
  }

  avenue() {
    return avenueReport(this.roads, this.wallpaper.scene());
  }

  street() {
    return this.roads.street;
  }

  private get power(): number {
    return this.stage.reduced ? 0 : this.cue.power;
  }

  private get cam(): Camera | undefined {
    return this.wallpaper.scene()?.pictured?.cam;
  }

  private place(): Place {
    const { width, height } = this.stage;
    const { wall = this.outlook.wall(), horizon = 0.6 * height } = this.wallpaper.scene() ?? {};
    return { wall, width, height, horizon, power: this.power };
  }

  private order(time = this.outlook.time()): Order {
    const { width, height, light } = this.stage;
    const wall = this.outlook.wall();
    const own = {
      graffiti: wall === 'yard' && this.cue.cfg().graffiti,
      ripples: this.power >= 1.5,
      small: false,
      ...this.header,
      covered: width >= WIDE && !this.outlook.openSky(),
    };
    const lines = linesOf(height, this.hero.bottom());
    return orderOf({ ...own, wall, width, height, light, lines }, time, this.world.cur);
  }

  private keepCustom(custom: Custom): void {
    if (custom === 'noon') {
      this.cannon();
      return showStatusToast(T('Полдень: выстрел пушки с Нарышкина бастиона'), 'ok', 3200);
    }
    for (let count = 0; count < 3; count++) this.burst();
    toast(T('С днём рождения, Петербург!'), 'ok', 3600);
  }
}
