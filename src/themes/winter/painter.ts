/**
 * Draws the winter theme: the sky and distant snow behind the page; large flakes, the garland and Santa in front of it.
 */
import type { Mood } from '../mood/moods';
import { findEarliestMoment } from '../sky/air';
import { type CanvasContext, type CanvasPicture, rgba, WHITE } from '../stage/canvas';
import type { ThemeClock } from '../sky/daytime';
import { SeasonSky } from '../sky/season-sky';
import { randomBetween } from '../stage/random';
import { browserClock } from '../stage/clock';
import type { MoodState, MoodPainter, Stage } from '../stage/painter';
import { createDecorations } from './decorations/decorations';
import { setFrostPatterns } from './decorations/frost';
import type { WinterWeather } from './winter-weather';
import { drawGlints, type Glint, createGlints } from './lights';
import { getFrameRate, getSkyFrameRate, WINTER_DEFINITION } from './season';
import { loadSpriteSheet, getSprites, isSheetLoaded } from './sheet';
import { drawSky } from './sky';
import { drawGifts } from './sleigh/draw';
import type { Gift } from './sleigh/flight';
import { createSanta } from './sleigh/santa';
import { createCrystals, createSoftFlake } from './snow/crystals';
import { drawFlakes } from './snow/draw-flakes';
import { drawDots, drawStreaks, isStreaking } from './snow/far-snow';
import { addFlakes, isFlakeMoving, meltNearest, type WinterAir } from './snow/flakes';
import { createSnow, type Snow, stepSnow, getWhiteness } from './snow/snowfall';
import { drawParticles, addSteam } from './snow/sparks';

type Settings = Record<'snow' | 'weather' | 'garland' | 'guests', boolean> & { sens: string };

/**
 * `flakes` reports a state as its index in this list, so falling is 0, lying 1 and melting 2. A
 * new order would change those numbers for its callers.
 */
const STATES = ['falling', 'lying', 'melting'] as const;

/**
 * Joins the parts of the winter theme behind the painter interface. `step` moves the weather,
 * snow, Santa and glints on, and `draw` paints the result without advancing them. The parts share
 * one `air`, one `stats` object and the lists of gifts and sparks, so these must be changed in
 * place and not replaced.
 */
export class WinterPainter implements MoodPainter {
  private readonly weather: SeasonSky<WinterWeather>;
  private readonly air: WinterAir;
  private readonly stats = { frames: 0, melted: 0, landed: 0, santas: 0, gifts: 0, whiteouts: 0 };
  /**
   * Field initialisers run from top to bottom, so `stats` has to be declared above this line.
   */
  private readonly snow: Snow = createSnow(this.stats);
  private readonly glints: Glint[];
  private readonly decorations: ReturnType<typeof createDecorations>;
  private readonly visitor: ReturnType<typeof createSanta>;
  private readonly gifts: Gift[] = [];
  /** Whether the settings allow Santa to appear. */
  private guests = true;
  /**
   * `soft` is the picture of a blurred flake, and `crystals` are simple flakes that are shown until the sprite sheet is
   * loaded. Their colours depend on light or dark mode, so both are drawn again after `apply`.
   */
  private soft: CanvasPicture | undefined;
  private crystals: CanvasPicture[] | undefined;

  constructor(
    private readonly stage: Stage,
    private readonly moodState: MoodState<Settings>,
    private readonly hours: ThemeClock,
  ) {
    this.weather = new SeasonSky(WINTER_DEFINITION, stage, moodState, hours);
    // The visitor, the decorations and the glints all receive this object or its random numbers,
    // so it must be set before they are created.
    this.air = this.weather.air;
    this.visitor = createSanta(this.air, { gifts: this.gifts, sparks: this.snow.sparks }, this.stats);
    this.decorations = createDecorations(stage, this.air);
    this.glints = createGlints(this.air.random);
    loadSpriteSheet();
  }

  step(dt: number, now: number): void {
    if (this.weather.look(now)) this.decorations.place();
    this.weather.step(dt);
    stepSnow(this.snow, this.air, dt, now);
    this.visitor.step(dt, now, this.guests);
    // The phase may grow without limit because `drawGlints` uses nothing but its sine.
    for (const glint of this.glints) glint.phase += glint.rate * dt;
    this.stats.frames++;
  }

  draw(now: number): void {
    const { air, weather, snow } = this;
    const { day } = this.hours;
    // The sky has its own rate, lower than that of the front: outside a hurried change it is
    // between 6 and 15.
    const rate = weather.hurried ? 50 : getSkyFrameRate(air, day.night);
    weather.drawSky(now, rate, (pen) => drawSky(pen, weather, day, now));
    weather.drawFar(snow.dots.length > 0, (pen) => drawDots(pen, snow.dots, air, weather.colours));
    this.drawFront(now, getWhiteness(snow, now));
  }

  rate(): number {
    const { flakes, dots } = this.snow;
    return getFrameRate(this.air, this.hours.day.night, { flakes, farSnow: dots.length > 0, lively: this.lively });
  }

  nextEvent(): number | null {
    return findEarliestMoment(this.snow.nextFall, this.snow.gusts.next, this.visitor.next);
  }

  resize(): void {
    this.weather.resize();
  }

  apply(): void {
    const { snow, guests } = this.moodState.cfg();
    this.weather.apply(snow);
    this.guests = guests;
    this.soft = this.crystals = undefined;
  }

  show(): void {
    this.weather.show();
    this.decorations.show(this.moodState.cfg().garland);
    // Zero means that no visit is planned. `||=` keeps a moment that is already set, so calling
    // `show` again during a gold mood doesn't postpone Santa; a new visit is set 5000 to 9000
    // ahead of the clock.
    if (this.moodState.mood !== 'gold') this.visitor.next = 0;
    else this.visitor.next ||= browserClock.now() + randomBetween(this.air.random, 5000, 9000);
  }

  preview(mood: Mood, snap: boolean): void {
    if (snap) this.weather.snap();
    this.snow.nextFall = 0;
    // Unlike `show`, this replaces a visit that is already planned, so that the preview doesn't
    // have to wait for it.
    if (mood === 'gold') this.visitor.next = browserClock.now() + 1200;
  }

  /**
   * Produces a single standing picture: the weather jumps to its goal, sizes and positions are
   * measured again, everything that flies is removed, and one frame is drawn. The drawing must
   * come last, since it shows what the earlier steps leave behind.
   */
  still(now: number): void {
    const { flakes, dots, puffs, sparks, gusts } = this.snow;
    this.weather.snap();
    this.weather.resize();
    this.weather.look(now);
    this.decorations.place();
    // The lists are emptied in place because `createSanta` received the same arrays of gifts and
    // sparks. New arrays here would leave it working with the old ones.
    for (const flying of [flakes, dots, puffs, sparks, this.gifts]) flying.length = 0;
    gusts.blowing = null;
    this.visitor.vanish();
    this.draw(now);
  }

  /**
   * Santa is asked first, and a flake melts only if he didn't take the tap. The result tells
   * whether the tap hit either of them.
   */
  pointer(x: number, y: number): boolean {
    return this.visitor.tap(x, y, browserClock.now()) || this.meltAt(x, y);
  }

  splash(): void {
    this.weather.beginSplash();
    // This follows `beginSplash` because the decorations read `air.splash` to decide whether to
    // disappear.
    this.show();
    addFlakes(this.snow.flakes, this.air, 14, true);
    this.snow.nextFall = browserClock.now() + 300;
  }

  splashEnd(): void {
    // Keeps the first ten flakes in the list: of 14 four go, and a list of ten or fewer stays as
    // it is.
    this.snow.flakes.splice(10);
    this.show();
  }

  remove(): void {
    this.weather.remove();
  }

  state() {
    const { flakes, dots } = this.snow;
    const count = (state: (typeof STATES)[number]): number => flakes.filter((flake) => flake.state === state).length;
    return {
      ...this.weather.state(),
      ...this.decorations.state(),
      flakes: flakes.length,
      falling: count('falling'),
      resting: count('lying'),
      melting: count('melting'),
      dots: dots.length,
      santa: this.visitor.flying(),
      stats: this.stats,
    };
  }

  ground() {
    return this.weather.ground();
  }

  forget(): void {
    this.weather.forget();
  }

  meltAt(x: number, y: number): boolean {
    const { snow, air } = this;
    const flake = meltNearest(snow.flakes, x, y);
    if (!flake) return false;
    // The steam rises from the flake's own position, which may differ from the point that was
    // tapped.
    addSteam(snow, air.random, flake.x, flake.y);
    this.stats.melted++;
    return true;
  }

  drop(many: number): void {
    addFlakes(this.snow.flakes, this.air, many, true);
  }

  flakes() {
    return this.snow.flakes.map(({ x, y, size, state }) => ({ x, y, size, state: STATES.indexOf(state) }));
  }

  /**
   * With reduced motion nothing sets off and the result is false. Otherwise it is true, whatever
   * `setOff` does.
   */
  santa(): boolean {
    if (!this.stage.reduced) this.visitor.setOff(browserClock.now());
    return !this.stage.reduced;
  }

  sheetLoaded(): boolean {
    return isSheetLoaded();
  }

  frostVars(anew: boolean): void {
    setFrostPatterns(anew);
  }

  /**
   * Both `rate` and `drawFront` use this, so the frame rate and the decision to draw again agree
   * on what is moving.
   */
  private get lively(): boolean {
    const { sparks, puffs } = this.snow;
    return this.visitor.flying() || this.gifts.length + sparks.length + puffs.length > 0;
  }

  private drawFront(now: number, white: number): void {
    const { air, weather, snow } = this;
    const { pageColours: colours, front } = weather;
    const { night } = this.hours.day;
    const pen = front.ctx;
    // Clouds dim the glitter by up to four fifths: a glint of 1 under a cloud of 0.5 leaves 0.6. A
    // splash turns it off.
    const dust = air.splash ? 0 : air.cur.glint * (1 - 0.8 * air.cur.cloud);
    const stirring = air.splash || isStreaking(air) || dust > 0.05 || white > 0.02;
    // Anything that changes on the front layer has to count here; otherwise `drawFront` returns
    // early and its picture freezes. Flakes at rest don't count, so a page with nothing but lying
    // snow isn't painted again.
    const moves = stirring || this.lively || snow.flakes.some(isFlakeMoving);
    // If nothing moves, the last picture stays. After a movement one more frame is drawn, which clears the old place.
    if (!moves && !weather.frontIsStale) return;
    weather.frontIsStale = moves;
    front.clear();
    // The distant dots normally belong to the far layer that `draw` paints. They come to the front
    // as dots during a splash, or as streaks when `isStreaking` says so.
    if (air.splash) drawDots(pen, snow.dots, air, colours);
    else if (isStreaking(air)) drawStreaks(pen, snow.dots, air, colours);
    if (dust > 0.05) drawGlints(pen, this.glints, air, colours.light, dust);
    this.visitor.draw(pen, night, now);
    if (snow.flakes.length > 0) this.drawFlakes(pen);
    drawParticles(pen, snow, colours.light);
    drawGifts(pen, this.gifts);
    if (white <= 0.02) return;
    // The whiteout is painted last so that it veils everything else on this layer. In dark mode it
    // is weaker: full white with an animation factor of 2 gives 0.32 * 1.2 = 0.384, against 0.5 in
    // light mode.
    pen.fillStyle = colours.light
      ? rgba(WHITE, 0.5 * white)
      : rgba('225, 236, 250', 0.32 * white * Math.min(1.2, air.animationFactor));
    pen.fillRect(0, 0, air.width, air.height);
  }

  private drawFlakes(pen: CanvasContext): void {
    const { light } = this.weather.pageColours;
    this.soft ??= createSoftFlake(light);
    // The sheet is asked at each drawing, so its pictures take over at the first one after it has
    // loaded. If it is ready from the start, the simple crystals are not made at all.
    const crystals = getSprites('flake') ?? (this.crystals ??= createCrystals(light));
    drawFlakes(pen, this.snow.flakes, { soft: this.soft, crystals }, light);
  }
}
