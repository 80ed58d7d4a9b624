/**
 * What the painters of the autumn and winter themes have in common: three canvases, the weather, the positions of the
 * page's bars, the time of day, the clouds and the stars.
 */
import { emit } from '../../foundation/bus';
import { createBackdropText, type BackdropText } from '../scene/backdrop-text';
import { hasReachedTargets, moveTowardTargets } from '../stage/blend';
import type { MoodState, Stage } from '../stage/painter';
import type { Surface } from '../stage/surfaces';
import type { Air, SeasonWeather } from './air';
import { drawAt, type CanvasContext } from '../stage/canvas';
import type { NumberRange } from '../stage/random';
import { createCloudPictures, drawClouds, type CloudPictures, type CloudTint } from './cloud-pictures';
import { driftClouds, createClouds, type Cloud } from './clouds';
import { readSkyColours, type SkyColours } from './colours';
import type { ThemeClock } from './daytime';
import { createStars, type Star } from './night';
import { SeasonBackdrop } from './season-backdrop';
import { measurePage } from './page-outlines';

export interface SeasonDefinition<Own extends SeasonWeather> {
  /** The theme's id, which is also the name of its backdrop pictures. */
  skin: string;
  /** The class names of the canvases, and the highest pixel ratio of the front one. */
  surfaces: { back: string; far: string; front: string; sharpest: number };
  target(mood: string, change?: number | null, sens?: string): Own;
  /** The weather at the beginning of the splash screen, and the weather toward which it changes. */
  splash: { begins: Partial<Own>; goal: Partial<Own> };
  /** The probability that the wind blows to the right. */
  rightward: number;
  stars: number;
  clouds: { speed: NumberRange; carried: number; fair: CloudTint; dark: CloudTint };
  /**
   * The style property with the colour of the rain or snow, and the colours that are used if the style sheets define
   * none.
   */
  fallToken: string;
  colours: Omit<SkyColours, 'light'>;
}

const MEASURE_MS = 1000;
const READ_TEXT_MS = 1500;
/** The colours behind the text are measured again after this time, because other clouds are there by then. */
const CLOUDS_PASS_MS = 20_000;
/**
 * Each measurement of the colours behind the text also covers the clouds' positions after these numbers of seconds, so
 * that the text stays readable until the next measurement.
 */
const CLOUD_CHECK_SECONDS = [0, 10, 20];
const LOOK_AT_CLOCK_MS = 60_000;
/** The sky is drawn up to this many milliseconds early, because frames don't come at exact intervals. */
const TOLERANCE_MS = 4;

export class SeasonSky<Own extends SeasonWeather> {
  readonly air: Air<Own>;
  readonly front: Surface;
  readonly stars: Star[];
  /**
   * `colours` fit the backdrop's day or night picture. `pageColours` fit the page's light or dark mode and are used for
   * what is drawn in front of the page.
   */
  colours: SkyColours;
  pageColours: SkyColours;
  /** Whether the front canvas has to be cleared and drawn again in the next frame, even if nothing on it moves. */
  frontIsStale = true;
  private readonly back: Surface;
  private readonly far: Surface;
  private farIsEmpty = true;
  /** The weather toward which the drawn weather gradually changes. */
  private goal: Own;
  private clouds: Cloud[] = [];
  /** The window's width for which the clouds were created. */
  private cloudsFor = 0;
  private pictures: CloudPictures | undefined;
  private readonly painting: SeasonBackdrop;
  private readonly openText: BackdropText;
  private readAt = -Infinity;
  private measuredAt = -Infinity;
  private timedAt = -Infinity;
  private skyDrawnAt = -Infinity;

  constructor(
    private readonly season: SeasonDefinition<Own>,
    private readonly stage: Stage,
    private readonly moodState: MoodState<{ weather: boolean; sens: string }>,
    private readonly hours: ThemeClock,
  ) {
    const { surfaces } = season;
    this.back = stage.surface(surfaces.back, 1.25);
    this.far = stage.surface(surfaces.far, 1);
    this.front = stage.surface(surfaces.front, surfaces.sharpest, 'front');
    this.air = {
      ...measurePage(),
      random: Math.random,
      cur: season.target('clouds'),
      mood: moodState.mood,
      animationFactor: moodState.power,
      splash: false,
      weatherOn: true,
      fallOn: true,
      windDirection: Math.random() < season.rightward ? 1 : -1,
      wind: 0,
      gust: 0,
    };
    this.goal = season.target('clouds');
    this.stars = createStars(this.air.random, season.stars);
    this.painting = new SeasonBackdrop(season.skin, stage);
    this.openText = createBackdropText(stage);
    this.colours = this.pageColours = this.readColours();
  }

  /**
   * Whether the weather changes faster than usual: during the splash screen, and shortly after the user has started or
   * ended a preview.
   */
  get hurried(): boolean {
    return this.air.splash || this.moodState.fast;
  }

  get settled(): boolean {
    return hasReachedTargets(this.air.cur, this.goal);
  }

  /**
   * Makes the next frame measure the page, determine the time of day and draw the sky, without waiting for the usual
   * intervals.
   */
  forget(): void {
    this.measuredAt = this.timedAt = this.skyDrawnAt = this.readAt = -Infinity;
  }

  resize(): void {
    const { width } = this.stage;
    if (width !== this.cloudsFor) {
      this.cloudsFor = width;
      this.clouds = createClouds(this.air.random, width, this.season.clouds.speed);
    }
    this.frontIsStale = true;
    this.forget();
  }

  apply(fallOn: boolean): void {
    Object.assign(this.air, { fallOn, animationFactor: this.moodState.power, weatherOn: this.moodState.cfg().weather });
    this.pageColours = this.readColours();
    this.mixColours();
    this.resize();
  }

  /**
   * Lets the weather change gradually to that of the current mood, or to none if the user has turned the weather off.
   * During the splash screen, it changes to the splash screen's own weather.
   */
  show(): void {
    const { air, moodState, season } = this;
    const splash = this.stage.splash !== null;
    if (splash !== air.splash) this.resize();
    Object.assign(air, { splash, mood: moodState.mood });
    this.front.canvas.classList.toggle('over-splash', splash);
    this.goal = season.target(
      air.weatherOn && !splash ? moodState.mood : 'none',
      moodState.change,
      moodState.cfg().sens,
    );
    if (splash) Object.assign(this.goal, season.splash.goal);
  }

  beginSplash(): void {
    this.show();
    Object.assign(this.air.cur, { cloud: 0, sun: 0, storm: 0 }, this.season.splash.begins);
  }

  /** Sets the weather to its goal at once instead of gradually. */
  snap(): void {
    Object.assign(this.air.cur, this.goal);
  }

  /**
   * Called before each frame. Chooses the backdrop's picture, and at intervals determines the time of day and measures
   * the page. Returns whether the page was measured.
   */
  look(now: number): boolean {
    if (now - this.timedAt >= LOOK_AT_CLOCK_MS) {
      this.timedAt = now;
      this.readDaytime();
    }
    this.choosePainting();
    if (now - this.measuredAt < MEASURE_MS) return false;
    this.measuredAt = now;
    Object.assign(this.air, measurePage());
    return true;
  }

  step(dt: number): void {
    moveTowardTargets(this.air.cur, this.goal, dt * (this.hurried ? 2.2 : 0.7));
    driftClouds(this.clouds, this.air, this.season.clouds.carried, dt);
  }

  /**
   * Draws the sky at most `rate` times per second, since it changes slowly. During the splash screen, which hides the
   * sky, nothing is drawn.
   */
  drawSky(now: number, rate: number, paint: (pen: CanvasContext) => void): void {
    const { air, back } = this;
    if (now - this.skyDrawnAt < 1000 / rate - TOLERANCE_MS) return;
    this.skyDrawnAt = air.splash ? Infinity : now;
    back.clear();
    if (air.splash) return;
    const paintIn = (pen: CanvasContext): void => drawAt(pen, 0, air.top, 0, () => paint(pen));
    paintIn(back.ctx);
    if (now >= this.readAt) this.readOpenText(now, paintIn);
  }

  drawClouds(pen: CanvasContext, flash = 0): void {
    const { air, colours } = this;
    if (air.cur.cloud <= 0.02) return;
    const { fair, dark } = this.season.clouds;
    this.pictures ??= createCloudPictures(air.random, colours, fair, dark);
    drawClouds(pen, this.clouds, this.pictures, air, colours.light, flash);
  }

  /**
   * Draws the distant rain or snow on a canvas of its own; `any` is false when there is none. An empty canvas isn't
   * cleared again.
   */
  drawFar(any: boolean, paint: (pen: CanvasContext) => void): void {
    if (!this.farIsEmpty) this.far.clear();
    this.farIsEmpty = !any || this.air.splash;
    if (!this.farIsEmpty) paint(this.far.ctx);
  }

  ground(): { y: number; x0: number; x1: number } {
    const { ground, gx0, gx1 } = this.air;
    return { y: ground, x0: gx0, x1: gx1 };
  }

  state() {
    return {
      cur: this.air.cur,
      clouds: this.clouds.length,
      splash: this.air.splash,
      day: this.hours.day,
      placed: this.painting.settled,
    };
  }

  remove(): void {
    this.painting.remove();
  }

  private readColours(place: Element = document.documentElement): SkyColours {
    return readSkyColours(place, this.season.fallToken, this.season.colours);
  }

  private mixColours(): void {
    const colours = { ...this.readColours(this.painting.place), light: this.painting.look === 'light' };
    if (JSON.stringify(colours) !== JSON.stringify(this.colours)) this.pictures = undefined;
    this.colours = colours;
  }

  /**
   * Chooses the backdrop's day or night picture. A storm gets the night picture; in the evening the page's light or
   * dark mode decides.
   */
  private choosePainting(): void {
    const { air, hours, stage } = this;
    const dark = hours.day.name === 'night' || (air.weatherOn && air.mood === 'storm');
    const light = hours.day.name === 'day' || stage.light;
    if (!this.painting.choose(dark || !light ? 'dark' : 'light')) return;
    this.mixColours();
    this.skyDrawnAt = this.readAt = -Infinity;
  }

  /**
   * Measures the colours behind the text that stands directly on the backdrop, with the clouds where they are now and
   * where they will be before the next measurement.
   */
  private readOpenText(now: number, paint: (pen: CanvasContext) => void): void {
    const { painting, air, clouds } = this;
    if (!painting.ready) return;
    this.readAt = now + READ_TEXT_MS;
    const { cloud, dark, sun } = air.cur;
    const key = [
      painting.look,
      Math.floor(now / CLOUDS_PASS_MS),
      ...[cloud, dark, sun].map((level) => level.toFixed(1)),
    ];
    const views = CLOUD_CHECK_SECONDS.map((seconds) => (pen: CanvasContext) => {
      this.clouds = clouds.map((cloud) => ({ ...cloud }));
      driftClouds(this.clouds, air, this.season.clouds.carried, seconds);
      painting.draw(pen);
      paint(pen);
      this.clouds = clouds;
    });
    this.openText.read(key.join(), views);
  }

  private readDaytime(): void {
    const { hours, stage } = this;
    const before = hours.day.name;
    hours.day = hours.at();
    stage.mark({ 'data-daytime': hours.day.name, '--night': hours.day.night.toFixed(2) });
    if (hours.day.name !== before) emit('weather');
  }
}
