/** Draws the Petersburg theme: the prepared picture of the city, and what moves in it at this hour and mood. */
import { T } from '../../foundation/i18n';
import { toast, showStatusToast } from '../../foundation/ui/toasts';
import type { Mood } from '../mood/moods';
import { followFirstCard } from '../scene/first-card';
import { createBackdropText } from '../scene/backdrop-text';
import { hasReachedTargets, moveTowardTargets } from '../stage/blend';
import { browserClock } from '../stage/clock';
import type { MoodState, MoodPainter, Stage } from '../stage/painter';
import type { Surface } from '../stage/surfaces';
import { createFramePainter, listSceneViews } from './frame';
import { type CityWeather, getCityWeather } from './city-weather';
import { type CityTradition, takeDueTraditions } from './life/traditions';
import { getCityFrameRate } from './life/frame-rate';
import { stepCityLife } from './life/step';
import {
  removeMovingThings,
  createCityLife,
  fireGun,
  launchShip,
  type CityPlace,
  launchFireworks,
  sendGull,
  type CityLife,
} from './life/world';
import { getHorizonLines, type SceneData, createSceneData } from './scene-data';
import type { CityCamera } from './pictured/fit';
import type { Wall } from './pictures';
import { createSplash } from './splash/splash';
import { preloadPictures } from './picture-supply';
import type { CityTime } from './time';
import { reportAvenueTraffic } from './traffic/report';
import { clearForeground, createRoads, type Roads, stepAvenue, stepStreet } from './traffic/roads';
import { createWallpaper, SHARPEST } from './wallpaper';

/** Functions that tell the painter the current wallpaper, the time and how the page is laid out. */
export interface CityOptions {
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
 * The longest time between two frames, so that the light follows the sun. `STILL_MS` is the same with animation off.
 */
const NAP_MS = 30_000;
const STILL_MS = 120_000;

/**
 * The date on which each tradition, such as the noon gun, last took place. The map is outside the class, so that the
 * gun doesn't fire again when the user switches themes.
 */
const customsKept = new Map<CityTradition, number>();

export class PetersburgPainter implements MoodPainter {
  readonly longestStep = 0.1;
  private readonly world: CityLife = createCityLife(Math.random);
  private readonly roads: Roads = createRoads(Math.random);
  private readonly screen: Surface;
  private readonly wallpaper: ReturnType<typeof createWallpaper>;
  private readonly compose: ReturnType<typeof createFramePainter>;
  private readonly openText: ReturnType<typeof createBackdropText>;
  private readonly hero: ReturnType<typeof followFirstCard>;
  private targets: CityWeather = getCityWeather('clouds');
  private bakes = 0;
  /** When the scene's brightness behind the page's text is measured next, to keep the text readable. */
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
    private readonly moodState: MoodState<{ mood: boolean; graffiti: boolean; sens: string }>,
    private readonly cityOptions: CityOptions,
  ) {
    this.screen = stage.surface('spb-back', SHARPEST);
    this.screen.canvas.id = 'spb-back';
    this.wallpaper = createWallpaper(stage, this.screen);
    this.compose = createFramePainter(this.world, this.roads, stage.kick);
    this.openText = createBackdropText(stage);
    this.hero = followFirstCard(() => {
      this.hurry();
      stage.kick();
    });
    stage.loop(
      {
        rate: () => (this.opening ? 60 : 0),
        step() {},
        draw: (now) => this.opening?.draw(this.progress, now),
      },
      { key: 'spb-splash', maxRateWhileScrolling: 60 },
    );
  }

  step(dt: number, now: number): void {
    const { world, roads, cityOptions: outlook } = this;
    moveTowardTargets(world.cur, this.targets, dt * (this.moodState.fast ? 2.2 : 0.6));
    const time = outlook.time();
    if (this.wallpaper.check(this.order(time), now)) {
      this.bakes++;
      this.readAt = 0;
    }
    for (const custom of takeDueTraditions(customsKept, time, outlook.byTheClock())) this.keepCustom(custom);
    const here = this.place();
    stepCityLife(world, here, time, dt, now);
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
    this.openText.read(String(this.bakes), listSceneViews(scene));
  }

  rate(): number {
    const { world, wallpaper } = this;
    const { pictured, lit = 0 } = wallpaper.scene() ?? {};
    const stirring = {
      fading: wallpaper.fading(),
      turning: !hasReachedTargets(world.cur, this.targets),
      canal: Boolean(pictured?.canal),
      lit,
    };
    return this.opening ? 0 : getCityFrameRate(world, this.place(), stirring);
  }

  nextEvent(): number {
    return Math.min(
      browserClock.now() + NAP_MS,
      this.world.next.gull ?? Infinity,
      this.wallpaper.oven.dueAt() ?? Infinity,
    );
  }

  still(now: number): void {
    const { world, stage, roads } = this;
    Object.assign(world.cur, this.targets);
    world.bridge = null;
    this.hurry();
    this.step(0, now);
    removeMovingThings(world);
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
    this.cancelPreload = this.stage.later(() => void preloadPictures(this.order(), () => !this.gone), PRELOAD_AFTER_MS);
  }

  show(): void {
    const { moodState, world } = this;
    const { mood, sens } = moodState.cfg();
    this.targets = getCityWeather(mood ? moodState.mood : null, moodState.change, sens);
    // The first scene already has the mood's weather, so that only the pictures of that weather are loaded.
    if (!this.wallpaper.scene() || this.opening) Object.assign(world.cur, this.targets);
    if (this.targets.gold && browserClock.now() >= world.next.ship) launchShip(world, this.place());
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

  /**
   * Lets the next change of the scene be painted at once instead of after a pause, and measures the page's header
   * again.
   */
  hurry(): void {
    this.wallpaper.oven.hurry();
    this.readAt = 0;
    const { top = 0, bottom = 0 } = document.querySelector('.topbar')?.getBoundingClientRect() ?? {};
    // While a tab with a chart hides the header, the header has no height. Its last known position is kept then.
    if (bottom > top) this.header = { top: Math.round(top), head: Math.round(bottom) };
  }

  gull(): void {
    sendGull(this.world, this.place());
  }

  burst(): void {
    launchFireworks(this.world, this.place());
  }

  cannon(): void {
    fireGun(this.world, this.place());
  }

  ready(): boolean {
    return this.wallpaper.ready(this.order());
  }

  avenue() {
    return reportAvenueTraffic(this.roads, this.wallpaper.scene());
  }

  street() {
    return this.roads.street;
  }

  private get power(): number {
    return this.stage.reduced ? 0 : this.moodState.power;
  }

  private get cam(): CityCamera | undefined {
    return this.wallpaper.scene()?.pictured?.cam;
  }

  private place(): CityPlace {
    const { width, height } = this.stage;
    const { wall = this.cityOptions.wall(), horizon = 0.6 * height } = this.wallpaper.scene() ?? {};
    return { wall, width, height, horizon, power: this.power };
  }

  private order(time = this.cityOptions.time()): SceneData {
    const { width, height, light } = this.stage;
    const wall = this.cityOptions.wall();
    const own = {
      graffiti: wall === 'yard' && this.moodState.cfg().graffiti,
      ripples: this.power >= 1.5,
      small: false,
      ...this.header,
      covered: width >= WIDE && !this.cityOptions.openSky(),
    };
    const lines = getHorizonLines(height, this.hero.getBottom());
    return createSceneData({ ...own, wall, width, height, light, lines }, time, this.world.cur);
  }

  private keepCustom(custom: CityTradition): void {
    if (custom === 'noon') {
      this.cannon();
      return showStatusToast(T('Полдень: выстрел пушки с Нарышкина бастиона'), 'ok', 3200);
    }
    for (let count = 0; count < 3; count++) this.burst();
    toast(T('С днём рождения, Петербург!'), 'ok', 3600);
  }
}
