/**
 * Draws the football theme. The still parts of the stadium are painted on their own canvas, which is copied in each
 * frame, and what moves is drawn over them. While nothing moves, no frames are drawn.
 */
import type { Mood } from '../mood/moods';
import { followFirstCard } from '../scene/first-card';
import { createBackdropText } from '../scene/backdrop-text';
import type { CanvasContext } from '../stage/canvas';
import { moveTowardTargets } from '../stage/blend';
import type { MoodState, MoodPainter, Stage } from '../stage/painter';
import type { Surface } from '../stage/surfaces';
import { stadiumPictures, PLAYERS, getStadiumPictures } from './album';
import { type Camera, createStadiumCamera } from './camera';
import { drawMovingParts } from './compose';
import { createRedEdge, MAX_EDGE_OPACITY } from './draw-weather';
import { createQuietStadium, getWantedFrameRate, type StadiumLife } from './life';
import { getMatchTime, type MatchTime } from './match-time';
import { startCelebration, endCelebration, stepFans } from './match/fans';
import { type StepInput, startPlay, stepMatch, adaptMatchToMood } from './match/match';
import type { PlayKind } from './match/plays';
import { createSplash } from './splash';
import { type Baked, createBackdrop } from './stadium/backdrop';
import { type ScreenLayout, roundToPixels, type Rect } from './stadium/screen';
import { findScreenPlace } from './stadium/screen-place';
import { stepDownpour, WEATHER_BY_MOOD } from './weather';

export interface FootballSettings {
  crowd: boolean;
  score: boolean;
  time: string;
}

const SHARPEST = 1.5;

/** How often each play and each effect has happened since the page was opened. `report` returns these counts. */
const played = { goal: 0, shot: 0, concede: 0, card: 0, bursts: 0, flashes: 0, bolts: 0 };
const dice: Pick<StepInput, 'random' | 'count'> = { random: Math.random, count: (what) => void played[what]++ };

/**
 * Rounds a strength of the weather to twentieths, so that its last slow changes don't cause the stadium to be painted
 * again.
 */
const coarse = (strength: number): number => Math.round(20 * strength) / 20;

export class FootballPainter implements MoodPainter {
  readonly longestStep = 0.1;
  private readonly surface: Surface;
  private readonly backdrop: ReturnType<typeof createBackdrop>;
  private readonly redEdge = createRedEdge();
  private readonly openText: ReturnType<typeof createBackdropText>;
  private readonly hero: ReturnType<typeof followFirstCard>;
  private mood: Mood;
  private life: StadiumLife = createQuietStadium('clouds');
  private opening: ReturnType<typeof createSplash> | null = null;
  /** The progress of the splash screen, from 0 to 1. */
  private progress = 0;
  /** The layout of the big screen's text while the screen announces a goal; otherwise undefined. */
  private shouted: ScreenLayout | undefined;
  /** Whether the canvas must be drawn again, because something has changed. */
  private stale = true;
  /** Where the big screen is; null when the page's panes and texts leave no room for it. */
  private screen: Rect | null = null;
  private hungFor = '';
  /**
   * Whether text that stands directly on the backdrop may have moved. Its colours and the big screen's place are then
   * chosen again.
   */
  private textMoved = true;

  constructor(
    private readonly stage: Stage,
    private readonly moodState: MoodState<FootballSettings>,
  ) {
    this.surface = stage.surface('fb-back', SHARPEST);
    this.surface.canvas.id = 'fb-back';
    this.backdrop = createBackdrop(SHARPEST, stage.kick);
    // A dark haze looks natural over the crowd, while a light one would hide it.
    this.openText = createBackdropText(stage, 'dark');
    this.hero = followFirstCard(() => {
      this.backdrop.hurry();
      stage.kick();
    });
    this.mood = moodState.mood;
  }

  rate(): number {
    return this.opening ? 60 : this.wanted;
  }

  step(dt: number, now: number): void {
    const { life, moodState, mood } = this;
    this.stale ||= !this.behindSplash && this.wanted > 0;
    moveTowardTargets(life.weather, WEATHER_BY_MOOD[mood], dt * (moodState.fast ? 2.5 : 0.8), 0.01);
    this.opening?.step(this.progress, dt);
    const baked = this.build(now);
    if (!baked || this.behindSplash) return;
    const { match, fans, downpour, weather } = life;
    const { camera } = baked;
    const moment = { ...dice, dt, now, mood, power: moodState.power };
    if (stepMatch(match, moment)) startCelebration(fans, camera, moment);
    stepFans(fans, match, { camera, heads: moodState.cfg().crowd ? baked.heads : [] }, moment);
    stepDownpour(downpour, weather, camera, moment);
  }

  draw(now: number): void {
    this.drawStadium(now / 1000);
    this.opening?.draw(this.progress, now / 1000);
  }

  nextEvent(): number | null {
    const moments = [this.life.match.nextAt, this.backdrop.dueAt()].filter((moment) => moment !== null);
    return moments.length ? Math.min(...moments) : null;
  }

  still(now: number): void {
    this.life = createQuietStadium(this.mood);
    this.backdrop.hurry();
    this.build(now);
    this.drawStadium(0);
    this.opening?.still();
  }

  show(): void {
    this.textMoved = true;
    if (this.mood === this.moodState.mood) return;
    this.mood = this.moodState.mood;
    if (!adaptMatchToMood(this.life.match, this.mood)) endCelebration(this.life.fans);
    this.backdrop.hurry();
    this.stale = true;
  }

  preview(): void {
    this.life.match.nextAt = null;
  }

  apply(): void {
    stadiumPictures.get(PLAYERS);
    this.backdrop.hurry();
    this.stale = true;
  }

  resize(): void {
    this.life.downpour.drops = [];
    this.stale = this.textMoved = true;
  }

  splash(host: HTMLElement): void {
    // While the splash screen already fades out, its picture isn't loaded any more.
    if (this.opening || host.classList.contains('hide')) return;
    this.opening = createSplash(host, this.stage.kick);
  }

  splashProgress(share: number): void {
    this.progress = share;
  }

  splashEnd(): void {
    this.opening?.remove();
    this.opening = null;
  }

  remove(): void {
    this.splashEnd();
    this.hero.stop();
    this.backdrop.free();
    this.redEdge.free();
  }

  start(kind: PlayKind): void {
    if (!this.stage.reduced) startPlay(this.life.match, kind, dice);
  }

  pageChanged(): void {
    this.textMoved = true;
  }

  settled(): boolean {
    return stadiumPictures.get(PLAYERS) !== null && !this.backdrop.loading(getStadiumPictures(this.mood, this.time));
  }

  report() {
    const { weather, match, fans, downpour } = this.life;
    const baked = this.backdrop.baked();
    return {
      cur: weather,
      time: this.time,
      play: match.play?.kind ?? null,
      celebrate: match.celebration !== null,
      conceded: match.celebration?.conceded ?? false,
      flashes: fans.flashes.length,
      sparks: fans.sparks.length,
      confetti: fans.confetti.length,
      drops: downpour.drops.length,
      stats: { ...played, ...this.backdrop.stats },
      ready: baked?.ready ?? false,
      pics: baked?.pictures.join() ?? '',
      screen: this.shouted ?? this.backdrop.layout(),
      screenRect: baked?.screen ?? null,
    };
  }

  private get time(): MatchTime {
    return getMatchTime(this.moodState.cfg().time, this.stage.light);
  }

  /** The frame rate that the stadium needs; 0 while nothing moves. */
  private get wanted(): number {
    return getWantedFrameRate(this.life, this.mood, this.moodState.power, this.moodState.cfg().crowd);
  }

  /** Whether the splash screen still hides the stadium. The match doesn't begin before the stadium is visible. */
  private get behindSplash(): boolean {
    return this.opening !== null && this.progress < 1;
  }

  private build(now: number): Baked | null {
    const { width, height } = this.stage;
    const { dark, rain } = this.life.weather;
    const camera = createStadiumCamera(width, height, this.hero.getBottom());
    this.hangScreen(camera);
    const { mood, time, screen } = this;
    const setting = { camera, mood, time, dark: coarse(dark), rain: coarse(rain), screen };
    if (this.backdrop.update(now, setting, this.moodState.ret)) this.stale = this.textMoved = true;
    return this.backdrop.baked();
  }

  /**
   * Finds the place of the big screen. The search is slow, so it is repeated only after the page or the window has
   * changed.
   */
  private hangScreen(camera: Camera): void {
    const view = JSON.stringify(camera);
    if (!this.textMoved && view === this.hungFor) return;
    this.hungFor = view;
    const place = findScreenPlace(camera);
    this.screen = place && roundToPixels(place, Math.min(devicePixelRatio || 1, SHARPEST));
  }

  private drawStadium(t: number): void {
    const baked = this.backdrop.baked();
    if (!baked) return;
    if (this.textMoved) this.chooseInks(baked);
    if (!this.stale) return;
    this.stale = false;
    const { stage, moodState, life, redEdge } = this;
    const { ctx: pen } = this.surface;
    this.copyBackdrop(pen);
    // Until the stadium is painted for a new window size, the old picture is stretched together with everything that
    // moves.
    pen.save();
    pen.scale(stage.width / baked.camera.width, stage.height / baked.camera.height);
    this.shouted = drawMovingParts(pen, {
      baked,
      life,
      redEdge,
      t,
      power: moodState.power,
      crowd: moodState.cfg().crowd,
    });
    pen.restore();
    stage.mark({ 'data-place': 'live' });
  }

  private copyBackdrop(pen: CanvasContext): void {
    pen.drawImage(this.backdrop.canvas, 0, 0, this.stage.width, this.stage.height);
  }

  private chooseInks(baked: Baked): void {
    const plain = (pen: CanvasContext): void => this.copyBackdrop(pen);
    const reddest = (pen: CanvasContext): void => this.redEdge.draw(pen, baked.camera, MAX_EDGE_OPACITY);
    this.openText.read(baked.key, baked.mood === 'storm' ? [plain, reddest] : [plain]);
    this.textMoved = false;
  }
}
